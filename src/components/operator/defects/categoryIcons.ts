/*
 * Holds the icons, badge variants and place format that the results list and the finding dialog
 * share, so both show a finding alike.
 */
import {
  CircleCheck,
  Clock,
  Database,
  GitBranch,
  HardDrive,
  Monitor,
  Server,
  Shield,
  TriangleAlert,
  Zap,
} from 'lucide-react'
import type { DefectCategory, DefectSeverity } from '../../../types/defectAudit'
import type { BadgeVariant } from '../../ui/Badge'
import type { Icon } from '../../ui/icon'

export const CATEGORY_ICONS: Record<DefectCategory, Icon> = {
  timing: Clock,
  state: Database,
  null: TriangleAlert,
  security: Shield,
  performance: Zap,
  frontend: Monitor,
  backend: Server,
  testing: CircleCheck,
  architecture: GitBranch,
  data: HardDrive,
}

export const SEVERITY_VARIANTS: Record<DefectSeverity, BadgeVariant> = {
  CRITICAL: 'danger',
  HIGH: 'warning',
  MEDIUM: 'info',
  LOW: 'success',
}

export function formatPlace({ filePath, lineNumber }: { filePath: string; lineNumber?: number }): string {
  return lineNumber ? `${filePath}:${lineNumber}` : filePath
}
