import { describeCompliance } from '../../utils/reports/reportLines'
import { ComplianceGauge } from './ComplianceGauge'

interface CompliancePanelProps {
  score: number
  isCadenceKept?: boolean
  caption?: string
}

/** The score beside what it means. */
export function CompliancePanel({ score, isCadenceKept, caption }: CompliancePanelProps) {
  return (
    <div className="flex break-inside-avoid items-center gap-5">
      <ComplianceGauge score={score} size={80} strokeWidth={6} label="Score" />
      <div className="min-w-0">
        {caption && <p className="text-label text-muted-foreground uppercase">{caption}</p>}
        <p className="mt-1 leading-7">{describeCompliance(score, isCadenceKept)}</p>
      </div>
    </div>
  )
}
