import { beforeAll, beforeEach, expect, it, vi } from 'vitest'
import { buildAuditCsv } from '../components/settings/audit/auditExport'
import { backend, interceptRequests, signIn } from '../testing/backend'
import { findPerson } from '../testing/rows'
import { fetchAuditLogs, formatAuditAction, getActionSeverity, getAuditStats } from './administration/auditTrail'
import { computeChanges, logAuditEvent } from './auditService'

let adminId: string
let organizationId: string

beforeAll(async () => {
  ;({ id: adminId, organizationId } = await findPerson('admin'))
  await signIn('admin')
})

beforeEach(() => backend.sql('delete from audit_logs'))

const log = (resourceName: string) =>
  logAuditEvent({ organizationId, actorId: adminId, action: 'site_created', resourceType: 'site', resourceName })

it('records who did what, and fails nobody when it cannot', async () => {
  await log('Mill')
  const { logs, total } = await fetchAuditLogs(organizationId)
  expect(total).toBe(1)
  expect(logs[0]).toMatchObject({
    actorEmail: 'admin@demo.test',
    actorRole: 'ADMIN',
    resourceName: 'Mill',
    changes: {},
  })

  vi.spyOn(console, 'error').mockImplementation(() => {})
  interceptRequests(() => 'cut')
  await expect(log('Lost')).resolves.toBeUndefined()
})

it.each([
  ['Gate, north', 'GATE, N'],
  ['Hall (A,B)', '(A,B)'],
  ['100% wool', '%'],
  ['x"y', 'x"y'],
  ['back\\slash "quoted"', '\\slash "q'],
  ['a_b', 'a_b'],
  ['Odd ),id.neq.0', '),id.neq.0'],
])('finds "%s" by the literal text %s', async (name, search) => {
  for (const other of ['Gate north', 'Hall', '100 wool', 'a-b', name]) await log(other)
  const { logs } = await fetchAuditLogs(organizationId, { search })
  expect(logs.map(({ resourceName }) => resourceName)).toEqual([name])
})

it('finds hours that were corrected with their report among the hours, also by the name of who did it', async () => {
  await log('Mill')
  const entry = {
    organizationId,
    actorId: adminId,
    action: 'shift_report_corrected',
    resourceType: 'shift_report',
  } as const
  await logAuditEvent({ ...entry, resourceName: 'Ann - Mill', metadata: { correctionReason: 'Left early' } })
  const { logs } = await fetchAuditLogs(organizationId, { resourceType: 'time_log', search: 'admin' })
  expect(logs.map(({ resourceName }) => resourceName)).toEqual(['Ann - Mill'])
  const { text } = await buildAuditCsv(organizationId, { resourceType: 'time_log' })
  expect(text).toContain('Left early')
})

it('pages, filters and counts the trail', async () => {
  await backend.sql(
    `insert into audit_logs (organization_id, actor_id, actor_email, action, resource_type, created_at)
     select $1, gen_random_uuid(), n || '@demo.test', case when n > 5 then 'site_deleted' else 'user_updated' end, 'site',
       now() - n * interval '1 day' from generate_series(1, 120) n`,
    [organizationId],
  )
  const page = await fetchAuditLogs(organizationId, { action: 'site_deleted' }, 0, 500)
  expect([page.logs.length, page.total, page.logs[0]?.actorEmail]).toEqual([100, 115, '6@demo.test'])
  const lastDays = {
    startDate: new Date(Date.now() - 3.5 * 86_400_000),
    endDate: new Date(Date.now() - 1.5 * 86_400_000),
  }
  expect((await fetchAuditLogs(organizationId, lastDays)).total).toBe(2)

  await log('Mill')
  await log('Mill')
  const stats = await getAuditStats(organizationId, 7.5)
  expect(stats).toMatchObject({ totalActions: 9, actionsByType: { user_updated: 5, site_deleted: 2, site_created: 2 } })
  expect(stats.actionsByUser).toEqual([{ userId: adminId, email: 'admin@demo.test', count: 2 }])
  expect(stats.recentActivity).toHaveLength(10)
})

it('shows the last page there is, though the browser still holds the one that vanished', async () => {
  await log('Mill')
  interceptRequests(({ url }) => {
    const isPastEnd = url.searchParams.get('offset') === '10'
    return isPastEnd ? Response.json([{ id: 'old', action: 'site_deleted' }], { status: 416 }) : undefined
  })
  const page = await fetchAuditLogs(organizationId, {}, 2, 10)
  expect(page).toMatchObject({ total: 1, logs: [{ action: 'site_created' }] })
  interceptRequests(null)
})

it('compares field by field', () => {
  const fields = ['name', 'email'] as const
  expect(computeChanges<{ name: string; email?: string }>(null, { name: 'Ann' }, fields)).toEqual({
    name: { old: undefined, new: 'Ann' },
  })
  expect(computeChanges({ name: 'Ann', email: 'a' }, { name: 'Ann', email: 'b' }, fields)).toEqual({
    email: { old: 'a', new: 'b' },
  })
})

it('shows codes that it does not know as they are', () => {
  expect([formatAuditAction('user_deleted'), getActionSeverity('user_deleted')]).toEqual(['Deleted User', 'critical'])
  expect([formatAuditAction('badge_printed'), getActionSeverity('badge_printed')]).toEqual(['badge_printed', 'low'])
})
