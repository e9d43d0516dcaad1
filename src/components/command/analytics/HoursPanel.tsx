import { Clock } from 'lucide-react'
import { useState } from 'react'
import type { HoursTrackingData } from '../../../types/analytics'
import { Card } from '../../ui/Card'
import { EmptyState } from '../../ui/EmptyState'
import { TabGroup } from '../../ui/TabGroup'
import { Figure } from './GuardScorecard'
import { OfficerHoursRow, SiteHoursRow } from './HoursRows'

const SHOWN_ROWS = 12
const VIEWS = [
  { id: 'officer', label: 'By Officer' },
  { id: 'site', label: 'By Site' },
]

export function HoursPanel({ hours }: { hours: HoursTrackingData }) {
  const [view, setView] = useState('officer')
  const { totalHours, totalShifts, avgShiftDuration, byOfficer, bySite } = hours
  const rowCount = (view === 'officer' ? byOfficer : bySite).length
  return (
    <Card
      icon={Clock}
      title="Hours Tracking"
      description={`${totalHours}h total across ${totalShifts} shifts`}
      actions={<TabGroup options={VIEWS} value={view} onChange={setView} fullWidth={false} />}
    >
      <dl className="mb-4 flex gap-8">
        <Figure label="Total Hours">{totalHours}h</Figure>
        <Figure label="Total Shifts">{totalShifts}</Figure>
        <Figure label="Avg Shift">{avgShiftDuration}h</Figure>
      </dl>
      {byOfficer.length === 0 && bySite.length === 0 ? (
        <EmptyState
          icon={Clock}
          title="No hours data"
          description="Hours tracking data will appear once shifts are completed."
        />
      ) : (
        <div className="grid items-start gap-3 md:grid-cols-2 2xl:grid-cols-3">
          {view === 'officer'
            ? byOfficer
                .slice(0, SHOWN_ROWS)
                .map((officer, index) => <OfficerHoursRow key={officer.officerId} officer={officer} rank={index + 1} />)
            : bySite
                .slice(0, SHOWN_ROWS)
                .map((site, index) => <SiteHoursRow key={site.siteId} site={site} rank={index + 1} />)}
        </div>
      )}
      {rowCount > SHOWN_ROWS && (
        <p className="mt-4 text-sm text-muted-foreground">
          These are the {SHOWN_ROWS} with the most hours, of {rowCount}.
        </p>
      )}
    </Card>
  )
}
