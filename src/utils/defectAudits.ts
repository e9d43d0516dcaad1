import { DEFECT_AUDIT_CATEGORIES } from '../config/defectAuditCategories'
import type { DefectAuditConfig, DefectAuditSummary, DefectCategory, DefectFinding } from '../types/defectAudit'
import { getErrorMessage } from './errors'
import { findFailureKind, toErrorObject } from './failureKind'

export const DEFECT_CATEGORIES = Object.keys(DEFECT_AUDIT_CATEGORIES) as DefectCategory[]

const SMALL_EFFORTS = ['trivial', 'small']
const LARGE_EFFORTS = ['medium', 'large']

export function summarizeDefectFindings(findings: DefectFinding[]): DefectAuditSummary {
  const count = (test: (finding: DefectFinding) => boolean) => findings.filter(test).length
  const countAll = <Key extends string>(keys: readonly Key[], read: (finding: DefectFinding) => string) =>
    Object.fromEntries(keys.map((key) => [key, count((finding) => read(finding) === key)])) as Record<Key, number>
  const resolvedCount = count(({ isResolved }) => isResolved)
  return {
    totalFindings: findings.length,
    bySeverity: countAll(['CRITICAL', 'HIGH', 'MEDIUM', 'LOW'], ({ severity }) => severity),
    byCategory: countAll(DEFECT_CATEGORIES, ({ category }) => category),
    quickWins: count(
      ({ severity, effort }) => (severity === 'CRITICAL' || severity === 'HIGH') && SMALL_EFFORTS.includes(effort),
    ),
    criticalFixes: count(({ severity, effort }) => severity === 'CRITICAL' && LARGE_EFFORTS.includes(effort)),
    resolvedCount,
    unresolvedCount: findings.length - resolvedCount,
  }
}

export function buildDefectAuditConfig(config: Partial<DefectAuditConfig> = {}): DefectAuditConfig {
  return {
    ...config,
    categories: config.categories || DEFECT_CATEGORIES,
    thoroughness: config.thoroughness || 'medium',
    scope: config.scope || 'full_codebase',
    excludePaths: config.excludePaths || ['node_modules', 'dist', '.git', 'coverage'],
  }
}

export function describeDefectAuditError(error: unknown, fallback: string): string {
  const { details, hint } = toErrorObject(error)
  const message = getErrorMessage(error, fallback)
  const text = [message, details ?? '', hint ?? ''].join(' ').toLowerCase()
  const kind = findFailureKind(error)
  if (
    kind === 'schema' ||
    (text.includes('relation') && text.includes('defect_audit')) ||
    /schema cache|does not exist/.test(text)
  ) {
    return 'Defect Audits DB tables are missing or outdated. Apply pending database migrations and reload.'
  }
  if (kind === 'refused' || /row-level security|permission denied/.test(text)) {
    return 'Defect Audits is blocked by database policies. Apply the pending access-policy migration for defect audits and reload.'
  }
  return message
}
