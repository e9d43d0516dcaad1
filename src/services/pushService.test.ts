import { afterEach, beforeEach, describe, expect, it, vi } from 'vitest'
import { backend, interceptRequests, signIn } from '../testing/backend'
import { Phone } from '../testing/phone'
import { findPerson } from '../testing/rows'
import { wait } from '../utils/wait'
import { startNativeShell } from './device/nativeStartup'
import { takeTappedPush } from './push/tappedPush'
import {
  attachPushListeners,
  createNotificationChannels,
  detachPushListeners,
  getPushNotificationSettings,
  registerPushNotifications,
  sendEmergencyLocalNotification,
  sendLocalNotification,
  sendPatrolLocalNotification,
  sendPushNotification,
  unregisterPushNotifications,
  updatePushNotificationSettings,
} from './pushService'

interface Notice {
  isExactNotification?: boolean
}

let phone: Phone
let admin: { id: string; organizationId: string }

beforeEach(async () => {
  phone = new Phone()
  phone.answer('PushNotifications.checkPermissions', { receive: 'granted' })
  phone.answer('PushNotifications.register', () => phone.emit('registration', { value: 'new-token' }))
  phone.answer('LocalNotifications.checkPermissions', { display: 'granted' })
  localStorage.clear()
  await backend.sql('delete from device_tokens')
  admin = await findPerson('admin')
  await signIn('admin')
})

afterEach(async () => {
  await detachPushListeners()
  phone.leave()
  vi.useRealTimers()
  vi.unstubAllGlobals()
  vi.restoreAllMocks()
})

const register = () => registerPushNotifications(admin.id, admin.organizationId)
const readTokens = async () =>
  Object.fromEntries(
    (await backend.sql<{ token: string; active: boolean }>('select token, active from device_tokens')).map(
      ({ token, active }) => [token, active],
    ),
  )

