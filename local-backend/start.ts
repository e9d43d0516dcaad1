// The local backend from the command line: `npm run backend -- --port 54321 --reset`
import { resolve } from 'node:path'
import { parseArgs } from 'node:util'
import { watchOutbox } from './outbox.ts'
import { startLocalBackend } from './server.ts'

const JOBS_INTERVAL_MS = 5 * 60_000

const { values } = parseArgs({
  options: {
    port: { type: 'string', default: '54321' },
    data: { type: 'string', default: '.local/backend' },
    reset: { type: 'boolean', default: false },
    memory: { type: 'boolean', default: false },
    seed: { type: 'boolean', default: false },
  },
})

const backend = await startLocalBackend({
  port: Number(values.port),
  dataFolder: resolve(values.data),
  memory: values.memory,
  reset: values.reset,
  seed: values.seed,
  settings: process.env,
})

console.log(
  `Backend   ${backend.url}${values.memory ? ' (in memory)' : ` (data in ${values.data}; start with --reset to begin anew)`}`,
)
if (values.seed) {
  console.log(`App       ${backend.context.settings.APP_URL}
Accounts  admin@demo.test, officer@demo.test, operator@demo.test
          second agency: admin@other.test, officer@other.test
          password: demo-Password-1`)
}

const stopWatching = watchOutbox(backend.context.database, (line) => console.log(line))
const jobs = setInterval(() => void runJobs(), JOBS_INTERVAL_MS)

for (const signal of ['SIGINT', 'SIGTERM'] as const) {
  process.once(signal, () => {
    clearInterval(jobs)
    stopWatching()
    void backend.close().then(() => process.exit(0))
  })
}

/** What the hosted platform's scheduler does. */
async function runJobs(): Promise<void> {
  const headers = { Authorization: `Bearer ${backend.serviceKey}` }
  const answer = await fetch(`${backend.url}/functions/v1/run-jobs`, { method: 'POST', headers })
  if (!answer.ok) console.warn(`Scheduled jobs failed: ${answer.status} ${await answer.text()}`)
}
