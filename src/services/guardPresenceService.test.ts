import { afterEach, beforeAll, expect, it, vi } from 'vitest'
import { backend, signedInClient, signIn } from '../testing/backend'
import { findPerson } from '../testing/rows'
import type { GuardLocationUpdate, GuardPresence } from '../types/presence'
import { GuardPresenceService, PRESENCE_CONFIG } from './guardPresenceService'

let organizationId = ''
const service = new GuardPresenceService()

beforeAll(async () => {
  organizationId = (await findPerson('officer')).organizationId
  await signIn('admin')
})
afterEach(async () => {
  vi.useRealTimers()
  vi.restoreAllMocks()
  await service.disconnect()
})

const connect = async (target = service) => {
  await target.initialize(organizationId)
  await vi.waitFor(() => expect(target.getConnectionStatus()).toBe('connected'), 5000)
}

it('lists the devices that announce themselves, and hears them again after starting anew', async () => {
  // Only administrators may join: a colleague's device stands for an officer's.
  await backend.sql("update profiles set role = 'ADMIN' where email = 'officer@demo.test'")
  const phone = (await signedInClient('officer')).channel(`guards:presence:${organizationId}`, {
    config: { private: true, presence: { key: 'guards' } },
  })
  await new Promise((done) => phone.subscribe(done))

  await connect()
  void service.disconnect()
  await connect()
  const heard: string[][] = []
  service.onPresenceChange((guards) => heard.push(guards.map(({ userId }) => userId)))
  const expectOnline = (...ids: string[]) => vi.waitFor(() => expect(heard.at(-1)?.sort()).toEqual(ids))
  await phone.track({ userId: 'u1', status: 'INCIDENT' })
  await expectOnline('u1')
  expect(service.getOnlineGuards()).toMatchObject([{ status: 'INCIDENT' }])
  await phone.untrack()
  await expectOnline()
  await phone.track({ userId: 'u1' })
  await service.trackPresence({ userId: 'u2' } as GuardPresence)
  await expectOnline('u1', 'u2')
})

it('tries again ever later, and stops after ten failures', () => {
  vi.useFakeTimers()
  vi.spyOn(Math, 'random').mockReturnValue(0)
  const start = vi.spyOn(service, 'initialize').mockResolvedValue()
  const delays: number[] = []
  for (let attempt = 1; attempt <= 10; attempt++) {
    service.scheduleReconnect(organizationId)
    service.scheduleReconnect(organizationId)
    const since = Date.now()
    vi.runAllTimers()
    delays.push(Date.now() - since)
    // The real start clears the timer.
    Object.assign(service, { reconnectTimer: undefined })
  }
  expect(delays).toEqual([1000, 2000, 4000, 8000, 16_000, 30_000, 30_000, 30_000, 30_000, 30_000])
  service.scheduleReconnect(organizationId)
  vi.runAllTimers()
  expect(start).toHaveBeenCalledTimes(10)
  expect(service.getConnectionStatus()).toBe('error')
})

it('holds back positions that hardly differ from the last one', async () => {
  await connect()
  vi.useFakeTimers()
  const sent: number[] = []
  const channel = { send: ({ payload }: { payload: GuardLocationUpdate }) => sent.push(payload.timestamp) }
  const { locationChannel } = service as unknown as { locationChannel: object }
  Object.assign(service, { locationChannel: channel })
  const move = (timestamp: number, metres: number) =>
    service.broadcastLocation({ userId: 'u1', lat: metres / 111_195, lng: 0, timestamp, accuracy: 5 })
  move(0, 0)
  move(3000, 4)
  move(4000, 5)
  expect(sent).toEqual([0])
  vi.advanceTimersByTime(PRESENCE_CONFIG.LOCATION_DEBOUNCE_MS)
  expect(sent).toEqual([0, 4000])
  move(5000, 5)
  move(6000, 20)
  vi.runOnlyPendingTimers()
  expect(sent).toEqual([0, 4000, 6000])
  Object.assign(service, { locationChannel })
})
