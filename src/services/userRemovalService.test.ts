import { beforeAll, beforeEach, describe, expect, it } from 'vitest'
import { backend, interceptRequests, signIn } from '../testing/backend'
import { findPerson, readRow } from '../testing/rows'
import {
  deactivateUser,
  deleteUserComplete,
  getDeleteUserPreview,
  reactivateUser,
  validateUserDeletion,
} from './userRemovalService'

let actorId: string
let officerId: string

const readProfile = (id: string) =>
  readRow('select is_active, deactivated_by, deactivation_reason from profiles where id = $1', [id])
const failOn = (text: string) =>
  interceptRequests(({ url }) =>
    url.href.includes(text) ? Response.json({ message: 'broken' }, { status: 500 }) : undefined,
  )
const findColleague = (email: string) => readRow<{ id: string }>('select id from profiles where email = $1', [email])

beforeAll(async () => {
  actorId = (await findPerson('admin')).id
  officerId = (await findPerson('officer')).id
})

beforeEach(async () => {
  await signIn('admin')
  await backend.sql("update guards set status = 'OFF_DUTY'")
  await backend.sql("update time_logs set status = 'APPROVED'")
  await backend.sql('delete from audit_logs')
})

describe('deactivating a person', () => {
  it('keeps the profile, says what is pending, and can be undone', async () => {
    await backend.sql(`update time_logs set status = 'PENDING'
      where id in (select id from time_logs where user_id = '${officerId}' limit 3)`)
    expect(await deactivateUser(officerId, { actorId })).toEqual({
      success: true,
      userId: officerId,
      warnings: ['User has 3 pending time log entries that will be deleted.'],
    })
    const reason = 'Removed by administrator'
    expect(await readProfile(officerId)).toEqual({
      is_active: false,
      deactivated_by: actorId,
      deactivation_reason: reason,
    })

    expect(await reactivateUser(officerId, { actorId })).toMatchObject({ success: true })
    expect(await readProfile(officerId)).toEqual({ is_active: true, deactivated_by: null, deactivation_reason: null })
    expect(await reactivateUser(officerId, { actorId })).toMatchObject({ error: 'User is already active' })
    expect(await backend.sql('select action, metadata from audit_logs order by created_at')).toEqual([
      { action: 'user_deactivated', metadata: { email: 'officer@demo.test', reason } },
      { action: 'user_reactivated', metadata: { email: 'officer@demo.test' } },
    ])
  })

  it('is recorded although the answer gets lost, as is bringing back', async () => {
    for (const change of [deactivateUser, reactivateUser]) {
      let isLost = false
      interceptRequests(({ method, url }) => {
        if (isLost || method !== 'PATCH' || !url.pathname.endsWith('/profiles')) return undefined
        isLost = true
        return 'cut-after'
      })
      expect(await change(officerId, { actorId })).toMatchObject({ success: true })
      expect(isLost).toBe(true)
    }
    const entries = await backend.sql('select action from audit_logs order by created_at')
    expect(entries).toEqual([{ action: 'user_deactivated' }, { action: 'user_reactivated' }])
  })

  it('is refused on patrol, and when one cannot tell', async () => {
    await backend.sql("update guards set status = 'INCIDENT' where user_id = $1", [officerId])
    expect(await deactivateUser(officerId, { actorId })).toMatchObject({
      success: false,
      error: 'User has an active patrol. End the patrol before deleting.',
    })
    failOn('/guards')
    expect((await deactivateUser(officerId, { actorId })).error).toMatch(/^Could not verify .* try again\.$/)
    expect(await readProfile(officerId)).toMatchObject({ is_active: true })
  })

  it('keeps the hours of a patrol that began at the same moment', async () => {
    await putOnPatrol(officerId, '2 minutes')
    interceptRequests(({ url }) => (url.pathname.endsWith('/guards') ? Response.json([]) : undefined))
    expect(await deactivateUser(officerId, { actorId })).toMatchObject({ success: true, warnings: [] })
    const newest = "select start_time from time_logs where user_id = $1 and end_time > now() - interval '1 minute'"
    expect(await backend.sql(newest, [officerId])).toHaveLength(1)
    await backend.sql('update profiles set is_active = true where id = $1', [officerId])
  })

  it('is refused for the last administrator, and when one cannot tell', async () => {
    const deputy = await findColleague('elena.torres@demo.test')
    expect((await validateUserDeletion(actorId)).blockers).toEqual([
      'User is the last admin of the organization. Deleting will orphan the organization.',
    ])
    failOn('role=eq.ADMIN')
    expect((await validateUserDeletion(actorId)).blockers).toEqual([expect.stringMatching(/^Could not verify/)])
    interceptRequests(null)

    // A deactivated colleague can be brought back, and so counts.
    await backend.sql("update profiles set role = 'ADMIN', is_active = false where id = $1", [deputy.id])
    expect(await validateUserDeletion(actorId)).toMatchObject({ canDelete: true, isAdmin: true, isLastAdmin: false })
    await backend.sql("update profiles set role = 'GUARD', is_active = true where id = $1", [deputy.id])
  })

  it('fails when it changed nothing', async () => {
    failOn('/rest/v1/profiles?id=')
    expect(await deactivateUser(officerId, { actorId })).toMatchObject({ success: false })
    interceptRequests(null)
    const { id } = await findPerson('otherOfficer')
    expect(await deactivateUser(id, { actorId })).toMatchObject({ success: false, error: 'User not found' })
    await signIn('officer')
    expect((await deactivateUser(officerId, { actorId: officerId })).error).toContain('your own account')
    expect((await deactivateUser(actorId, { actorId: officerId })).success).toBe(false)
  })
})

