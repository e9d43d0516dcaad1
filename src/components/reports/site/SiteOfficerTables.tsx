import type { OfficerFieldEventSummary, SiteOfficerSummary, SiteReportSummary } from '../../../types/siteReport'
import { classNames } from '../../../utils/classNames'
import { tellRated } from '../../../utils/reports/compliance'
import { Badge } from '../../ui/Badge'
import { Table, type TableColumn } from '../../ui/Table'

const OFFICER_COLUMNS: TableColumn<SiteOfficerSummary>[] = [
  { id: 'name', heading: 'Officer', cell: ({ name }) => name },
  { id: 'shifts', heading: 'Shifts', align: 'right', onPhone: 'labelled', cell: ({ shifts }) => shifts },
  { id: 'hours', heading: 'Hours', align: 'right', onPhone: 'labelled', cell: ({ hours }) => `${hours}h` },
  {
    id: 'compliance',
    heading: 'Compliance',
    align: 'right',
    onPhone: 'end',
    cell: ({ shifts, rated, avgCompliance: score }) =>
      score === null ? (
        shifts > 0 ? (
          'N/A'
        ) : (
          'On patrol'
        )
      ) : (
        <>
          <Badge variant={score >= 90 ? 'success' : score >= 70 ? 'warning' : 'danger'}>{score}%</Badge>{' '}
          {tellRated(rated, shifts)}
        </>
      ),
  },
]

type Count = 'scans' | 'incidents' | 'observations' | 'alerts' | 'images' | 'totalEvents'

function countColumn(id: Count, heading: string, alarm = ''): TableColumn<OfficerFieldEventSummary> {
  return {
    id,
    heading,
    align: 'right',
    onPhone: 'labelled',
    cell: (officer) => (
      <span className={classNames('font-mono', officer[id] > 0 && alarm && `font-bold ${alarm}`)}>{officer[id]}</span>
    ),
  }
}

const EVENT_COLUMNS: TableColumn<OfficerFieldEventSummary>[] = [
  { id: 'name', heading: 'Officer', cell: ({ guardName }) => guardName, width: '24%' },
  countColumn('scans', 'Scans'),
  { ...countColumn('incidents', 'Incidents', 'text-destructive'), width: '16%' },
  countColumn('observations', 'Obs'),
  countColumn('alerts', 'Alerts', 'text-warning'),
  countColumn('images', 'Photos'),
  countColumn('totalEvents', 'Total'),
]

export function SiteOfficerTables({ summary }: { summary: SiteReportSummary }) {
  const { officersWorked, officerFieldEventSummaries } = summary
  const total: OfficerFieldEventSummary = {
    guardId: 'total',
    guardName: 'Total',
    scans: summary.totalScans,
    incidents: summary.totalIncidents,
    observations: summary.totalObservations,
    alerts: summary.totalAlerts,
    images: summary.totalImages,
    totalEvents: summary.fieldEvents.length,
  }
  return (
    <>
      <section>
        <h3 className="mb-2 font-semibold">Officers ({officersWorked.length})</h3>
        <Table label="Officers" columns={OFFICER_COLUMNS} rows={officersWorked} rowKey={({ id }) => id} />
      </section>
      {officerFieldEventSummaries.length > 0 && (
        <section>
          <h3 className="mb-2 font-semibold">Officer Field Events</h3>
          <Table
            label="Officer Field Events"
            columns={EVENT_COLUMNS.filter(({ id }) => id !== 'alerts' || summary.totalAlerts > 0)}
            rows={[...officerFieldEventSummaries, total]}
            rowKey={({ guardId }) => guardId}
          />
        </section>
      )}
    </>
  )
}
