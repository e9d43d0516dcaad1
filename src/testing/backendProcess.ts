import { startLocalBackend } from '../../local-backend/server.ts'
import { playTime } from './playedClock.ts'

// Runs the local backend for one test file, apart from the test's clock and globals.
interface SqlRequest {
  id: number
  sql: string
  parameters: unknown[]
}

const backend = await startLocalBackend({
  port: 0,
  memory: true,
  seed: true,
  settings: JSON.parse(process.env.TEST_BACKEND_SETTINGS ?? '{}'),
})

process.on('message', (request: SqlRequest | { time: number }) => {
  if ('time' in request) return playTime(request.time)
  backend.context.database
    .ownerTransaction((transaction) => transaction.query(request.sql, request.parameters))
    .then(({ rows }) => process.send?.({ id: request.id, rows }))
    .catch((error: Error) => process.send?.({ id: request.id, error: error.message }))
})
process.on('disconnect', () => process.exit(0))
process.send?.({ url: backend.url, anonKey: backend.anonKey, serviceKey: backend.serviceKey })
