/*
 * Lays out the ticket inbox: figures, filters and a paged list on one side, the selected ticket on
 * the other. All parts work on the one object from useTicketInbox, so a filter, a page or a
 * selection set in one part reaches the others. Selecting a ticket swaps the placeholder for the
 * detail panel. Below the lg breakpoint there is room for one side only, so the list is hidden
 * while a ticket is selected.
 */
import { Inbox, RotateCw } from 'lucide-react'
import { useLatest } from '../../../controllers/useLatest'
import { FEEDBACK_PRIORITY_LABELS, FEEDBACK_STATUS_LABELS } from '../../../types/feedback'
import { classNames } from '../../../utils/classNames'
import { usePresence } from '../../ui/AnimatePresence'
import { Button, IconButton } from '../../ui/Button'
import { EmptyState } from '../../ui/EmptyState'
import { FailedState } from '../../ui/FailedState'
import { FilterBar } from '../../ui/FilterBar'
import { LoadingState } from '../../ui/LoadingState'
import { Metric, MetricStrip } from '../../ui/MetricStrip'
import { Select } from '../../ui/Select'
import { toOptions } from '../../ui/selectOptions'
import { useBackToClose } from '../../ui/useBackToClose'
import { ConsoleFrame } from '../ConsoleFrame'
import { TicketDetailPanel } from './TicketDetailPanel'
import { TicketRow } from './TicketRow'
import { TICKETS_PER_PAGE, type TicketInbox, useTicketInbox } from './useTicketInbox'

/**
 * The const assertion keeps the first value a literal type; as a plain string it would widen the
 * type of the whole list, and so of what the select hands to setFilter.
 */
const STATUS_OPTIONS = [{ value: '' as const, label: 'All Status' }, ...toOptions(FEEDBACK_STATUS_LABELS)]
/**
 * The const assertion also makes this list read-only, which is why the filter bar passes a spread
 * copy to the select.
 */
const TYPE_OPTIONS = [
  { value: '', label: 'All Types' },
  { value: 'feedback', label: 'Feedback' },
  { value: 'support', label: 'Support' },
  { value: 'bug_report', label: 'Bug Report' },
  { value: 'feature_request', label: 'Feature Request' },
] as const
/**
 * Reverses the order of the label table but keeps the entry for all priorities on top: labels a,
 * b, c give all, c, b, a. toReversed returns a new array and leaves its source alone.
 */
const PRIORITY_OPTIONS = [
  { value: '' as const, label: 'All Priority' },
  ...toOptions(FEEDBACK_PRIORITY_LABELS).toReversed(),
]

/** The tickets of all agencies: the list, and beside it the one that is being worked on. */
export function FeedbackManagementView({ onSelectOrg }: { onSelectOrg?: (organizationId: string) => void }) {
  const inbox = useTicketInbox()
  // Also serves as the panel's key below: another ticket's id mounts a new panel, so an open close
  // dialog does not carry over from one ticket to the next.
  const { selected } = inbox
  // While this view leaves, Back belongs to what was opened from it.
  const { isLeaving } = usePresence()
  // Going back clears the selection, the same as the panel's own close buttons do.
  useBackToClose(selected !== null && !isLeaving, () => inbox.select(null))

  return (
    <ConsoleFrame
      title="Feedback & Support"
      description="Manage user feedback and support tickets"
      actions={<IconButton icon={RotateCw} label="Refresh" isBusy={inbox.list.isReloading} onClick={inbox.reload} />}
    >
      <div className="grid items-start gap-5 lg:grid-cols-2 2xl:grid-cols-[2fr_3fr]">
        <div className={classNames('flex min-w-0 flex-col gap-4', selected && 'max-lg:hidden')}>
          <TicketFigures inbox={inbox} />
          <TicketFilterBar inbox={inbox} />
          <TicketList inbox={inbox} onSelectOrg={onSelectOrg} />
        </div>
        {selected ? (
          <TicketDetailPanel key={selected.id} ticket={selected} inbox={inbox} onSelectOrg={onSelectOrg} />
        ) : (
          <EmptyState
            icon={Inbox}
            title="Select a ticket"
            description="Choose a ticket from the list to view details"
            className="max-lg:hidden"
          />
        )}
      </div>
    </ConsoleFrame>
  )
}

