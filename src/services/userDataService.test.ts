import { beforeAll, beforeEach, describe, expect, it } from 'vitest'
import { backend, DEMO_PASSWORD, DEMO_PEOPLE, interceptRequests, signedInClient, signIn } from '../testing/backend'
import { findPerson, readRow } from '../testing/rows'
import { requireFileStore } from './backend/fileStore'
import { deleteUserData, exportUserData } from './userDataService'

const ALL = { deleteProfile: true, deleteAuthUser: true }
const countRows = async (table: string, column: string, id: string) =>
  (await backend.sql(`select 1 from ${table} where ${column} = $1`, [id])).length

let admin: { id: string; organizationId: string }
let officer: { id: string; organizationId: string }

beforeAll(async () => {
  admin = await findPerson('admin')
  officer = await findPerson('officer')
})

describe('exporting a person', () => {
  beforeEach(async () => {
    await signIn('officer')
    await backend.sql("delete from audit_logs where action = 'data_exported'")
  })
  const readEntry = () => readRow("select metadata from audit_logs where action = 'data_exported'")

  it('gives everything as stored and records it', async () => {
    const data = await exportUserData(officer.organizationId, officer.id, officer.id)
    expect(Object.keys(data)).toEqual([
      'exportedAt',
      'profile',
      'logEntries',
      'timeLogs',
      'guardCard',
      'certifications',
    ])
    expect(data.profile).toMatchObject({ organization_id: officer.organizationId })
    expect(data.timeLogs).toHaveLength(await countRows('time_logs', 'user_id', officer.id))
    expect(data.guardCard).toHaveLength(1)
    expect(await readEntry()).toEqual({ metadata: {} })
  })

  it('leaves nothing out of a long career', async () => {
    await backend.sql('alter table log_entries disable trigger user')
    await backend.sql(
      `insert into log_entries (id, user_id, organization_id, type, content, audience)
       select gen_random_uuid(), $1, $2, 'SCAN', 'Gate', 'both' from generate_series(1, 50001)`,
      [officer.id, officer.organizationId],
    )
    await backend.sql('alter table log_entries enable trigger user')
    const { logEntries } = await exportUserData(officer.organizationId, officer.id, officer.id)
    expect(new Set(logEntries?.map(({ id }) => id)).size).toBeGreaterThan(50_000)
    await backend.sql("delete from log_entries where content = 'Gate'")
  })

  it('names the parts that could not be read', async () => {
    interceptRequests(({ url }) =>
      /\/(profiles|time_logs)$/.test(url.pathname) ? Response.json({ message: 'broken' }, { status: 500 }) : undefined,
    )
    const data = await exportUserData(officer.organizationId, officer.id, officer.id)
    const errors = ['profiles: broken', 'time_logs: broken']
    expect(data).toMatchObject({ profile: null, _errors: errors })
    expect(data.logEntries?.length).toBeGreaterThan(0)
    expect(await readEntry()).toEqual({ metadata: { partialExport: true, errors } })
  })
})

describe('erasing a person', () => {
  it('reports a sign-in account that is left, and finishes when asked again', async () => {
    await signIn('officer')
    const files = requireFileStore().from('avatars')
    await files.upload(`${officer.id}/avatar_1.jpg`, new Blob(['x'], { type: 'image/jpeg' }))
    const entries = await countRows('log_entries', 'user_id', officer.id)
    expect(entries).toBeGreaterThan(0)
    await backend.sql("update shift_reports set summary = '**Officer:** ' || guard_name where guard_id = $1", [
      officer.id,
    ])

    interceptRequests(({ url }) => (url.pathname.includes('/functions/') ? 'cut' : undefined))
    const first = await deleteUserData(officer.organizationId, officer.id, officer.id, ALL)
    expect(first).toMatchObject({ success: false, profileDeleted: true, authUserDeleted: false })
    expect(first.warnings).toEqual([expect.stringMatching(/^Auth user deletion failed: .* Manual cleanup/)])
    expect(first.deletedTables).toContain('profiles: 1')

    // Now the account goes, but the answer is lost.
    let isLost = false
    interceptRequests(({ url }) => {
      if (isLost || !url.pathname.includes('/functions/')) return undefined
      isLost = true
      return 'cut-after'
    })
    const second = await deleteUserData(officer.organizationId, officer.id, officer.id, ALL)
    expect(second).toMatchObject({ success: true, profileDeleted: true, authUserDeleted: true })
    const { error } = await (await signedInClient(null)).auth.signInWithPassword({
      email: DEMO_PEOPLE.officer,
      password: DEMO_PASSWORD,
    })
    expect(error?.message).toBe('Invalid login credentials')
    // Evidence belongs to the agency's reports.
    const buckets = await backend.sql('select distinct bucket_id from storage.objects where name like $1 order by 1', [
      `${officer.id}/%`,
    ])
    expect(buckets).toEqual([{ bucket_id: 'chat_media' }, { bucket_id: 'incidents' }])

    // The agency's records stay, without the name.
    expect(await countRows('log_entries', 'user_id', officer.id)).toBeGreaterThanOrEqual(entries)
    const names = await backend.sql('select distinct guard_name, summary from shift_reports where guard_id = $1', [
      officer.id,
    ])
    expect(names).toEqual([{ guard_name: 'Deleted Officer', summary: '**Officer:** Deleted Officer' }])
  })

  it('succeeds for an administrator although one table fails, and records what happened', async () => {
    await signIn('admin')
    const { id } = await readRow<{ id: string }>("select id from profiles where name = 'Elena Torres'")
    interceptRequests(({ url, method }) =>
      method === 'DELETE' && url.pathname.endsWith('/invitations')
        ? Response.json({ message: 'broken' }, { status: 500 })
        : undefined,
    )
    const result = await deleteUserData(admin.organizationId, id, admin.id, { deleteProfile: true })
    expect(result).toMatchObject({ success: true, failedTables: ['invitations: broken'], authUserDeleted: false })
    const entry = await readRow(
      "select metadata from audit_logs where action = 'data_deleted' and resource_name = 'Elena Torres'",
    )
    expect(entry).toMatchObject({ metadata: { email: 'elena.torres@demo.test', gdprCompliant: false } })
  })

  it('does not call data gone that are still there', async () => {
    await signIn('admin')
    const { id } = await readRow<{ id: string }>("select id from profiles where name = 'Samuel Okafor'")
    const result = await deleteUserData(admin.organizationId, id, admin.id)
    expect(result.success).toBe(false)
    expect(result.failedTables).toEqual(expect.arrayContaining([expect.stringMatching(/^guard_cards: /)]))

    interceptRequests(({ method, url }) =>
      method === 'DELETE' && url.pathname.endsWith('/profiles')
        ? Response.json({ message: 'broken' }, { status: 500 })
        : undefined,
    )
    expect(await deleteUserData(admin.organizationId, id, admin.id, { deleteProfile: true })).toMatchObject({
      success: false,
      error: 'Failed to delete profile: broken',
    })

    interceptRequests(null)
    expect(await deleteUserData(admin.organizationId, crypto.randomUUID(), admin.id)).toMatchObject({
      success: true,
      warnings: ['No records found for this user'],
    })
  })
})
