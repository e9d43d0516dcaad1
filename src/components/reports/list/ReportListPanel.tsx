import { FileChartColumn, FileText } from 'lucide-react'
import { LIST_PAGE_SIZE } from '../../../config/constants'
import { Button } from '../../ui/Button'
import { EmptyState } from '../../ui/EmptyState'
import { FailedState } from '../../ui/FailedState'
import { Pagination } from '../../ui/Pagination'
import { SkeletonListItem } from '../../ui/Skeleton'
import type { ReportsScreen } from '../useReportsView'
import { NewReportBanner } from './NewReportBanner'
import { ReportFilterBar } from './ReportFilterBar'
import { ReportListCard } from './ReportListCard'

export function ReportListPanel({ view, hasSites }: { view: ReportsScreen; hasSites: boolean }) {
  const { foundCount, page, newest } = view
  const lastPosition = Math.min(view.firstPosition + LIST_PAGE_SIZE, foundCount)
  return (
    <section aria-label="Shift reports" className="@container flex h-full flex-col">
      <header className="flex shrink-0 flex-col gap-2 border-b px-4 pt-[calc(0.75rem+var(--spacing-safe-top))] pb-3 @xl:flex-row-reverse">
        <div className="flex items-center gap-3 empty:hidden">
          <h1 className="flex-1 text-xl font-bold tracking-tight max-xl:sr-only">Intel Reports</h1>
          {hasSites && (
            <Button
              size="sm"
              icon={FileChartColumn}
              onClick={() => view.setIsSiteReportOpen(true)}
              className="max-xl:flex-1 @xl:min-h-11"
            >
              Site Report
            </Button>
          )}
        </div>
        <ReportFilterBar
          filters={view.filters}
          sites={view.siteOptions}
          officers={view.officerOptions}
          foundCount={view.list.status === 'loaded' ? foundCount : null}
        />
      </header>
      <div className="min-h-0 flex-1 overflow-y-auto">
        {newest && <NewReportBanner report={newest} onView={view.viewNewest} onDismiss={view.dismissNewest} />}
        <Reports view={view} />
      </div>
      {foundCount > LIST_PAGE_SIZE && (
        <footer className="shrink-0 border-t px-4 py-2 text-center text-sm text-muted-foreground">
          <Pagination
            currentPage={page}
            totalPages={Math.ceil(foundCount / LIST_PAGE_SIZE)}
            onPageChange={view.setPage}
          />
          Showing {view.firstPosition + 1}-{lastPosition} of {view.isCut && 'the newest '}
          {foundCount} reports
          {view.isCut && <p>Choose dates or filters to see older ones.</p>}
        </footer>
      )}
    </section>
  )
}

function Reports({ view }: { view: ReportsScreen }) {
  const { list, selected } = view
  if (list.status === 'loading') {
    return (
      <div className="space-y-2 p-4">
        {[0, 60, 120, 180, 240, 300].map((delay) => (
          <SkeletonListItem key={delay} delay={delay} />
        ))}
      </div>
    )
  }
  if (list.status === 'failed') return <FailedState error={list.error} onRetry={list.reload} />
  if (view.foundCount === 0) {
    return (
      <EmptyState
        icon={FileText}
        title="No Reports Found"
        description={
          view.filters.hasSearchOrDates
            ? "Try adjusting your search or filters to find what you're looking for."
            : 'No shift reports have been submitted yet.'
        }
      />
    )
  }
  return (
    <ul className="divide-y">
      {view.shown.map((report) => (
        <ReportListCard
          key={report.id}
          report={report}
          isSelected={report.id === selected?.id}
          onSelect={() => view.select(report)}
        />
      ))}
    </ul>
  )
}
