import { Minus, TrendingDown, TrendingUp } from 'lucide-react'
import { useMemo } from 'react'
import type { ShiftReport } from '../../../types/shiftReport'
import { readTime } from '../../../utils/clock'
import { formatScore, tellRated } from '../../../utils/reports/compliance'
import { ComplianceGauge } from '../../reports/ComplianceGauge'
import { Metric, MetricStrip } from '../../ui/MetricStrip'
import { computeReportStats } from './reportStats'

const TRENDS = {
  up: { icon: TrendingUp, text: 'Improving', look: 'text-success' },
  down: { icon: TrendingDown, text: 'Declining', look: 'text-destructive' },
  flat: { icon: Minus, text: 'Steady', look: 'text-muted-foreground' },
}

/** How the officer has been doing; a single report says nothing of that. */
export function ReportStatsStrip({ reports }: { reports: ShiftReport[] }) {
  const stats = useMemo(() => computeReportStats(reports, readTime()), [reports])
  if (reports.length < 2) return null
  const trend = TRENDS[stats.vcTrend]
  return (
    <MetricStrip>
      <Metric
        label="Avg Compliance"
        value={formatScore(stats.avgCompliance)}
        // Beside the figures' line, so that it does not push its own out of it.
        note={
          tellRated(stats.rated, reports.length) ||
          (stats.avgCompliance !== null && (
            <span className="absolute top-1/2 right-4 -translate-y-1/2 max-lg:hidden">
              <ComplianceGauge score={stats.avgCompliance} size={44} strokeWidth={4} animated={false} />
            </span>
          ))
        }
      />
      <Metric label="Shifts (30d)" value={stats.totalShifts30d} />
      <Metric
        label="VC Trend"
        value={
          <span className={`flex items-center gap-2 font-sans text-lg ${trend.look}`}>
            <trend.icon className="size-5" />
            {trend.text}
          </span>
        }
      />
      <Metric label="Clean Streak" value={stats.streak} note="shifts" />
    </MetricStrip>
  )
}