describe('registration', () => {
  it('makes this phone the one of its kind on which the user gets pushes', async () => {
    await backend.sql(
      "insert into device_tokens (user_id, token, platform) values ($1, 'old-phone', 'android'), ($1, 'tablet', 'ios')",
      [admin.id],
    )
    const registered = { success: true, token: 'new-token' }
    expect(await Promise.all([register(), register()])).toEqual([registered, registered])
    expect(phone.listCalls('PushNotifications.register')).toHaveLength(1)
    expect(await readTokens()).toEqual({ 'old-phone': false, tablet: true, 'new-token': true })
    expect(localStorage.getItem('tq_push_device_token')).toBe('new-token')
    expect(localStorage.getItem('tq_push_permission_status')).toBe('granted')
    expect(phone.listHeardEvents()).toEqual([])

    await unregisterPushNotifications(admin.id)
    expect(await readTokens()).toMatchObject({ 'new-token': false })
    expect(localStorage.getItem('tq_push_device_token')).toBeNull()
    expect(localStorage.getItem('tq_push_enabled')).toBeNull()
  })

  it('leaves the pushes on the old phone when the new one cannot be stored', async () => {
    await backend.sql("insert into device_tokens (user_id, token, platform) values ($1, 'old-phone', 'android')", [
      admin.id,
    ])
    interceptRequests(({ method, url }) =>
      method === 'POST' && url.pathname.endsWith('/device_tokens') ? 'cut' : undefined,
    )
    expect(await register()).toMatchObject({ success: false })
    expect(await readTokens()).toEqual({ 'old-phone': true })
  })

  it('does not outlive a sign-out that comes before its token', async () => {
    phone.answer('PushNotifications.register', undefined)
    const registration = register()
    await vi.waitFor(() => expect(phone.listCalls('PushNotifications.register')).toHaveLength(1))
    const leaving = unregisterPushNotifications(admin.id)
    phone.emit('registration', { value: 'late-token' })
    await Promise.all([registration, leaving])
    expect(await readTokens()).toEqual({ 'late-token': false })
    expect(localStorage.getItem('tq_push_device_token')).toBeNull()
  })

  it('starts anew for a person who has left and come back before the first token', async () => {
    phone.answer('PushNotifications.register', undefined)
    const first = register()
    await vi.waitFor(() => expect(phone.listCalls('PushNotifications.register')).toHaveLength(1))
    const { fetch } = globalThis
    vi.stubGlobal('fetch', async (...request: Parameters<typeof fetch>) => {
      // The end of the first registration is slow on its way.
      if (String(request[0]).includes('token=eq.')) await wait(300)
      return fetch(...request)
    })
    const leaving = unregisterPushNotifications(admin.id)
    const second = register()
    phone.answer('PushNotifications.register', () => phone.emit('registration', { value: 'new-token' }))
    phone.emit('registration', { value: 'new-token' })
    await Promise.all([first, leaving, second])
    expect(await readTokens()).toEqual({ 'new-token': true })
    expect(localStorage.getItem('tq_push_device_token')).toBe('new-token')
  })

  it('belongs to the person who signs in while the last one is still waiting for theirs', async () => {
    phone.answer('PushNotifications.register', undefined)
    const first = register()
    await vi.waitFor(() => expect(phone.listCalls('PushNotifications.register')).toHaveLength(1))
    const officer = await findPerson('officer')
    await signIn('officer')
    const second = registerPushNotifications(officer.id, officer.organizationId)
    phone.answer('PushNotifications.register', () => phone.emit('registration', { value: 'new-token' }))
    phone.emit('registration', { value: 'new-token' })
    expect(await first).toMatchObject({ success: false })
    expect(await second).toEqual({ success: true, token: 'new-token' })
    expect(await backend.sql('select user_id, active from device_tokens')).toEqual([
      { user_id: officer.id, active: true },
    ])
  })

  it.each([
    [
      'denied',
      'Push permission is blocked in Android settings. Enable notifications for Tarvoxen Quarn and try again.',
      0,
    ],
    ['prompt', 'Push permission not granted', 1],
  ])('without the permission (%s)', async (receive, error, dialogs) => {
    vi.spyOn(console, 'warn').mockReturnValue()
    phone.answer('PushNotifications.checkPermissions', { receive })
    phone.answer('PushNotifications.requestPermissions', { receive: 'prompt-with-rationale' })
    expect(await register()).toEqual({ success: false, error })
    expect(phone.listCalls('PushNotifications.requestPermissions')).toHaveLength(dialogs)
    expect(localStorage.getItem('tq_push_permission_status')).toBe('denied')
  })

  it('ends with a permission that was taken back: pushes would go to a phone that shows none, and mails to nobody', async () => {
    vi.spyOn(console, 'warn').mockReturnValue()
    await register()
    phone.answer('PushNotifications.checkPermissions', { receive: 'denied' })
    await register()
    const alert =
      "insert into admin_alerts (type, details, organization_id) values ('LOCATION_MISMATCH', 'Ann', $1) returning id"
    const [{ id } = {}] = await backend.sql<{ id: string }>(alert, [admin.organizationId])
    expect(await backend.sql('select distinct kind from outbox where alert_id = $1', [id])).toEqual([{ kind: 'email' }])
    expect(await readTokens()).toEqual({ 'new-token': false })
  })

  it('ends with it also where the first start after that had no network', async () => {
    vi.spyOn(console, 'warn').mockReturnValue()
    await register()
    phone.answer('PushNotifications.checkPermissions', { receive: 'denied' })
    interceptRequests(() => 'cut')
    await register()
    interceptRequests(null)
    await register()
    expect(await readTokens()).toEqual({ 'new-token': false })
  })

  it('asks whoever has not decided yet', async () => {
    phone.answer('PushNotifications.checkPermissions', { receive: 'prompt' })
    phone.answer('PushNotifications.requestPermissions', { receive: 'granted' })
    expect(await register()).toMatchObject({ success: true })
  })

  it.each([
    [() => phone.emit('registrationError', { error: 'No Play services' }), 'No Play services'],
    [new Error('No configuration'), 'Push service not configured. Firebase setup required.'],
  ])('says why the push service refused', async (answer, error) => {
    vi.spyOn(console, 'warn').mockReturnValue()
    phone.answer('PushNotifications.register', answer)
    expect(await register()).toEqual({ success: false, error })
    expect(phone.listHeardEvents()).toEqual([])
  })

  it('gives up after 15 seconds without an answer, and the old token with it', async () => {
    vi.spyOn(console, 'warn').mockReturnValue()
    await register()
    phone.answer('PushNotifications.register', undefined)
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'], shouldAdvanceTime: true })
    const registration = register()
    await vi.waitFor(() => expect(phone.listCalls('PushNotifications.register')).toHaveLength(2))
    await vi.advanceTimersByTimeAsync(15_000)
    expect(await registration).toEqual({
      success: false,
      error:
        'Push registration timed out before Firebase returned a fresh device token. Disable and re-enable push notifications, then try again.',
    })
    expect(await readTokens()).toEqual({ 'new-token': false })
    expect(localStorage.getItem('tq_push_device_token')).toBeNull()
  })
})