async function putOnPatrol(userId: string, since: string): Promise<void> {
  await backend.sql(
    `with shift as (
       insert into shifts (user_id, start_time) values ($1, now() - $2::interval) returning id, start_time
     )
     update guards set status = 'ON_PATROL', shift_id = shift.id, shift_start_time = shift.start_time from shift
     where user_id = $1`,
    [userId, since],
  )
}

describe('deleting a person', () => {
  it('ends the patrol with its hours, hands out the data and removes the profile', async () => {
    const { id } = await findColleague('samuel.okafor@demo.test')
    await putOnPatrol(id, '3 hours')
    const preview = await getDeleteUserPreview(id)
    expect(preview).toMatchObject({ userName: 'Samuel Okafor', hasActivePatrol: true })
    expect(preview.tables.at(-1)).toEqual({ table: 'profiles', count: 1 })
    expect(preview.totalRecords).toBe(preview.tables.reduce((sum, { count }) => sum + count, 0))
    expect(await deleteUserComplete(id, { actorId })).toMatchObject({ success: false, profileDeleted: false })

    const deletion = { actorId, skipActivePatrolCheck: true, exportBeforeDelete: true }
    const result = await deleteUserComplete(id, deletion)
    expect(result).toMatchObject({ success: true, profileDeleted: true, deletedTables: ['profiles: 1'] })
    expect(result.exportedData?.profile).toMatchObject({ name: 'Samuel Okafor' })
    expect(await backend.sql('select id from profiles where id = $1', [id])).toEqual([])
    const hours = await backend.sql(
      "select id from time_logs where user_id = $1 and end_time > now() - interval '1 minute'",
      [id],
    )
    expect(hours).toHaveLength(1)
    expect(await readRow("select metadata from audit_logs where action = 'user_deleted'")).toMatchObject({
      metadata: { totalRecordsDeleted: 1, exportedBeforeDeletion: true },
    })
  })

  it('fails while the profile is still there', async () => {
    interceptRequests(({ method }) =>
      method === 'DELETE' ? new Response(null, { status: 204, headers: { 'content-range': '*/0' } }) : undefined,
    )
    expect(await deleteUserComplete(officerId, { actorId })).toMatchObject({
      success: false,
      error: expect.stringMatching(/^Failed to delete profile: /),
    })
    expect(await readRow("select metadata from audit_logs where action = 'user_deleted'")).toMatchObject({
      metadata: { partial: true },
    })
  })

  it('is done although the answer gets lost, and tells that the data could not be handed out', async () => {
    const { id } = await findColleague('elena.torres@demo.test')
    let isLost = false
    interceptRequests(({ method, url }) => {
      if (url.pathname.endsWith('/certifications')) return Response.json({ message: 'broken' }, { status: 500 })
      if (isLost || method !== 'DELETE') return undefined
      isLost = true
      return 'cut-after'
    })
    expect(await deleteUserComplete(id, { actorId, exportBeforeDelete: true })).toMatchObject({
      success: true,
      profileDeleted: true,
      warnings: expect.arrayContaining(['Failed to export user data before deletion']),
    })
    expect(isLost).toBe(true)
  })

  it('of an unknown id previews the profile alone', async () => {
    expect(await getDeleteUserPreview(crypto.randomUUID())).toMatchObject({
      userName: '',
      tables: [{ table: 'profiles', count: 1 }],
      totalRecords: 1,
    })
  })
})
