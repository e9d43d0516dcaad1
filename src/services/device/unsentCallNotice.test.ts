import { afterEach, expect, it, vi } from 'vitest'
import { interceptRequests, signIn } from '../../testing/backend'
import { Phone } from '../../testing/phone'
import { offlineService } from '../offlineService'
import { tellUnsentCall } from './unsentCallNotice'

const phone = new Phone()
afterEach(() => phone.leave())

it('stays until the call for help is through', async () => {
  phone.answer('LocalNotifications.checkPermissions', { display: 'granted' })
  const { id: userId } = await signIn('officer')
  interceptRequests(() => 'cut')
  offlineService.enqueueIncident(userId, null, 'Man with a knife', null, { severity: 'CRITICAL' })
  await tellUnsentCall()
  await offlineService.syncAll()
  const listRemovals = () => phone.listCalls('LocalNotifications.removeDeliveredNotificationsById')
  expect(listRemovals()).toEqual([])
  interceptRequests(null)
  await offlineService.syncAll()
  await vi.waitFor(() => expect(listRemovals()).toHaveLength(1))
  const [told] = phone.listCalls('LocalNotifications.schedule') as [{ notifications: { id: number; body: string }[] }]
  expect(told.notifications[0]?.body, 'a closed app sends nothing').toContain('once this app is open')
  expect(listRemovals()).toEqual([{ ids: told.notifications.map(({ id }) => id) }])
})
