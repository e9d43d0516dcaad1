export const DEFECT_AUDIT_STATUS_LABELS = {
  pending: 'Pending',
  running: 'Running',
  completed: 'Completed',
  failed: 'Failed',
  cancelled: 'Cancelled',
} as const
export type DefectAuditStatus = keyof typeof DEFECT_AUDIT_STATUS_LABELS

export const DEFECT_THOROUGHNESS_LABELS = {
  quick: 'Quick Scan',
  medium: 'Standard Audit',
  very_thorough: 'Deep Analysis',
} as const
export type DefectThoroughness = keyof typeof DEFECT_THOROUGHNESS_LABELS

export const DEFECT_SCOPE_LABELS = {
  full_codebase: 'Full Codebase',
  frontend: 'Frontend Only',
  backend: 'Backend Only',
  services: 'Services Layer',
  components: 'Components',
  custom: 'Custom Paths',
} as const
export type DefectScope = keyof typeof DEFECT_SCOPE_LABELS

export const DEFECT_SEVERITY_LABELS = { CRITICAL: 'Critical', HIGH: 'High', MEDIUM: 'Medium', LOW: 'Low' } as const
export type DefectSeverity = keyof typeof DEFECT_SEVERITY_LABELS

export type DefectCategory =
  | 'timing'
  | 'state'
  | 'null'
  | 'security'
  | 'performance'
  | 'frontend'
  | 'backend'
  | 'testing'
  | 'architecture'
  | 'data'

export interface DefectAuditConfig {
  categories: DefectCategory[]
  thoroughness: DefectThoroughness
  scope: DefectScope
  customPaths?: string[]
  excludePaths: string[]
  focusAreas?: string[]
}

export interface DefectAuditSummary {
  totalFindings: number
  bySeverity: Record<DefectSeverity, number>
  byCategory: Record<DefectCategory, number>
  /** Grave and mended soon. */
  quickWins: number
  /** Critical, and more than a small change. */
  criticalFixes: number
  resolvedCount: number
  unresolvedCount: number
}

export interface DefectFinding {
  id: string
  auditId: string
  category: DefectCategory
  severity: DefectSeverity
  title: string
  symptom: string
  rootCause: string
  filePath: string
  lineNumber?: number
  codeSnippet?: string
  impact?: { userExperience?: string; systemImpact?: string; businessImpact?: string }
  reproductionSteps?: unknown
  recommendedFix: string
  fixCodeSnippet?: string
  filesToModify?: string[]
  effort: string
  risk: string
  testingStrategy?: string[]
  isResolved: boolean
  resolvedAt?: number
  resolvedBy?: string
  createdAt: number
}

export interface DefectAudit {
  id: string
  organizationId?: string
  initiatedBy: string
  initiatedByName: string
  status: DefectAuditStatus
  config: DefectAuditConfig
  summary?: DefectAuditSummary
  findings: DefectFinding[]
  startedAt: number
  completedAt?: number
  durationMs?: number
  errorMessage?: string
  metadata?: unknown
}
