import { beforeAll, beforeEach, describe, expect, it } from 'vitest'
import { backend, interceptRequests, signIn } from '../testing/backend'
import { findPerson, readRow } from '../testing/rows'
import {
  getDataRetentionSettings,
  getDataStatistics,
  getDefaultRetentionSettings,
  getRetentionJobs,
  runDataCleanup,
  submitDataDeletionRequest,
  updateDataRetentionSettings,
} from './dataRetentionService'

let admin: { id: string; organizationId: string }

beforeAll(async () => {
  admin = await findPerson('admin')
})

beforeEach(async () => {
  await signIn('admin')
  await storePolicy(null)
  await backend.sql('delete from audit_logs')
  await backend.sql('delete from data_retention_jobs')
})

const storePolicy = (policy: object | null) =>
  backend.sql('update organizations set data_retention_settings = $1 where id = $2', [policy, admin.organizationId])
const readPolicy = () =>
  readRow<{ policy: object }>('select data_retention_settings as policy from organizations where id = $1', [
    admin.organizationId,
  ])
const failOn = (method: string, path: string) =>
  interceptRequests((request) =>
    request.method === method && request.url.pathname.endsWith(path)
      ? Response.json({ message: 'broken' }, { status: 500 })
      : undefined,
  )

describe('the retention policy', () => {
  it('takes the default only for what is not stored', async () => {
    await storePolicy({ log_entries_days: 0, shift_reports_days: null, archive_before_delete: false })
    expect(await getDataRetentionSettings(admin.organizationId)).toEqual({
      ...getDefaultRetentionSettings(),
      logEntriesDays: 0,
      archiveBeforeDelete: false,
    })
  })

  it('keeps what is not changed and records what was asked for', async () => {
    await storePolicy({ log_entries_days: 80, last_cleanup_at: '2026-01-01T00:00:00Z' })
    const changes = { shiftReportsDays: 400, logEntriesDays: null, auditLogsDays: 730 }
    await updateDataRetentionSettings(admin.organizationId, changes, admin.id)
    expect((await readPolicy()).policy).toMatchObject({
      log_entries_days: 80,
      shift_reports_days: 400,
      last_cleanup_at: '2026-01-01T00:00:00Z',
    })
    expect(await readRow('select action, changes from audit_logs')).toEqual({
      action: 'data_retention_policy_changed',
      changes: { shiftReportsDays: { old: 365, new: 400 }, logEntriesDays: { old: 80, new: null } },
    })
  })

  it('is not overwritten when it cannot be read, nor by an officer', async () => {
    await storePolicy({ log_entries_days: 1 })
    const change = () => updateDataRetentionSettings(admin.organizationId, { enabled: true }, admin.id)
    failOn('GET', '/organizations')
    await expect(change()).rejects.toThrow('broken')
    interceptRequests(null)
    await signIn('officer')
    await expect(change()).rejects.toThrow('Nothing was changed')
    expect((await readPolicy()).policy).toEqual({ log_entries_days: 1 })
  })
})

describe('a cleanup', () => {
  it('removes what is too old and keeps a record', async () => {
    const before = await getDataStatistics(admin.organizationId)
    await backend.sql(
      `insert into log_entries (id, user_id, organization_id, type, content, audience, "timestamp")
       select gen_random_uuid(), $1, $2, 'CHAT', 'Old', 'both', now() - make_interval(days => age)
       from unnest(array[40, 100, 200]) age`,
      [admin.id, admin.organizationId],
    )
    const { logEntries } = await getDataStatistics(admin.organizationId)
    expect(logEntries).toEqual({
      total: before.logEntries.total + 3,
      olderThan30Days: before.logEntries.olderThan30Days + 3,
      olderThan90Days: before.logEntries.olderThan90Days + 2,
    })

    const counts = await runDataCleanup(admin.organizationId, admin.id)
    expect(counts.logEntriesDeleted).toBe(logEntries.olderThan90Days)
    expect(await getRetentionJobs(admin.organizationId)).toMatchObject([
      {
        jobType: 'cleanup',
        status: 'completed',
        recordsDeleted: counts.logEntriesDeleted + counts.locationPingsDeleted,
      },
    ])
    expect(await readRow('select action, metadata from audit_logs')).toEqual({
      action: 'bulk_delete',
      metadata: counts,
    })
  })

  it('that fails is recorded as failed', async () => {
    failOn('POST', '/cleanup_old_data')
    await expect(runDataCleanup(admin.organizationId)).rejects.toThrow('broken')
    expect(await getRetentionJobs(admin.organizationId)).toMatchObject([{ status: 'failed', errorMessage: 'broken' }])
  })
})

it('a request for deletion waits among the jobs, newest first', async () => {
  await runDataCleanup(admin.organizationId)
  const id = await submitDataDeletionRequest(admin.organizationId, admin.id, 'gdpr', admin.id)
  expect(await getRetentionJobs(admin.organizationId, 0)).toMatchObject([
    { id, status: 'pending', requestType: 'deletion', affectedUserId: admin.id },
  ])
  const limits: (string | null)[] = []
  interceptRequests(({ url }) => {
    limits.push(url.searchParams.get('limit'))
    return undefined
  })
  await getRetentionJobs(admin.organizationId, 250)
  expect(limits).toEqual(['100'])
})

it('records a changed policy whose answer was lost', async () => {
  const admin = await findPerson('admin')
  await signIn('admin')
  let writes = 0
  interceptRequests(({ method }) => (method === 'PATCH' && writes++ === 0 ? 'cut-after' : undefined))
  await updateDataRetentionSettings(admin.organizationId, { logEntriesDays: 77 }, admin.id)
  await readRow("select id from audit_logs where changes -> 'logEntriesDays' ->> 'new' = '77'")
})