describe('notices on the phone', () => {
  it('show the pushes that arrive while the app is open', async () => {
    await Promise.all([attachPushListeners(), detachPushListeners()])
    expect(phone.listHeardEvents()).toEqual([])
    await Promise.all([attachPushListeners(), attachPushListeners()])
    await vi.waitFor(() =>
      expect(phone.listHeardEvents().sort()).toEqual([
        'localNotificationActionPerformed',
        'pushNotificationActionPerformed',
        'pushNotificationReceived',
      ]),
    )

    phone.emit('pushNotificationReceived', { title: '', body: '', data: {} })
    phone.emit('pushNotificationReceived', { body: 'Gate 3 is open', data: { channelId: 'incident_alerts', count: 3 } })
    const id = expect.any(Number)
    await vi.waitFor(() =>
      expect(phone.listCalls('LocalNotifications.schedule')).toEqual([
        {
          notifications: [
            {
              id,
              title: 'Tarvoxen Quarn',
              body: 'Gate 3 is open',
              channelId: 'incident_alerts',
              extra: { channelId: 'incident_alerts' },
              isExactNotification: false,
              sound: 'beep.wav',
            },
          ],
        },
      ]),
    )
  })

  it('lead to what they are about when they are tapped, and nowhere outside the app', async () => {
    await attachPushListeners()
    const tap = (path: string) => {
      phone.emit('pushNotificationActionPerformed', { notification: { id: path, data: { path } } })
      return takeTappedPush()?.path
    }
    expect(tap('/dashboard?incident=a#/incidents')).toBe('/dashboard?incident=a#/incidents')
    expect(tap('https://elsewhere.test/dashboard')).toBeNull()
  })

  it('are followed once, though Android opens an app that it had ended with the first tap again', async () => {
    const tap = (id: string) => {
      const data = { path: '/dashboard', alertType: 'EMERGENCY', text: 'Ben needs help at the mill.' }
      phone.emit('pushNotificationActionPerformed', { actionId: 'tap', notification: { id, data } })
      return takeTappedPush()?.words?.title
    }
    await attachPushListeners()
    expect([tap('0:1'), tap('0:2')]).toEqual(['EMERGENCY ALERT', 'EMERGENCY ALERT'])
    await detachPushListeners()
    await attachPushListeners()
    expect([tap('0:1'), tap('0:3')]).toEqual([undefined, 'EMERGENCY ALERT'])
  })

  it('lead there also when they came while the app was open', async () => {
    await attachPushListeners()
    const path = '/dashboard?incident=a#/incidents'
    phone.emit('pushNotificationReceived', { title: 'Alert: FIRE', body: 'Ben at the mill', data: { path } })
    await vi.waitFor(() => expect(phone.listCalls('LocalNotifications.schedule')).toHaveLength(1))
    const [shown] = phone.listCalls('LocalNotifications.schedule') as { notifications: object[] }[]
    phone.emit('localNotificationActionPerformed', { actionId: 'tap', notification: shown?.notifications[0] })
    expect(takeTappedPush()?.path).toBe(path)
  })

  it('have ids that a phone can hold, each its own', async () => {
    vi.useFakeTimers({ toFake: ['Date'] })
    await Promise.all([1, 2].map((pier) => sendEmergencyLocalNotification('Panic', `Pier ${pier}`)))
    const calls = phone.listCalls('LocalNotifications.schedule') as { notifications: { id: number }[] }[]
    const notices = calls.flatMap(({ notifications }) => notifications)
    expect(notices[0]).toMatchObject({ channelId: 'emergency_alerts', title: 'Panic', body: 'Pier 1' })
    const ids = notices.map(({ id }) => id)
    expect(new Set(ids).size).toBe(2)
    expect(ids).toEqual(ids.map((id) => id | 0))
  })

  it('can be heard on an iPhone, too, which sounds only what names a sound, but for those that must not give anybody away', async () => {
    await sendPatrolLocalNotification('Checkpoint Due', 'Gate is due for a scan.')
    await sendLocalNotification('Call for Help Not Sent Yet', 'It goes out later.')
    const calls = phone.listCalls('LocalNotifications.schedule') as { notifications: { sound?: string }[] }[]
    expect(calls.flatMap(({ notifications }) => notifications.map(({ sound }) => Boolean(sound)))).toEqual([
      true,
      false,
    ])
  })

  it.each(['denied', 'granted'])('never send anybody to the settings for alarms (%s)', async (exact_alarm) => {
    let visits = 0
    phone.answer('LocalNotifications.checkExactNotificationSetting', { exact_alarm })
    // As the plugin does from Android 12 on, also for a notice that is due at once.
    phone.answer('LocalNotifications.schedule', ({ notifications }: { notifications: Notice[] }) => {
      const isExact = notifications.some(({ isExactNotification = true }) => isExactNotification)
      if (isExact && exact_alarm === 'denied') visits++
    })
    await sendEmergencyLocalNotification('Panic', 'Pier 7')
    const inAnHour = new Date(Date.now() + 3_600_000)
    await sendLocalNotification('Checkpoint Due', 'Gate is due for a scan.', 'patrol_reminders', {}, 2, inAnHour)
    expect(visits).toBe(0)
    const calls = phone.listCalls('LocalNotifications.schedule') as { notifications: Notice[] }[]
    expect(calls.at(-1)?.notifications[0]?.isExactNotification).toBe(exact_alarm === 'granted')
  })

  it.each([
    ['denied', 0],
    ['granted', 1],
  ])('need the permission (%s)', async (display, count) => {
    vi.spyOn(console, 'warn').mockReturnValue()
    phone.answer('LocalNotifications.checkPermissions', { display: 'prompt' })
    phone.answer('LocalNotifications.requestPermissions', { display })
    await sendEmergencyLocalNotification('Panic', 'Pier 7')
    expect(phone.listCalls('LocalNotifications.schedule')).toHaveLength(count)
  })

  it('ask nobody who has refused them for good', async () => {
    vi.spyOn(console, 'warn').mockReturnValue()
    phone.answer('LocalNotifications.checkPermissions', { display: 'denied' })
    await sendEmergencyLocalNotification('Panic', 'Pier 7')
    expect(phone.listCalls('LocalNotifications.requestPermissions')).toHaveLength(0)
  })

  it('come in channels of their own weight, which exist before anybody has registered for pushes', async () => {
    vi.spyOn(console, 'warn').mockReturnValue()
    startNativeShell()
    await vi.waitFor(() => expect(phone.listCalls('LocalNotifications.createChannel')).toHaveLength(4))
    const list = (plugin: string) =>
      (phone.listCalls(`${plugin}.createChannel`) as Record<string, unknown>[]).map((channel) =>
        [channel.id, channel.importance, channel.sound, channel.vibration, channel.lightColor].join(' '),
      )
    expect(list('PushNotifications')).toEqual([
      'emergency_alerts 5 beep.wav true #dc2626',
      'incident_alerts 4 beep.wav true #f59e0b',
      'patrol_reminders 3  true #0891b2',
      'general_notifications 3  true #0891b2',
    ])
    expect(list('LocalNotifications')).toEqual([
      'emergency_alerts 5 beep.wav true ',
      'incident_alerts 4 beep.wav true ',
      'patrol_reminders 3  true ',
      'general_notifications 2  false ',
    ])
  })
})

