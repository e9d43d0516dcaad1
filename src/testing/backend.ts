/**
 * A real backend for each test file under src/services/, src/providers/ and supabase/: in memory, freshly
 * seeded, in a process of its own, so that a test may stop its clock. The build settings point at it before
 * the test file is loaded, so `import { fetchSites } from './siteService'` just works.
 *
 *   import { backend, signIn, signedInClient, trackRequests, interceptRequests } from '../testing/backend'
 *   const user = await signIn('admin')           // the app's own client, as one of the demo people
 *   const other = await signedInClient('officer') // an independent client of another person
 *   const rows = await backend.sql('select * from sites where id = $1', [id])
 */
import { type ChildProcess, fork } from 'node:child_process'
import { resolve } from 'node:path'
import { createClient, type SupabaseClient, type User } from '@supabase/supabase-js'
import { afterAll, afterEach, vi } from 'vitest'
import { WebSocket } from 'ws'
import type { BackendClient } from '../services/backendClient'
import { playTime } from './playedClock'

export const DEMO_PASSWORD = 'demo-Password-1'
export const DEMO_PEOPLE = {
  admin: 'admin@demo.test',
  officer: 'officer@demo.test',
  operator: 'operator@demo.test',
  otherAdmin: 'admin@other.test',
  otherOfficer: 'officer@other.test',
} as const
export type DemoPerson = keyof typeof DEMO_PEOPLE

export interface TestBackend {
  url: string
  anonKey: string
  serviceKey: string
  /** Runs a statement as the database's owner, past all row rules. */
  sql<Row = Record<string, unknown>>(sql: string, parameters?: unknown[]): Promise<Row[]>
  /** Moves its clock and that of the test (ms); both run on from there. */
  playTime(time: number): Promise<void>
}

type Interceptor = (request: {
  url: URL
  method: string
  body: unknown
  headers: Headers
}) => Response | URL | 'cut' | 'cut-after' | 'twice' | undefined

const realFetch = globalThis.fetch
let interceptor: Interceptor | null = null
let tracked: string[] | null = null

export const backend = await startBackend()

/** Signs the app's own client in as one of the demo people. */
export async function signIn(person: DemoPerson): Promise<User> {
  const { backendClient } = await import('../services/backendClient')
  if (!backendClient) throw new Error('The backend client was created before the test backend')
  return signInWith(backendClient, DEMO_PEOPLE[person])
}

/** A second client, signed in as another person (or signed out), with a session of its own. */
export async function signedInClient(person: DemoPerson | null): Promise<SupabaseClient> {
  const client = createClient(backend.url, backend.anonKey, {
    auth: { persistSession: false, autoRefreshToken: false, storageKey: `test-${crypto.randomUUID()}` },
    realtime: { transport: WebSocket as never },
  })
  if (person) await signInWith(client, DEMO_PEOPLE[person])
  return client
}

/** The requests ("GET /rest/v1/sites") that `run` sent to the backend. */
export async function trackRequests(run: () => Promise<unknown>): Promise<string[]> {
  const requests: string[] = []
  tracked = requests
  try {
    await run()
  } finally {
    tracked = null
  }
  return requests
}

/**
 * Puts faults between client and backend until the test ends: return an answer, another address, 'cut' (the request
 * never arrives), 'cut-after' (the backend does its work, the answer is lost), 'twice' (as a browser repeats a request
 * whose connection broke), or nothing to let it pass.
 */
export function interceptRequests(next: Interceptor | null): void {
  interceptor = next
}

/** The backend does its work, but the answers to these requests arrive only after the returned operation was called. */
export function holdAnswers(path: string): () => void {
  const { fetch } = globalThis
  let release = () => {}
  const released = new Promise<void>((done) => {
    release = done
  })
  vi.stubGlobal('fetch', async (...request: Parameters<typeof fetch>) => {
    const answer = await fetch(...request)
    if (String(request[0]).includes(path)) await released
    return answer
  })
  return () => {
    vi.unstubAllGlobals()
    release()
  }
}

afterEach(() => interceptRequests(null))

async function signInWith({ auth }: Pick<BackendClient, 'auth'>, email: string): Promise<User> {
  const { data, error } = await auth.signInWithPassword({ email, password: DEMO_PASSWORD })
  if (error) throw error
  return data.user
}

async function startBackend(): Promise<TestBackend> {
  const child = fork(resolve('src/testing/backendProcess.ts'), {
    execArgv: ['--import', 'tsx'],
    stdio: ['ignore', 'inherit', 'inherit', 'ipc'],
  })
  afterAll(() => child.disconnect())
  const started = await new Promise<Omit<TestBackend, 'sql' | 'playTime'>>((done, fail) => {
    child.once('message', (message) => done(message as Omit<TestBackend, 'sql' | 'playTime'>))
    child.once('exit', (code) => fail(new Error(`The test backend ended with code ${code}`)))
  })
  vi.stubEnv('VITE_BACKEND_URL', started.url)
  vi.stubEnv('VITE_BACKEND_ANON_KEY', started.anonKey)
  globalThis.fetch = sendThroughFaults
  // The client library looks for a socket at creation; Node 20 has none of its own.
  Object.assign(globalThis, { WebSocket })
  const sql = createSqlChannel(child)
  return {
    ...started,
    sql,
    async playTime(time) {
      playTime(time)
      child.send({ time })
      // Answered after that.
      await sql('select 1')
    },
  }
}

async function sendThroughFaults(...[input, init]: Parameters<typeof fetch>): Promise<Response> {
  const url = new URL(input instanceof Request ? input.url : input)
  const method = init?.method ?? (input instanceof Request ? input.method : 'GET')
  tracked?.push(`${method} ${url.pathname}`)
  const fault = interceptor?.({ url, method, body: init?.body, headers: new Headers(init?.headers) })
  if (fault instanceof Response) return fault
  if (fault instanceof URL) return realFetch(fault, init)
  if (fault === 'cut') throw new TypeError('Failed to fetch')
  if (fault === 'twice') await realFetch(input, init)
  const answer = await realFetch(input, init)
  if (fault === 'cut-after') throw new TypeError('Failed to fetch')
  return answer
}

function createSqlChannel(child: ChildProcess): TestBackend['sql'] {
  let lastId = 0
  return (sql, parameters = []) => {
    const id = ++lastId
    return new Promise((done, fail) => {
      const hear = (answer: { id?: number; rows: never[]; error?: string }) => {
        if (answer.id !== id) return
        child.off('message', hear)
        if (answer.error) fail(new Error(answer.error))
        else done(answer.rows)
      }
      child.on('message', hear)
      child.send({ id, sql, parameters })
    })
  }
}
