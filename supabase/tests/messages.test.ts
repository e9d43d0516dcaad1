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
    ['an operator', { to: 'operator@demo.test' }, 403],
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
    // Who answers reaches the office.
    expect((await readMails())[0]?.replyTo).toBe('admin@demo.test')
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
  const message = { title: 'Meeting', body: 'At noon', data: { channelId: 'general', count: 3 } }
  const push = async (body: object, caller = admin) =>
    (await postFunction('send-push-notification', { ...message, ...body }, caller)).body

  beforeAll(async () => {
    const stranger = await findPerson('otherAdmin')
    await backend.sql(
      `insert into device_tokens (user_id, token, platform, active)
       values ($1, 'phone', 'android', true), ($1, 'old phone', 'android', false), ($2, 'foreign', 'ios', true)`,
      [adminId, stranger.id],
    )
  })

  it('of administrators reach the active phones of members, never strangers', async () => {
    const userIds = [adminId, (await findPerson('otherAdmin')).id]
    expect(await push({ userIds, organizationId })).toEqual({ devices: 1 })
    const { payload } = await readRow("select payload from outbox where kind = 'push' order by id desc limit 1")
    expect(payload).toEqual({ ...message, tokens: ['phone'], data: { channelId: 'general' } })
    const { organizationId: foreign } = await findPerson('otherAdmin')
    expect(await push({ userIds, organizationId: foreign })).toEqual({ error: expect.any(String) })
    expect(await push({ userIds }, officer)).toEqual({ error: expect.any(String) })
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

  it('ring once under one key', async () => {
    const count = async () => (await backend.sql("select 1 from outbox where kind = 'push'")).length
    const before = await count()
    await push({ userIds: [adminId], key: 'meeting' })
    await push({ userIds: [adminId], key: 'meeting' })
    expect(await count()).toBe(before + 1)
  })

  it('spare people who want none', async () => {
    await backend.sql(`update profiles set settings = '{"pushNotifications": false}' where id = $1`, [adminId])
    expect(await push({ userIds: [adminId] })).toEqual({ devices: 0 })
  })
})

it('Jobs run for the timer alone', async () => {
  expect((await postFunction('run-jobs', {}, admin)).status).toBe(403)
  const { status, body } = await postFunction('run-jobs', {}, backend.serviceKey)
  expect([status, Object.keys(body)]).toEqual([200, expect.arrayContaining(['locked_shifts', 'ended_sessions'])])
})
