import { TriangleAlert } from 'lucide-react'
import type { ReactNode } from 'react'
import { LOGO_PATH } from '../../config/constants'
import type { VcBreakdown, VcTier } from '../../types/shiftReport'
import { classNames } from '../../utils/classNames'
import { METRIC_FRAME, MetricCard, MetricRow } from './ShiftMetricsGrid'
import { VCDisplay } from './VCDisplay'

interface ReportHeaderProps {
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
  return (
    <header className="break-inside-avoid overflow-hidden rounded-2xl border bg-card">
      <div className="h-1 bg-primary [print-color-adjust:exact]" />
      <div className="px-4 pt-5 pb-6 sm:px-5 sm:pt-7 sm:pb-8 print:py-4">
        <div className="flex flex-wrap items-center gap-x-4 gap-y-3">
          <img src={LOGO_PATH} alt="Tarvoxen Quarn logo" className="size-11 rounded-xl" />
          <div className="min-w-[min(100%,11rem)] flex-1">
            <p className="text-label text-muted-foreground uppercase">Operational Intel</p>
            <p className="font-semibold wrap-anywhere">{siteName || 'Project Site'}</p>
          </div>
          <VCDisplay tier={props.vcTier} breakdown={props.vcBreakdown} compactBadge />
        </div>
        <h2 className="mt-7 text-4xl font-semibold tracking-tight sm:mt-10 sm:text-5xl print:mt-4 print:text-3xl">
          Shift Report
        </h2>
      </div>
      <div className={classNames(METRIC_FRAME, 'border-x-0 border-b-0')}>
        <MetricRow>
          <MetricCard label="Deployment Date" value={<Fact>{date ? formatLongDate(date) : 'N/A'}</Fact>} />
          <MetricCard
            label="Lead Officer"
            value={
              <Fact>
                <img src={LOGO_PATH} alt="" className="size-4 rounded-sm" />
                {guardName || 'Unknown'}
              </Fact>
            }
          />
        </MetricRow>
        <div className={props.hasFacts ? 'print:hidden' : undefined}>
          <MetricRow>
            {durationHours !== undefined && <MetricCard label="Operational Window" value={`${durationHours} HRS`} />}
            {complianceScore !== undefined && (
              <MetricCard label="Mission Compliance" value={<ComplianceFigure score={complianceScore} />} />
            )}
            {mediaCount > 0 && <MetricCard label="Field Evidence" value={`${mediaCount} Files`} />}
          </MetricRow>
        </div>
      </div>
    </header>
  )
}

/** Words among figures. */
function Fact({ children }: { children: ReactNode }) {
  return <span className="flex items-center gap-2 font-sans text-base/7 wrap-anywhere">{children}</span>
}

function ComplianceFigure({ score }: { score: number }) {
  const isGood = score >= 90
  return (
    <span className={isGood ? 'text-success' : 'text-warning'}>
      <span className="flex items-center gap-2">
        {score}%{!isGood && <TriangleAlert aria-label="Needs attention" className="size-4 animate-pulse" />}
      </span>
      <span className="mt-1 block h-1 overflow-hidden rounded-full bg-muted [print-color-adjust:exact]">
        <span className="block h-full rounded-full bg-current" style={{ width: `${score}%` }} />
      </span>
    </span>
  )
}

function formatLongDate(date: number): string {
  return new Date(date).toLocaleDateString('en-US', { month: 'long', day: 'numeric', year: 'numeric' }).toUpperCase()
}
