import { randomUUID } from 'node:crypto'
import { Agent, request } from 'node:http'
import { createClient } from '@supabase/supabase-js'
import { WebSocket } from 'ws'
import { DEMO_PASSWORD } from '../../e2e/backend.ts'
import { openPostgres } from '../../local-backend/database.ts'
import { startLocalBackend } from '../../local-backend/server.ts'

const ROUNDS = 7
const CALLS = 200
// Node compiles what runs often; a server in use is past that.
const WARM_UP_ROUNDS = 3

const READ = `select coalesce(json_agg(r), '[]')::text as body from
  (select * from public.log_entries where organization_id = $1 order by timestamp desc limit 50) r`
const INSERT = 'insert into public.clients (id, organization_id, name) values ($1, $2, $3)'

/**
 * What a request through the whole server costs, as a ratio to its statement on the bare database. Measured twice: with
 * a plain HTTP request, and with the client library, whose own work runs on the same thread.
 */
export async function measureRequests(): Promise<void> {
  const backend = await startLocalBackend({ port: 0, memory: true, seed: true })
  const bare = await openPostgres({ folder: null, seed: true })
  const client = createClient(backend.url, backend.anonKey, {
    auth: { persistSession: false },
    realtime: { transport: WebSocket as never },
  })
  const { data, error } = await client.auth.signInWithPassword({ email: 'admin@demo.test', password: DEMO_PASSWORD })
  if (error) throw error
  const { data: profile } = await client.from('profiles').select('organization_id').eq('id', data.user.id).single()
  const organizationId = profile?.organization_id
  const agent = new Agent({ keepAlive: true })
  const headers = {
    apikey: backend.anonKey,
    Authorization: `Bearer ${data.session.access_token}`,
    'Content-Type': 'application/json',
  }
  const createRow = () => ({ id: randomUUID(), organization_id: organizationId, name: randomUUID() })

  function send(method: string, path: string, body?: string): Promise<void> {
    return new Promise((done, fail) => {
      const outgoing = request(`${backend.url}${path}`, { method, headers, agent }, (answer) => {
        answer.on('end', () =>
          answer.statusCode === 200 || answer.statusCode === 201 ? done() : fail(answer.statusCode),
        )
        answer.resume()
      })
      outgoing.on('error', fail)
      outgoing.end(body)
    })
  }

  const cases = [
    {
      name: 'read of 50 rows',
      server: () => send('GET', '/rest/v1/log_entries?select=*&order=timestamp.desc&limit=50'),
      library: async () =>
        check(await client.from('log_entries').select().order('timestamp', { ascending: false }).limit(50)),
      bare: () => bare.query(READ, [organizationId]),
    },
    {
      name: 'insert',
      server: () => send('POST', '/rest/v1/clients', JSON.stringify(createRow())),
      library: async () => check(await client.from('clients').insert(createRow())),
      bare: () => bare.query(INSERT, [randomUUID(), organizationId, randomUUID()]),
    },
  ]

  for (const { name, ...ways } of cases) {
    const times = { bare: [] as number[], server: [] as number[], library: [] as number[] }
    // In turn, so that a busy moment of the machine meets all of them.
    for (let round = -WARM_UP_ROUNDS; round < ROUNDS; round++) {
      for (const way of ['bare', 'server', 'library'] as const) {
        const time = await measure(ways[way])
        if (round >= 0) times[way].push(time)
      }
    }
    const bareMs = median(times.bare)
    const describe = (ms: number) => `${ms.toFixed(2)} ms (ratio ${(ms / bareMs).toFixed(1)})`
    console.log(
      `${name}: bare ${bareMs.toFixed(2)} ms, server ${describe(median(times.server))}, with the client library ${describe(median(times.library))}`,
    )
  }

  agent.destroy()
  await bare.close()
  await backend.close()
}

async function measure(call: () => Promise<unknown>): Promise<number> {
  const start = performance.now()
  for (let count = 0; count < CALLS; count++) await call()
  return (performance.now() - start) / CALLS
}

function median(values: number[]): number {
  return values.toSorted((one, other) => one - other)[Math.floor(values.length / 2)] ?? Number.NaN
}

function check({ error }: { error: unknown }): void {
  if (error) throw error
}
