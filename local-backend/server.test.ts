/*
 * Checks that the server holds early requests until its database is open, by asking while the
 * start is still under way.
 */
import { createServer } from 'node:http'
import type { AddressInfo } from 'node:net'
import { expect, test } from 'vitest'
import { startLocalBackend } from './server.ts'

test('a request that comes before the database is open waits for its answer', async () => {
  const port = await findFreePort()
  const starting = startLocalBackend({ port, memory: true })
  const ask = () => fetch(`http://127.0.0.1:${port}/auth/v1/settings`).then((answer) => answer.status)
  // Refusals count as not yet there. Once the port is taken, any status but 200 keeps the poll
  // going until its timeout.
  await expect.poll(() => ask().catch(() => 'refused'), { interval: 1, timeout: 15_000 }).toBe(200)
  await (await starting).close()
})

async function findFreePort(): Promise<number> {
  const server = createServer()
  await new Promise<void>((done) => server.listen(0, '127.0.0.1', done))
  const { port } = server.address() as AddressInfo
  // The backend can listen on this port only after it has been released.
  await new Promise((done) => server.close(done))
  return port
}
