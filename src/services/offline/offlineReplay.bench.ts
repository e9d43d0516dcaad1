// `npm run bench:offline`: what it costs to send 500 queued actions, against writing the same 500 directly.
import { afterAll, beforeAll, bench, describe, vi } from 'vitest'
import { signIn, trackRequests } from '../../testing/backend'
import { openPage } from '../../testing/offlinePage'
import { findPerson, readRow } from '../../testing/rows'
import type { OfflineService } from '../offlineService'

const ACTIONS = 500
const ONE_ROUND = { iterations: 3, time: 0, warmupIterations: 1, warmupTime: 0 }

let queue: OfflineService
let officerId: string
let siteId: string
const requestCounts = { direct: 0, queued: 0 }

beforeAll(async () => {
  queue = await openPage()
  await signIn('officer')
  officerId = (await findPerson('officer')).id
  siteId = (await readRow<{ id: string }>("select id from sites where name = 'Hillcrest Medical Campus'")).id
  // The queue must not begin by itself.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
})

/** One that was never scanned, so that every scan has news for it. */
async function addCheckpoint(): Promise<string> {
  const insert = "insert into checkpoints (id, site_id, name) values (gen_random_uuid(), $1, 'Gate') returning id"
  return (await readRow<{ id: string }>(insert, [siteId])).id
}

afterAll(() => {
  const { direct, queued } = requestCounts
  process.stdout.write(`\nRequests per action: ${queued / ACTIONS} queued, ${direct / ACTIONS} written directly\n`)
})

describe(`${ACTIONS} actions, every second one a scan`, () => {
  bench(
    'written directly',
    async () => {
      const { createLogEntry, logScanEvent } = await import('../logService')
      const { updateCheckpointLastScanned } = await import('../checkpointService')
      const id = await addCheckpoint()
      const requests = await trackRequests(async () => {
        for (let number = 0; number < ACTIONS; number += 2) {
          await logScanEvent(officerId, id, siteId, 'Gate', null)
          await updateCheckpointLastScanned(id)
          await createLogEntry(officerId, siteId, 'OBSERVATION', 'All quiet', null)
        }
      })
      requestCounts.direct = requests.length
    },
    ONE_ROUND,
  )

  bench(
    'queued and sent later',
    async () => {
      const id = await addCheckpoint()
      const nightStart = Date.now() - ACTIONS * 1000
      for (let number = 0; number < ACTIONS; number += 2) {
        const payload = { userId: officerId, checkpointId: id, siteId, checkpointName: 'Gate', location: null }
        queue.enqueue({ type: 'SCAN', payload, timestamp: nightStart + number * 1000 })
        queue.enqueueObservation(officerId, siteId, 'All quiet', null)
      }
      await queue.whenSaved()
      const requests = await trackRequests(() => queue.syncAll())
      if (queue.hasPending()) throw new Error('The queue was not drained')
      requestCounts.queued = requests.length
    },
    ONE_ROUND,
  )
})
