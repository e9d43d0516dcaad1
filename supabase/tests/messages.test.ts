import type { SupabaseClient } from '@supabase/supabase-js'
import { beforeAll, describe, expect, it } from 'vitest'
import { backend, signedInClient } from '../../src/testing/backend'
import { postFunction, readMails } from '../../src/testing/functions'
import { findPerson, readRow } from '../../src/testing/rows'

let admin: SupabaseClient
let officer: SupabaseClient
let organizationId: string
let adminId: string

beforeAll(async () => {
  ;[admin, officer] = await Promise.all([signedInClient('admin'), signedInClient('officer')])
  ;({ id: adminId, organizationId } = await findPerson('admin'))
})

describe('Mails', () => {
  const send = (body: object, caller: SupabaseClient | string) =>
    postFunction('send-email', { subject: 'Hello', html: '<p>Hello</p>', ...body }, caller)

  it('go out with all that they carry', async () => {
    const attachments = [{ filename: 'report.html', content: 'AAAA' }]
    const to = [' client@mill.test', 'client@mill.test', '']
    const sent = await send({ to, bcc: 'b@mill.test', replyTo: 'r@mill.test', attachments, force: true }, admin)
    expect(sent).toEqual({ status: 200, body: { id: expect.any(String) } })
    expect((await readMails())[0]).toEqual({
      to: ['client@mill.test'],
      bcc: ['b@mill.test'],
      replyTo: 'r@mill.test',
      subject: 'Hello',
      html: '<p>Hello</p>',
      attachments,
    })
  })

  it.each([
    ['their administrator', { to: 'Admin@demo.test' }, 200],
    ['an operator', { to: 'operator@demo.test' }, 200],
    ['an administrator of others', { to: 'admin@other.test' }, 403],
    ['a stranger in the blind copy', { to: 'admin@demo.test', bcc: 'client@mill.test' }, 403],
    ['a stranger, with an invented report', { to: 'client@mill.test', reportData: { id: 'R-1' } }, 403],
  ])('of officers to %s', async (_, body, status) => {
    expect((await send(body, officer)).status).toBe(status)
  })

  it("bring an officer's own report to anybody", async () => {
    const { id: officerId } = await findPerson('officer')
    const own = await readRow('select id from shift_reports where guard_id = $1', [officerId])
    const other = await readRow('select id from shift_reports where guard_id <> $1', [officerId])
    expect((await send({ to: 'client@mill.test', reportData: own }, officer)).status).toBe(200)
    expect((await send({ to: 'client@mill.test', reportData: other }, officer)).status).toBe(403)
  })

  it.each([
    ['nobody', { to: [' '] }],
    ['a broken address', { to: 'a@b.test, c@d.test' }],
    ['a crowd', { to: Array.from({ length: 51 }, (_, index) => `${index}@mill.test`) }],
  ])('to %s are refused', async (_, body) => {
    expect(await send(body, admin)).toEqual({ status: 400, body: { error: expect.any(String) } })
  })

  it('need a signed-in sender', async () => {
    expect((await send({ to: 'admin@demo.test' }, backend.anonKey)).status).toBe(401)
  })
})

describe('Pushes', () => {
  const alert = { title: 'Alert', body: 'Text', type: 'admin_alert_emergency', data: { channelId: 'alerts', count: 3 } }
  const push = async (body: object) =>
    (await postFunction('send-push-notification', { ...alert, ...body }, officer)).body

  beforeAll(async () => {
    const stranger = await findPerson('otherAdmin')
    await backend.sql(
      `insert into device_tokens (user_id, token, platform, active)
       values ($1, 'phone', 'android', true), ($1, 'old phone', 'android', false), ($2, 'foreign', 'ios', true)`,
      [adminId, stranger.id],
    )
  })

  it('reach the active phones of members, never strangers', async () => {
    const userIds = [adminId, (await findPerson('otherAdmin')).id]
    expect(await push({ userIds, organizationId })).toEqual({ devices: 1 })
    const { payload } = await readRow("select payload from outbox where kind = 'push' order by id desc limit 1")
    expect(payload).toEqual({
      tokens: ['phone'],
      title: 'EMERGENCY ALERT',
      body: 'Text',
      data: { channelId: 'alerts' },
    })
    const { organizationId: foreign } = await findPerson('otherAdmin')
    expect(await push({ userIds, organizationId: foreign })).toEqual({ error: expect.any(String) })
  })

  it.each([
    ['an emergency, switched off', 'emergency', { notifyOnEmergency: false, notifyOnCriticalIncident: false }, 0],
    ['an emergency, on as a critical incident', 'emergency', { notifyOnEmergency: false }, 1],
    ['a grave incident, switched off', 'high_incident', { notifyOnHighIncident: false }, 0],
    ['a missed checkpoint, by default', 'missed_checkpoint', null, 0],
    ['a missed checkpoint, switched on', 'missed_checkpoint', { enabled: false, notifyOnMissedCadence: true }, 1],
    ['a kind without a switch', 'location_mismatch', { notifyOnEmergency: false }, 1],
  ])('obey the organisation: %s', async (_, kind, settings, devices) => {
    await backend.sql('update organizations set push_notification_settings = $1 where id = $2', [
      settings && JSON.stringify(settings),
      organizationId,
    ])
    expect(await push({ userIds: [adminId], type: `admin_alert_${kind}` })).toEqual({ devices })
  })

  it('go to whoever signed in last on a shared phone', async () => {
    const signInOnPhone = (userId: string) =>
      backend.sql(
        `insert into device_tokens (user_id, token, platform) values ($1, 'phone', 'android')
         on conflict (user_id, token) do update set active = true`,
        [userId],
      )
    await signInOnPhone((await findPerson('officer')).id)
    expect(await push({ userIds: [adminId] })).toEqual({ devices: 0 })
    await signInOnPhone(adminId)
    expect(await push({ userIds: [adminId] })).toEqual({ devices: 1 })
  })

  it('ring once for what several devices tell', async () => {
    const count = async () => (await backend.sql("select 1 from outbox where kind = 'push'")).length
    const before = await count()
    await push({ userIds: [adminId], key: 'licence-1' })
    await push({ userIds: [adminId], key: 'licence-1' })
    expect(await count()).toBe(before + 1)
  })

  it.each(['is_active = false', `settings = '{"pushNotifications": false}'`])('spare people with %s', async (state) => {
    await backend.sql(`update profiles set ${state} where id = $1`, [adminId])
    expect(await push({ userIds: [adminId] })).toEqual({ devices: 0 })
    await backend.sql('update profiles set is_active = true where id = $1', [adminId])
  })
})

it('Jobs run for the timer alone', async () => {
  expect((await postFunction('run-jobs', {}, admin)).status).toBe(403)
  const { status, body } = await postFunction('run-jobs', {}, backend.serviceKey)
  expect([status, Object.keys(body)]).toEqual([200, expect.arrayContaining(['locked_shifts', 'ended_sessions'])])
})
