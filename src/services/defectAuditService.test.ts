import { beforeAll, expect, it } from 'vitest'
import { backend, signIn } from '../testing/backend'
import { findPerson } from '../testing/rows'
import { buildDefectAuditConfig, describeDefectAuditError } from '../utils/defectAudits'
import {
  createDefectAudit,
  deleteDefectAudit,
  fetchDefectAudit,
  fetchDefectAudits,
  resolveDefectFinding,
  setDefectAuditStatus,
} from './defectAuditService'

let operatorId: string
beforeAll(async () => {
  await signIn('operator')
  operatorId = (await findPerson('operator')).id
})

it('follows a review from its request to the last resolved finding', async () => {
  const { id } = await createDefectAudit(operatorId, 'Priya', buildDefectAuditConfig({ scope: 'services' }))
  await setDefectAuditStatus(id, 'running')
  // What the reviewing tool adds.
  await backend.sql(
    `insert into defect_audit_findings
       (audit_id, category, severity, effort, title, symptom, root_cause, file_path, recommended_fix, risk)
     select $1::uuid, category, severity, effort, severity, 'x', 'x', 'x', 'x', 'low'
     from (values ('data', 'MEDIUM', 'trivial'), ('security', 'CRITICAL', 'large'), ('data', 'HIGH', 'small')) f (category, severity, effort)`,
    [id],
  )
  const audit = await fetchDefectAudit(id)
  expect(audit).toMatchObject({ status: 'running', initiatedByName: 'Priya', config: { scope: 'services' } })
  expect(audit?.findings.map(({ severity }) => severity)).toEqual(['CRITICAL', 'HIGH', 'MEDIUM'])

  for (const finding of audit?.findings ?? []) await resolveDefectFinding(finding.id, operatorId)
  const { audits, total } = await fetchDefectAudits()
  expect([audits[0]?.id, total]).toEqual([id, 1])
  expect(audits[0]?.summary).toMatchObject({
    bySeverity: { CRITICAL: 1, HIGH: 1, MEDIUM: 1, LOW: 0 },
    byCategory: { data: 2, security: 1, testing: 0 },
    ...{ totalFindings: 3, resolvedCount: 3, unresolvedCount: 0, quickWins: 1, criticalFixes: 1 },
  })

  await deleteDefectAudit(id)
  expect(await fetchDefectAudit(id)).toBeNull()
})

it.each([
  [{ code: '42501', message: 'x' }, /blocked by database policies/],
  [{ message: 'relation "defect_audits" does not exist' }, /tables are missing/],
  [{ code: 'PGRST205', message: 'x' }, /tables are missing/],
  [{ message: 'Overloaded' }, /^Overloaded$/],
  [null, /^Failed to load audits$/],
])('tells what %o means for the operator', (error, text) => {
  expect(describeDefectAuditError(error, 'Failed to load audits')).toMatch(text)
})