it('hands the whole message to the function that delivers it', async () => {
  const payload = {
    userIds: [admin.id],
    title: 'Emergency',
    body: 'Pier 7',
    data: { channelId: 'emergency_alerts' },
    type: 'admin_alert_emergency',
    organizationId: admin.organizationId,
  }
  const sent: unknown[] = []
  const answerWith = (answer?: Response) =>
    interceptRequests(({ url, body }) => {
      if (url.pathname !== '/functions/v1/send-push-notification') return undefined
      sent.push(JSON.parse(String(body)))
      return answer
    })
  answerWith()
  expect(await sendPushNotification(payload)).toEqual({ success: true })
  expect(sent).toEqual([payload])

  vi.spyOn(console, 'error').mockReturnValue()
  answerWith(Response.json({ error: 'No such device' }))
  expect(await sendPushNotification(payload)).toEqual({ success: false, error: 'No such device' })
  answerWith(Response.json({}, { status: 500 }))
  expect(await sendPushNotification(payload)).toEqual({ success: false, error: expect.any(String) })
})

it('keeps the settings of the organisation, for those who may set them', async () => {
  const { organizationId } = admin
  await backend.sql(`update organizations set push_notification_settings = '{"enabled": true}' where id = $1`, [
    organizationId,
  ])
  const settings = await getPushNotificationSettings(organizationId)
  expect(settings).toEqual({
    enabled: true,
    notifyOnCriticalIncident: true,
    notifyOnHighIncident: true,
    notifyOnEmergency: true,
    notifyOnGuardUnresponsive: true,
    notifyOnMissedCadence: false,
    notifyOnCredentialExpiry: true,
  })
  expect(await updatePushNotificationSettings(organizationId, { notifyOnHighIncident: false })).toEqual({
    success: true,
  })
  expect(await getPushNotificationSettings(organizationId)).toEqual({ ...settings, notifyOnHighIncident: false })

  await signIn('officer')
  expect(await updatePushNotificationSettings(organizationId, { enabled: false })).toMatchObject({ success: false })
  expect(await getPushNotificationSettings(organizationId)).toMatchObject({ enabled: true })
})

it('does nothing in a browser', async () => {
  phone.leave()
  expect(await register()).toEqual({ success: false, error: 'Push not supported on this platform' })
  await createNotificationChannels()
  await sendEmergencyLocalNotification('Panic', 'Pier 7')
  expect(phone.calls).toEqual([])
})
