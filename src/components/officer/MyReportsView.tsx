import { ArrowLeft, FileText } from 'lucide-react'
import { Suspense } from 'react'
import { GuardStatus } from '../../types/guard'
import type { User } from '../../types/user'
import { countOf } from '../../utils/countOf'
import { readFailureMessage } from '../../utils/describeFailure'
import { IconButton } from '../ui/Button'
import { DateRangeField } from '../ui/DateField'
import { EmptyState } from '../ui/EmptyState'
import { FailedState } from '../ui/FailedState'
import { FilterBar } from '../ui/FilterBar'
import { LoadingState } from '../ui/LoadingState'
import { lazyWithRetryNamed } from '../ui/lazyWithRetry'
import { SkeletonListItem } from '../ui/Skeleton'
import { useGrowingList } from '../ui/useGrowingList'
import { MyReportCard } from './reports/MyReportCard'
import { ReportStatsStrip } from './reports/ReportStatsStrip'
import { useMyReports } from './reports/useMyReports'

const ShiftDetailModal = lazyWithRetryNamed(() => import('../reports/ShiftDetailModal'), 'ShiftDetailModal')

interface MyReportsViewProps {
  user: User
  /** Shows a way back before the title. */
  onBack?: () => void
}

/** The reports of the officer's own shifts. */
export function MyReportsView({ user, onBack }: MyReportsViewProps) {
  const view = useMyReports(user)
  const { list, dates, shown } = view
  return (
    <div className="flex flex-col gap-4">
      <header className="flex items-center gap-3">
        {onBack && <IconButton icon={ArrowLeft} label="Back" onClick={onBack} className="-ml-2" />}
        <div>
          <h1 className="text-xl font-bold tracking-tight">My Reports</h1>
          <p className="min-h-5 text-sm text-muted-foreground">
            {list.data &&
              (view.isCut
                ? `Your newest ${list.data.length} shift reports. Choose dates to see older ones.`
                : countOf(list.data.length, 'shift report'))}
          </p>
        </div>
      </header>
      <FilterBar
        search={view.search}
        onSearch={view.setSearch}
        searchPlaceholder="Search by site..."
        activeCount={dates.from || dates.to ? 1 : 0}
        onClear={() => {
          view.setSearch('')
          view.setDates({ from: '', to: '' })
        }}
        foundCount={list.data && view.found.length}
      >
        <DateRangeField label="Date Range" value={dates} onChange={view.setDates} className="sm:w-72" />
      </FilterBar>
      <ReportList view={view} />
      {view.isOpening && <LoadingDetails />}
      {shown && (
        <Suspense fallback={<LoadingDetails />}>
          <ShiftDetailModal
            isOpen
            onClose={view.close}
            shiftId={shown.report.id}
            siteName={shown.report.siteName}
            siteAddress={shown.report.siteAddress}
            clientName={shown.report.clientName}
            guard={{
              id: user.id,
              name: shown.report.guardName || user.name,
              status: GuardStatus.OFF_DUTY,
              batteryLevel: null,
              assignedRoute: shown.report.siteName || 'Unknown Site',
              profileImage: user.avatar,
            }}
            logs={shown.logs}
            locationPings={shown.path}
            checkpoints={shown.checkpoints}
            siteLocation={shown.siteLocation}
            shiftStartTime={shown.report.shiftStartTime ?? shown.report.date}
            shiftEndTime={shown.report.shiftEndTime}
            durationHours={shown.report.durationHours}
            summary={shown.report.summary}
            complianceScore={shown.report.complianceScore}
            vcBreakdown={shown.report.vcBreakdown}
            timeZone={shown.report.timezone}
            isCorrected={shown.report.isCorrected}
            correctedAt={shown.report.correctedAt}
            correctionReason={shown.report.correctionReason}
            originalShiftStartTime={shown.report.originalShiftStartTime}
            originalShiftEndTime={shown.report.originalShiftEndTime}
            colleagueIncidentCount={shown.colleagueIncidentCount}
            isEndShiftContext={false}
          />
        </Suspense>
      )}
    </div>
  )
}

/** From the tap until the report stands there: its data, and on the first one also the code. */
const LoadingDetails = () => (
  <div className="fixed inset-0 z-modal grid place-items-center bg-night/70 backdrop-blur-sm">
    <LoadingState label="Loading details..." className="rounded-2xl bg-raised" />
  </div>
)

function ReportList({ view }: { view: ReturnType<typeof useMyReports> }) {
  const { list, found, search, dates } = view
  const { shownCount, growMark } = useGrowingList(found.length, search)
  if (list.status === 'loading') {
    return (
      <div className="grid gap-3 md:grid-cols-2">
        <SkeletonListItem />
        <SkeletonListItem delay={100} />
        <SkeletonListItem delay={200} />
      </div>
    )
  }
  if (list.status === 'failed') {
    const reason = readFailureMessage(list.error, 'Please try again.')
    return <FailedState error={list.error} message={`Unable to load your reports: ${reason}`} onRetry={list.reload} />
  }
  return (
    <>
      <ReportStatsStrip reports={list.data} />
      {found.length === 0 ? (
        <EmptyState
          icon={FileText}
          title="No reports found"
          description={describeEmptyList(search !== '', dates.from !== '' || dates.to !== '')}
        />
      ) : (
        <ul className="grid gap-3 md:grid-cols-2 2xl:grid-cols-3">
          {found.slice(0, shownCount).map((report) => (
            <MyReportCard
              key={report.id}
              report={report}
              onOpen={() => void view.open(report)}
              onDownload={() => view.download(report)}
            />
          ))}
        </ul>
      )}
      {growMark}
    </>
  )
}

function describeEmptyList(isSearched: boolean, isDated: boolean): string {
  if (isSearched) return 'Try adjusting your search terms'
  return isDated ? 'Try other dates' : "You haven't completed any shifts yet"
}
