import { TrendingDown, TrendingUp } from 'lucide-react'
import { MINUTE_MS } from '../../../config/constants'
import { useData } from '../../../providers/DataProvider'
import { readStoredAlerts } from '../../../services/alerts/adminAlertList'
import type { AdminTab } from '../../../types/navigation'
import { UserRole } from '../../../types/user'
import { isActiveEmergency, listPopUps } from '../../../utils/adminAlerts'
import { classNames } from '../../../utils/classNames'
import { Metric, MetricStrip } from '../../ui/MetricStrip'
import { SegmentMeter } from '../../ui/SegmentMeter'
import type { CommandCenterSnapshot } from './commandCenterSnapshot'

const AGING_MS = 2 * MINUTE_MS
const STALE_MS = 5 * MINUTE_MS

interface CommandMetricsProps {
  snapshot: CommandCenterSnapshot
  siteCount: number
  /** Whether changes arrive as they happen. */
  isLive: boolean
  now: number
  onNavigateToTab: (tab: AdminTab) => void
}

export function CommandMetrics({ snapshot, siteCount, isLive, now, onNavigateToTab }: CommandMetricsProps) {
  const { users, loadingState } = useData()
  const officerCount = users.filter(({ role }) => role === UserRole.GUARD).length
  const { activeGuardsCount, complianceRate, complianceTrend, incidentCount, avgShiftDuration } = snapshot
  /** Lists that have not come yet, or cannot be read, are not empty. */
  const showCount = (count: number) => (count > 0 || loadingState === 'success' ? count : '–')
  const ageMs = now - snapshot.timestamp
  const isFresh = isLive && ageMs <= AGING_MS
  const isOnPatrol = activeGuardsCount > 0
  // What waits for somebody since the day before makes nothing clear, nor does a search whose card was closed for an hour.
  const alerts = readStoredAlerts().map((alert) => ({ ...alert, hiddenUntil: 0 }))
  const { incidents, silences } = listPopUps(alerts, now, now)
  const hasIncidents = incidentCount + incidents.length + silences.length > 0 || alerts.some(isActiveEmergency)

  return (
    // On a wall, wider than any desk, it is read from across the room.
    <MetricStrip
      className="shrink-0 min-[121rem]:[zoom:1.6]"
      summary={[
        { label: 'Officers', value: showCount(officerCount), onClick: () => onNavigateToTab('personnel') },
        { label: 'Sites', value: showCount(siteCount), onClick: () => onNavigateToTab('sites') },
        { label: 'Scans', value: snapshot.todayScans },
        { label: 'Hours', value: snapshot.todayHours },
      ]}
    >
      <Metric
        label="Active Guards"
        value={activeGuardsCount}
        mark={
          <span className={classNames('flex items-center gap-1.5', isFresh ? 'text-success' : 'text-warning')}>
            <span aria-hidden className={classNames('size-1.5 rounded-full bg-current', isFresh && 'animate-pulse')} />
            LIVE
          </span>
        }
        {...describePatrols(isOnPatrol, ageMs)}
      >
        <SegmentMeter
          label="Officers on duty"
          value={activeGuardsCount}
          maxValue={Math.max(officerCount, 1)}
          segments={6}
          color="primary"
          animated={isOnPatrol}
        />
      </Metric>
      <Metric
        label="Compliance"
        mark="30-DAY"
        {...(complianceRate === null
          ? { value: 'N/A' }
          : {
              value: complianceRate.toFixed(1),
              unit: '%',
              note: <Trend points={complianceTrend} />,
              tone: complianceTrend >= 0 ? 'success' : 'danger',
            })}
      >
        <SegmentMeter label="Compliance" value={complianceRate ?? 0} animated={false} />
      </Metric>
      <Metric
        label="Incidents"
        value={incidentCount}
        mark="24-HOUR"
        note={hasIncidents ? <Pulsing>ATTENTION</Pulsing> : 'ALL CLEAR'}
        tone={hasIncidents ? 'danger' : 'success'}
        isAlarming={hasIncidents}
        onClick={() => onNavigateToTab('incidents')}
      >
        <SegmentMeter
          label="Incidents"
          value={incidentCount}
          maxValue={Math.max(incidentCount, 5)}
          segments={5}
          color={hasIncidents ? 'destructive' : 'secondary'}
          animated={hasIncidents}
          showGlow={hasIncidents}
        />
      </Metric>
      <Metric label="Avg Duration" value={avgShiftDuration.toFixed(1)} unit="h" note="30-DAY AVG">
        <SegmentMeter
          label="Average duration"
          value={avgShiftDuration}
          maxValue={12}
          segments={6}
          color="primary"
          animated={false}
        />
      </Metric>
    </MetricStrip>
  )
}

function describePatrols(isOnPatrol: boolean, ageMs: number) {
  if (!isOnPatrol) return { note: 'STANDBY' }
  if (ageMs > STALE_MS) return { note: 'ON PATROL (stale)' }
  return ageMs > AGING_MS
    ? { note: 'ON PATROL', tone: 'warning' as const }
    : { note: <Pulsing>ON PATROL</Pulsing>, tone: 'primary' as const }
}

function Trend({ points }: { points: number }) {
  const TrendIcon = points >= 0 ? TrendingUp : TrendingDown
  return (
    <span className="font-mono">
      <TrendIcon aria-hidden className="mr-1.5 inline size-3.5 align-[-0.125em]" />
      {points >= 0 && '+'}
      {points.toFixed(1)}%
    </span>
  )
}

/** The dot pulses, the word stands still. */
function Pulsing({ children }: { children: string }) {
  return (
    <>
      <span aria-hidden className="mr-1.5 inline-block size-1.5 animate-pulse rounded-full bg-current align-middle" />
      {children}
    </>
  )
}
