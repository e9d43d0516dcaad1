import { TriangleAlert } from 'lucide-react'
import { type ReactNode, useContext } from 'react'
import { LOGO_PATH } from '../../config/constants'
import type { VcBreakdown, VcTier } from '../../types/shiftReport'
import { classNames } from '../../utils/classNames'
import { type CorrectedTimes, describeCorrection } from '../../utils/reports/reportState'
import { ReportTimeZone } from '../ui/reportTimeZone'
import { METRIC_FRAME, MetricCard, MetricRow } from './ShiftMetricsGrid'
import { VCDisplay } from './VCDisplay'

interface ReportHeaderProps extends CorrectedTimes {
  guardName?: string
  siteName?: string
  date?: number
  durationHours?: number
  complianceScore?: number
  vcTier?: VcTier | null
  vcBreakdown?: VcBreakdown | null
  mediaCount: number
  /** The report's own figures follow; paper need not tell them twice. */
  hasFacts: boolean
}

export function ReportHeader(props: ReportHeaderProps) {
  const { guardName, siteName, date, durationHours, complianceScore, mediaCount } = props
  const correction = describeCorrection(props, useContext(ReportTimeZone))
  const onScreen = props.hasFacts && 'print:hidden'
  return (
    <header className="break-inside-avoid overflow-hidden rounded-2xl border bg-card">
      <div className="h-1 bg-primary [print-color-adjust:exact]" />
      <div className="px-4 py-3 sm:px-5">
        <div className="flex items-center gap-3">
          <img src={LOGO_PATH} alt="Tarvoxen Quarn logo" className="size-9 rounded-lg" />
          <div className="min-w-0 flex-1">
            <p className="text-label text-muted-foreground uppercase">Operational Intel</p>
            <p className="leading-snug font-semibold wrap-anywhere">{siteName || 'Project Site'}</p>
          </div>
        </div>
        <div className="mt-2 flex flex-wrap items-center justify-between gap-x-3 gap-y-1">
          <h2 className="text-xl font-semibold tracking-tight sm:text-2xl">Shift Report</h2>
          <VCDisplay tier={props.vcTier} breakdown={props.vcBreakdown} compactBadge />
        </div>
        {correction && <p className="mt-1 text-sm font-medium text-warning">{correction}</p>}
      </div>
      <div className={classNames(METRIC_FRAME, 'border-x-0 border-b-0')}>
        <MetricRow isNarrow>
          <MetricCard label="Deployment Date" value={<Fact>{date ? formatLongDate(date) : 'N/A'}</Fact>} />
          <MetricCard
            label="Lead Officer"
            value={
              <Fact>
                <img src={LOGO_PATH} alt="" className="size-4 rounded-sm max-sm:hidden" />
                {guardName || 'Unknown'}
              </Fact>
            }
          />
          {durationHours !== undefined && (
            <MetricCard label="Operational Window" value={`${durationHours} HRS`} className={onScreen} />
          )}
          {complianceScore !== undefined && (
            <MetricCard
              label="Mission Compliance"
              value={<ComplianceFigure score={complianceScore} />}
              className={onScreen}
            />
          )}
          {mediaCount > 0 && <MetricCard label="Field Evidence" value={`${mediaCount} Files`} className={onScreen} />}
        </MetricRow>
      </div>
    </header>
  )
}

/** Words among figures. */
function Fact({ children }: { children: ReactNode }) {
  return (
    <span className="flex items-center gap-2 font-sans text-sm/5 max-sm:pb-0.5 wrap-anywhere sm:text-base/6">
      {children}
    </span>
  )
}

function ComplianceFigure({ score }: { score: number }) {
  const isGood = score >= 90
  return (
    <span className={classNames('relative block', isGood ? 'text-success' : 'text-warning')}>
      <span className="flex items-center gap-2">
        {score}%{!isGood && <TriangleAlert aria-label="Needs attention" className="size-4 animate-pulse" />}
      </span>
      {/* In the cell's lower edge: the figure stands in one line with the others. */}
      <span className="absolute inset-x-0 top-full h-1 overflow-hidden rounded-full bg-muted [print-color-adjust:exact]">
        <span className="block h-full rounded-full bg-current" style={{ width: `${score}%` }} />
      </span>
    </span>
  )
}

function formatLongDate(date: number): string {
  return new Date(date).toLocaleDateString('en-US', { month: 'long', day: 'numeric', year: 'numeric' }).toUpperCase()
}