/**
 * Figures are an extra, so a failed load hides them and leaves the list usable. Until data arrives
 * each shows a dash. Open counts the tickets in progress too: 3 open and 2 in progress give 5. A
 * total of 0 is shown as 0, but a rating of 0 or none becomes a dash; 4.26 is shown as 4.3★.
 */
function TicketFigures({ inbox: { stats } }: { inbox: TicketInbox }) {
  if (stats.status === 'failed') return null
  const { total, byStatus, averageRating } = stats.data ?? {}
  return (
    <MetricStrip>
      <Metric label="Total" value={total ?? '–'} />
      <Metric label="Open" value={byStatus ? byStatus.open + byStatus.in_progress : '–'} />
      <Metric label="Rating" value={averageRating ? `${averageRating.toFixed(1)}★` : '-'} />
    </MetricStrip>
  )
}

/**
 * Search text and filters live in the inbox, so this bar only passes changes on. Each select sends
 * just its own field to setFilter. The found count is null until the list has data.
 */
function TicketFilterBar({ inbox }: { inbox: TicketInbox }) {
  const { filters, setFilter } = inbox
  return (
    <FilterBar
      search={inbox.search}
      onSearch={inbox.setSearch}
      searchPlaceholder="Search tickets... (e.g., #1001)"
      activeCount={inbox.activeCount}
      onClear={inbox.clearFilters}
      clearLabel="Clear all filters"
      foundCount={inbox.list.data?.total ?? null}
      isInPane
    >
      <Select
        aria-label="Status"
        className="min-w-45 flex-1"
        value={filters.status}
        onChange={({ target }) => setFilter({ status: target.value })}
        options={STATUS_OPTIONS}
      />
      <Select
        aria-label="Type"
        className="min-w-45 flex-1"
        value={filters.type}
        onChange={({ target }) => setFilter({ type: target.value })}
        options={[...TYPE_OPTIONS]}
      />
      <Select
        aria-label="Priority"
        className="min-w-45 flex-1"
        value={filters.priority}
        onChange={({ target }) => setFilter({ priority: target.value })}
        options={PRIORITY_OPTIONS}
      />
    </FilterBar>
  )
}

interface TicketListProps {
  inbox: TicketInbox
  onSelectOrg?: (organizationId: string) => void
}

function TicketList({ inbox, onSelectOrg }: TicketListProps) {
  const { list, page, setPage, selected } = inbox
  // The rows are drawn from this value and not from list.data, so they can stay on screen during a
  // load; the list is then marked as busy.
  const shown = useLatest(list.data)
  // Checked before the data, so a failed load shows the error with a retry even if there are
  // tickets to show.
  if (list.status === 'failed') {
    return <FailedState error={list.error} onRetry={list.reload} message="Failed to load feedback tickets" />
  }
  if (!shown) return <LoadingState />
  const { tickets, total } = shown
  // Rounds up so that a partly filled last page counts: at 20 tickets a page, 41 tickets make 3
  // pages. A single page needs no pager. Next is also disabled when the current page lies beyond
  // the last one, which can happen once the total shrinks.
  const pageCount = Math.ceil(total / TICKETS_PER_PAGE)
  if (tickets.length === 0) {
    // Tells an inbox without tickets from a search or filter without matches, as only the latter
    // can be helped by adjusting the filters.
    const isFiltered = inbox.activeCount > 0 || inbox.search !== ''
    return (
      <EmptyState
        icon={Inbox}
        title="No tickets found"
        description={isFiltered ? 'Try adjusting your filters' : 'Feedback tickets will appear here'}
      />
    )
  }
  return (
    <>
      <ul aria-busy={list.status === 'loading'} className="divide-y overflow-clip rounded-xl border bg-card">
        {tickets.map((ticket) => (
          <TicketRow
            key={ticket.id}
            ticket={ticket}
            isSelected={ticket.id === selected?.id}
            onSelect={() => inbox.select(ticket)}
            onSelectOrg={onSelectOrg}
          />
        ))}
      </ul>
      {pageCount > 1 && (
        <nav aria-label="Pages" className="flex items-center justify-between gap-3 text-sm">
          <Button size="sm" disabled={page === 1} onClick={() => setPage(page - 1)}>
            Previous
          </Button>
          <span>
            Page {page} of {pageCount}
          </span>
          <Button size="sm" disabled={page >= pageCount} onClick={() => setPage(page + 1)}>
            Next
          </Button>
        </nav>
      )}
    </>
  )
}
