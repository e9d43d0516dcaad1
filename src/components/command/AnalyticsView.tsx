import { Award, CalendarDays, ChartLine, Timer } from 'lucide-react'
import { COUNTED_ONCE } from '../../utils/reports/compliance'
import { Card } from '../ui/Card'
import { EmptyState } from '../ui/EmptyState'
import { FailedState } from '../ui/FailedState'
import { MetricStrip } from '../ui/MetricStrip'
import { ScreenFrame } from '../ui/ScreenFrame'
import { Select } from '../ui/Select'
import { SkeletonAnalytics } from '../ui/Skeleton'
import { AnalyticsStatCard } from './analytics/AnalyticsStatCard'
import { compareWeeks } from './analytics/analyticsFormats'
import { ComplianceTrendChart } from './analytics/ComplianceTrendChart'
import { GuardScorecard } from './analytics/GuardScorecard'
import { HoursPanel } from './analytics/HoursPanel'
import { IncidentHeatmap } from './analytics/IncidentHeatmap'
import { PatrolDurationChart } from './analytics/PatrolDurationChart'
import { type AnalyticsState, PERIODS, type Period, useAnalytics } from './analytics/useAnalytics'
import { RefreshFailure } from './centre/SyncStatus'

const SHOWN_SCORECARDS = 9
const SPARKLINE_DAYS = 14

/** How the agency did over a number of days. */
export function AnalyticsView({ organizationId }: { organizationId?: string }) {
  const { period, setPeriod, load, figures } = useAnalytics(organizationId)
  return (
    <ScreenFrame
      title="Analytics Dashboard"
      description="Comprehensive overview of your security operations"
      actions={
        <Select<Period>
          aria-label="Period"
          size="sm"
          variant="filled"
          value={period}
          options={[...PERIODS]}
          onChange={({ target }) => setPeriod(target.value)}
        />
      }
    >
      {figures && Boolean(load.error) && (
        <RefreshFailure
          error={load.error}
          lastUpdated={figures.timestamp}
          isRetrying={load.isReloading}
          onRetry={load.reload}
        />
      )}
      {figures ? (
        <Figures figures={figures} />
      ) : load.status === 'failed' ? (
        <FailedState error={load.error} onRetry={load.reload} />
      ) : (
        <SkeletonAnalytics />
      )}
    </ScreenFrame>
  )
}

function Figures({ figures }: { figures: AnalyticsState }) {
  const { summary, complianceTrends, patrolDurations, guardPerformance, timePeriod } = figures
  const recentDays = complianceTrends.slice(-SPARKLINE_DAYS)
  // Days without a patrol tell nothing of compliance.
  const scoredDays = complianceTrends.filter(({ totalCheckpoints }) => totalCheckpoints > 0)
  const hasScore = summary.avgComplianceRate > 0 || scoredDays.length > 0
  return (
    <>
      <MetricStrip>
        <AnalyticsStatCard
          title="Total Patrols"
          value={summary.totalPatrols}
          subtitle={`${timePeriod}-day period`}
          chartData={recentDays.map((day) => day.totalCheckpoints)}
        />
        <AnalyticsStatCard
          title="Avg Compliance"
          value={hasScore ? summary.avgComplianceRate : 'N/A'}
          unit={hasScore ? '%' : undefined}
          subtitle="Target: 95%"
          color="emerald"
          trend={compareWeeks(scoredDays)}
          chartData={scoredDays.slice(-SPARKLINE_DAYS).map((day) => day.complianceRate)}
        />
        <AnalyticsStatCard title="Incidents" value={summary.totalIncidents} subtitle="Reported events" />
        <AnalyticsStatCard title="Active Guards" value={summary.activeGuards} subtitle="In this period" />
        <AnalyticsStatCard title="Sites" value={summary.totalSites} subtitle="Under management" />
        <AnalyticsStatCard title="Avg Duration" value={summary.avgPatrolDuration} unit="h" subtitle="Per patrol" />
      </MetricStrip>
      <div className="grid gap-4 sm:gap-5 lg:grid-cols-2">
        <Card icon={ChartLine} title="Compliance Trends" description="Daily compliance rate over time">
          <ComplianceTrendChart data={scoredDays} />
        </Card>
        <Card icon={Timer} title="Patrol Duration by Site" description="Average hours per patrol">
          <PatrolDurationChart data={patrolDurations} />
        </Card>
      </div>
      <Card icon={CalendarDays} title="Incident Frequency" description="90-day incident heatmap">
        <IncidentHeatmap data={figures.incidentHeatmap} />
      </Card>
      <Card icon={Award} title="Guard Performance" description="Individual scorecards ranked by compliance">
        {guardPerformance.length === 0 ? (
          <EmptyState
            icon={Award}
            title="No performance data"
            description="Guard performance scorecards will appear once patrol data is available."
          />
        ) : (
          <>
            <div className="grid gap-3 md:grid-cols-2 2xl:grid-cols-3">
              {guardPerformance.slice(0, SHOWN_SCORECARDS).map((guard, index) => (
                <GuardScorecard key={guard.guardId} guard={guard} rank={index + 1} />
              ))}
            </div>
            <p className="mt-4 text-sm text-muted-foreground">
              {guardPerformance.length > SHOWN_SCORECARDS &&
                `These are the best ${SHOWN_SCORECARDS} of ${guardPerformance.length} officers. `}
              {COUNTED_ONCE}
            </p>
          </>
        )}
      </Card>
      <HoursPanel hours={figures.hoursTracking} />
    </>
  )
}
