import { createLogger } from '../config/logger'
import type {
  DefectAudit,
  DefectAuditConfig,
  DefectAuditStatus,
  DefectAuditSummary,
  DefectCategory,
  DefectFinding,
  DefectSeverity,
} from '../types/defectAudit'
import { summarizeDefectFindings } from '../utils/defectAudits'
import { toMilliseconds } from '../utils/storedTime'
import { expectChange, logFailure, readAnswer, readChangedRow, readCountedPage } from './backend/backendAnswers'
import { backendClient } from './backendClient'

const logger = createLogger('DefectAuditService')

interface AuditRow {
  id: string
  organization_id: string | null
  initiated_by: string
  initiated_by_name: string
  status: DefectAuditStatus
  config: DefectAuditConfig
  summary: DefectAuditSummary | null
  metadata: unknown
  started_at: string
  completed_at: string | null
  duration_ms: number | null
  error_message: string | null
}

interface FindingRow {
  id: string
  audit_id: string
  category: DefectCategory
  severity: DefectSeverity
  title: string
  symptom: string
  root_cause: string
  file_path: string
  line_number: number | null
  code_snippet: string | null
  fix_code_snippet: string | null
  impact: DefectFinding['impact'] | null
  reproduction_steps: unknown
  recommended_fix: string
  files_to_modify: string[] | null
  effort: string
  risk: string
  testing_strategy: string[] | null
  is_resolved: boolean
  resolved_at: string | null
  resolved_by: string | null
  created_at: string
}

/** Records a request; something outside the app does the work. */
export async function createDefectAudit(
  initiatedBy: string,
  initiatedByName: string,
  config: DefectAuditConfig,
  organizationId?: string,
): Promise<DefectAudit> {
  logger.info('Creating defect audit', { initiatedBy, categories: config.categories })
  const row = {
    organization_id: organizationId ?? null,
    initiated_by: initiatedBy,
    initiated_by_name: initiatedByName,
    status: 'pending',
    config,
    started_at: new Date().toISOString(),
  }
  const insertion = readAnswer<AuditRow>(from('defect_audits').insert(row).select('*').single())
  return mapDefectAuditRow(await logFailure(logger, 'Failed to create defect audit', insertion))
}

export async function setDefectAuditStatus(auditId: string, status: DefectAuditStatus): Promise<void> {
  const update = from('defect_audits').update({ status }, { count: 'exact' }).eq('id', auditId)
  await logFailure(logger, 'Failed to update audit status', expectChange(update))
}

export async function fetchDefectAudit(auditId: string): Promise<DefectAudit | null> {
  const audit = readAnswer<AuditRow | null>(from('defect_audits').select('*').eq('id', auditId).maybeSingle())
  const row = await logFailure(logger, 'Failed to fetch audit', audit)
  return row && mapDefectAuditRow(row, await logFailure(logger, 'Failed to fetch findings', readFindings(auditId)))
}

/** Newest first, without their findings. */
export async function fetchDefectAudits(page = 1, pageSize = 20): Promise<{ audits: DefectAudit[]; total: number }> {
  const sorted = from('defect_audits').select('*', { count: 'exact' }).order('started_at', { ascending: false })
  const reading = readCountedPage<AuditRow>(page, pageSize, (first, last) => sorted.range(first, last))
  const { rows, total } = await logFailure(logger, 'Failed to fetch audits', reading)
  return { audits: rows.map((row) => mapDefectAuditRow(row)), total }
}

export async function resolveDefectFinding(findingId: string, userId: string): Promise<DefectFinding> {
  const values = { is_resolved: true, resolved_at: new Date().toISOString(), resolved_by: userId }
  const update = from('defect_audit_findings').update(values).eq('id', findingId).select('*').maybeSingle()
  const row = await logFailure(logger, 'Failed to resolve finding', readChangedRow<FindingRow>(update))
  await refreshDefectAuditSummary(row.audit_id)
  return mapDefectFindingRow(row)
}

/** Never fails: the stored summary stays as it was. */
export async function refreshDefectAuditSummary(auditId: string): Promise<void> {
  try {
    const summary = summarizeDefectFindings(await readFindings(auditId))
    await from('defect_audits').update({ summary }).eq('id', auditId)
  } catch (error) {
    logger.error('Failed to fetch findings for summary update', error)
  }
}

export async function deleteDefectAudit(auditId: string): Promise<void> {
  logger.info(`Deleting defect audit ${auditId}`)
  const findings = readAnswer(from('defect_audit_findings').delete().eq('audit_id', auditId))
  await logFailure(logger, 'Failed to delete findings', findings)
  const audit = expectChange(from('defect_audits').delete({ count: 'exact' }).eq('id', auditId))
  await logFailure(logger, 'Failed to delete audit', audit)
}

export function mapDefectAuditRow(row: AuditRow, findings: DefectFinding[] = []): DefectAudit {
  return {
    id: row.id,
    organizationId: row.organization_id ?? undefined,
    initiatedBy: row.initiated_by,
    initiatedByName: row.initiated_by_name,
    status: row.status,
    config: row.config,
    summary: row.summary ?? undefined,
    findings,
    startedAt: Date.parse(row.started_at),
    completedAt: toMilliseconds(row.completed_at),
    durationMs: row.duration_ms ?? undefined,
    errorMessage: row.error_message ?? undefined,
    metadata: row.metadata ?? undefined,
  }
}

export function mapDefectFindingRow(row: FindingRow): DefectFinding {
  return {
    id: row.id,
    auditId: row.audit_id,
    category: row.category,
    severity: row.severity,
    title: row.title,
    symptom: row.symptom,
    rootCause: row.root_cause,
    filePath: row.file_path,
    lineNumber: row.line_number ?? undefined,
    codeSnippet: row.code_snippet ?? undefined,
    impact: row.impact ?? undefined,
    reproductionSteps: row.reproduction_steps ?? undefined,
    recommendedFix: row.recommended_fix,
    fixCodeSnippet: row.fix_code_snippet ?? undefined,
    filesToModify: row.files_to_modify ?? undefined,
    effort: row.effort,
    risk: row.risk,
    testingStrategy: row.testing_strategy ?? undefined,
    isResolved: row.is_resolved,
    resolvedAt: toMilliseconds(row.resolved_at),
    resolvedBy: row.resolved_by ?? undefined,
    createdAt: Date.parse(row.created_at),
  }
}

async function readFindings(auditId: string): Promise<DefectFinding[]> {
  const query = from('defect_audit_findings')
    .select('*')
    .eq('audit_id', auditId)
    .order('severity')
    .order('created_at', { ascending: false })
  return (await readAnswer<FindingRow[]>(query)).map(mapDefectFindingRow)
}

function from(table: 'defect_audits' | 'defect_audit_findings') {
  if (!backendClient) throw new Error('Backend client not configured')
  return backendClient.from(table)
}
