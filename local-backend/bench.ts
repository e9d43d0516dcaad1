// `npm run bench`: what a request through the whole server costs, as a ratio to its statement on the bare database.
import { randomUUID } from 'node:crypto'
import { createClient } from '@supabase/supabase-js'
import { WebSocket } from 'ws'
import { openPostgres } from './database.ts'
import { startLocalBackend } from './server.ts'

const ROUNDS = 5
const CALLS = 200

const backend = await startLocalBackend({ port: 0, memory: true, seed: true })
const bare = await openPostgres({ folder: null, seed: true })
const client = createClient(backend.url, backend.anonKey, {
  auth: { persistSession: false },
  realtime: { transport: WebSocket as never },
})
const { data, error } = await client.auth.signInWithPassword({ email: 'admin@demo.test', password: 'demo-Password-1' })
if (error) throw error
const userId = data.user.id
const { data: profile } = await client.from('profiles').select('organization_id').eq('id', userId).single()
const organizationId = profile?.organization_id

const READ = `select coalesce(json_agg(r), '[]')::text as body from
  (select * from public.log_entries where organization_id = $1 order by timestamp desc limit 50) r`
const INSERT = 'insert into public.clients (id, organization_id, name) values ($1, $2, $3)'

const cases = [
  {
    name: 'read of 50 rows',
    server: async () =>
      check(await client.from('log_entries').select().order('timestamp', { ascending: false }).limit(50)),
    bare: () => bare.query(READ, [organizationId]),
  },
  {
    name: 'insert',
    server: async () =>
      check(await client.from('clients').insert({ id: randomUUID(), organization_id: organizationId, name: 'Bench' })),
    bare: () => bare.query(INSERT, [randomUUID(), organizationId, 'Bench']),
  },
]

for (const { name, server, bare } of cases) {
  const times = { server: [] as number[], bare: [] as number[] }
  // In turn, so that a busy moment of the machine meets both.
  for (let round = 0; round < ROUNDS; round++) {
    times.bare.push(await measure(bare))
    times.server.push(await measure(server))
  }
  const [serverMs, bareMs] = [median(times.server), median(times.bare)]
  console.log(
    `${name}: ${serverMs.toFixed(2)} ms, bare ${bareMs.toFixed(2)} ms, ratio ${(serverMs / bareMs).toFixed(1)}`,
  )
}

await bare.close()
await backend.close()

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
