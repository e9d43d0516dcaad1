/*
 * Draws the incident list with its filter bar, review tabs, the details of the selected row, and
 * notices about a stale list or a link that found nothing. Records, filters, selection, paging and
 * reviewing come from useIncidentLog; the view itself holds the chosen tab and splits the loaded
 * rows by their reviewed flag. Since that split sees loaded rows only, an empty tab makes the view
 * fetch further pages until a match turns up or all found incidents are there. A review travels
 * from the detail panel through useAction back to the hook.
 */
import { ChevronDown, RotateCw, TriangleAlert } from 'lucide-react'
import { useEffect, useEffectEvent, useState, useSyncExternalStore } from 'react'
import { DAY_MS } from '../../config/constants'
import { useAction } from '../../controllers/useAction'
import { useMediaQuery } from '../../controllers/useMediaQuery'
import { useTheme } from '../../providers/ThemeProvider'
import { readStoredAlerts, watchStoredAlerts } from '../../services/alerts/adminAlertList'
import type { IncidentRecord } from '../../types/incident'
import type { ListedSite } from '../../types/site'
import type { User } from '../../types/user'
import { readArrival } from '../../utils/adminAlerts'
import { countOf } from '../../utils/countOf'
import { readFailureMessage } from '../../utils/describeFailure'
import { CLOCK } from '../../utils/timeOfDay'
import { Badge } from '../ui/Badge'
import { Button } from '../ui/Button'
import { EmptyState } from '../ui/EmptyState'
import { FailedState } from '../ui/FailedState'
import { Notice } from '../ui/Notice'
import { ScreenFrame } from '../ui/ScreenFrame'
import { SkeletonIncidentCard } from '../ui/Skeleton'
import { TabGroup } from '../ui/TabGroup'
import { Table } from '../ui/Table'
import { IncidentDetailPanel } from './incidents/IncidentDetailPanel'
import { IncidentFilterBar } from './incidents/IncidentFilterBar'
import { INCIDENT_COLUMNS } from './incidents/incidentColumns'
import { INCIDENT_DATE_RANGE_OPTIONS, type IncidentDateRange } from './incidents/incidentDates'
import { useIncidentLog } from './incidents/useIncidentLog'

interface IncidentLogViewProps {
  user: User
  sites: ListedSite[]
  /** Opened first. */
  initialSelectedIncidentId?: string
}

type ReviewTab = 'all' | 'pending' | 'reviewed'

/** What officers reported, to be looked through and reviewed. */
export function IncidentLogView({ user, sites, initialSelectedIncidentId }: IncidentLogViewProps) {
  const view = useIncidentLog(user, sites, initialSelectedIncidentId)
  const { log, incidents, foundCount, filters, isPageVisible, linked } = view
  // Below this width the sync time, the live badge and the Refresh button are not drawn. A failed
  // first load still offers its retry in the body at any width.
  const isWide = useMediaQuery('(width >= 80rem)')
  const [tab, setTab] = useState<ReviewTab>('all')
  // The tabs narrow what has been loaded, while foundCount also includes incidents on pages still
  // to come. The two must not be mixed when counting.
  const byTab = {
    all: incidents,
    pending: incidents.filter(({ reviewed }) => !reviewed),
    reviewed: incidents.filter(({ reviewed }) => reviewed),
  }
  const shown = byTab[tab]
  // A list longer than the count also passes as whole, so the number of remaining incidents on the
  // button cannot turn negative.
  const isWhole = incidents.length >= foundCount
  // With 50 of 120 incidents loaded and 3 of them pending, the tab reads "3+", since later pages
  // may add to it. Once all 120 are loaded, the plain number stands there.
  const countLoaded = (rows: unknown[]) => (isWhole ? rows.length : `${rows.length}+`)
  // What waits for review may lie behind pages of what has been reviewed.
  const searchedCount = shown.length === 0 && !isWhole ? incidents.length : 0
  // An effect event calls the newest view.loadMore without being a dependency. Listed as one, a
  // function that is new on each render would start the effect, and with it another load, again
  // and again.
  const loadMore = useEffectEvent(() => view.loadMore())
  // Runs once for each new value of searchedCount. With no match among 50 rows it is 50 and a page
  // is loaded; at 100 rows without a match the next one follows; a match or the end of the list
  // makes it 0. A load that adds no rows leaves the value as it was, so the effect does not repeat
  // it, and the Load More button remains. On the All tab it is 0, because no shown rows there
  // means no loaded rows.
  useEffect(() => {
    if (searchedCount > 0) void loadMore()
  }, [searchedCount])

  // The tab is not part of the filters and has to be reset beside them. The empty state offers
  // this even without an active filter, because a tab alone can hide all rows.
  function clear() {
    filters.clear()
    setTab('all')
  }

  return (
    <ScreenFrame
      title="Incident Log"
      description="Security Incident Management"
      actions={
        isWide && (
          <div className="flex items-center gap-3">
            <span className="text-sm text-muted-foreground">
              {isPageVisible ? log.data && `Last synced ${CLOCK.format(log.data.syncedAt)}` : 'Paused in background'}
            </span>
            <Badge variant={view.isLive ? 'success' : 'warning'}>{view.isLive ? 'Live' : 'Paused'}</Badge>
            <Button
              icon={RotateCw}
              isBusy={log.status === 'loading' || log.isReloading}
              onClick={() => void log.reload()}
            >
              Refresh
            </Button>
          </div>
        )
      }
      toolbar={
        <IncidentFilterBar
          filters={filters}
          sites={sites}
          officers={view.officers}
          foundCount={foundCount}
          onClear={clear}
        />
      }
    >
      {Boolean(log.error) && log.status === 'loaded' && (
        <Notice tone="destructive" title={`This list is from ${CLOCK.format(log.data.syncedAt)}`}>
          {readFailureMessage(log.error, 'Failed to load incidents')}
        </Notice>
      )}
      <LinkNotice incidentId={initialSelectedIncidentId} linked={linked} />
      {incidents.length > 0 && (
        <TabGroup
          fullWidth={false}
          scrollable
          value={tab}
          onChange={(id) => setTab(id as ReviewTab)}
          options={[
            { id: 'all', label: 'All', count: foundCount },
            { id: 'pending', label: 'Pending', count: countLoaded(byTab.pending) },
            { id: 'reviewed', label: 'Reviewed', count: countLoaded(byTab.reviewed) },
          ]}
        />
      )}
      {log.status === 'loading' ? (
        <div className="space-y-2">
          {[0, 100, 200, 300, 400].map((delay) => (
            <SkeletonIncidentCard key={delay} delay={delay} />
          ))}
        </div>
      ) : log.status === 'failed' ? (
        <FailedState error={log.error} onRetry={log.reload} />
      ) : (
        <Table
          label="Incidents"
          hasManyColumns
          columns={INCIDENT_COLUMNS}
          rows={shown}
          rowKey={({ id }) => id}
          onRowClick={({ id }) => view.toggle(id)}
          selectedKey={view.selectedId}
          isBusy={log.isReloading}
          details={(incident) =>
            incident.id === view.selectedId && <OpenIncident incident={incident} onReview={view.review} />
          }
          empty={
            <EmptyState
              icon={TriangleAlert}
              title="No incidents found"
              description={
                searchedCount > 0
                  ? `No ${tab} incidents among the ${searchedCount} loaded.`
                  : describeEmptiness(tab, filters.activeCount > 0, filters.choices.dateRange)
              }
              actionLabel={tab !== 'all' || filters.activeCount > 0 ? 'Clear Filters' : undefined}
              onAction={clear}
            />
          }
          footer={
            incidents.length > 0 && (
              <div className="flex min-h-9 flex-wrap items-center justify-between gap-3">
                {tab === 'all'
                  ? `Showing ${incidents.length} of ${countOf(foundCount, 'incident')}`
                  : `${shown.length} ${tab} of ${incidents.length} loaded`}
                {!isWhole && (
                  <Button size="sm" icon={ChevronDown} isBusy={view.isLoadingMore} onClick={view.loadMore}>
                    {view.isLoadingMore ? 'Loading...' : `Load More (${foundCount - incidents.length} remaining)`}
                  </Button>
                )}
              </div>
            )
          }
        />
      )}
    </ScreenFrame>
  )
}

interface OpenIncidentProps {
  incident: IncidentRecord
  onReview: (incidentId: string, isReviewed: boolean) => Promise<void>
}

/**
 * Rendered only for the selected incident, so the busy state of a review lives with the open panel
 * and not with the whole list. The panel gets the wrapped review.run instead of the bare callback,
 * which is how a failure gets its title.
 */
function OpenIncident({ incident, onReview }: OpenIncidentProps) {
  const { theme } = useTheme()
  const review = useAction(onReview, { title: 'Review Failed' })
  return <IncidentDetailPanel incident={incident} theme={theme} onReview={review.run} reviewLoading={review.isBusy} />
}

/** A link that leads nowhere says why. */
function LinkNotice({
  incidentId,
  linked,
}: {
  incidentId?: string
  linked: ReturnType<typeof useIncidentLog>['linked']
}) {
  // Subscribing to the stored alerts lets the wording change as soon as the alert of this incident
  // comes in. The snapshot is a boolean on purpose: React compares it by identity, and a new array
  // on each read would look like a change every time.
  const isAnnounced = useSyncExternalStore(watchStoredAlerts, () => isOnItsWay(incidentId))
  // No link, a search still running, or an incident found: nothing needs saying. After this line,
  // 'loaded' means the search ended without a result, and what is left is a failure that can be
  // retried.
  if (!incidentId || linked.status === 'loading' || linked.data) return null
  if (linked.status === 'loaded') {
    return (
      <Notice tone="warning">
        {isAnnounced
          ? 'The incident of this link has not arrived yet. It will open here by itself.'
          : 'The incident of this link is not there any more.'}
      </Notice>
    )
  }
  return (
    <Notice
      tone="destructive"
      action={
        <Button size="sm" onClick={() => void linked.reload()}>
          Retry
        </Button>
      }
    >
      {readFailureMessage(linked.error, 'Failed to open the incident of this link.')}
    </Notice>
  )
}

/** Its alert has come. An old one may name an incident that was cleaned up since. */
function isOnItsWay(incidentId?: string): boolean {
  // Both conditions must hold for the same alert. One that arrived two days ago promises that the
  // incident will still open; one from eight days ago is past the limit, and the notice says the
  // incident is gone. Without an id the result means nothing, but LinkNotice returns before using
  // it; the call happens anyway because its hook has to run ahead of that return.
  return readStoredAlerts().some(
    (alert) => alert.metadata?.incidentId === incidentId && readArrival(alert) > Date.now() - 7 * DAY_MS,
  )
}

/**
 * Words for an empty table once no further pages are being searched. The order of the checks
 * counts: a tab combined with a date range comes first, because widening the range is then the
 * most useful advice, and the general texts follow.
 */
function describeEmptiness(tab: ReviewTab, isFiltered: boolean, dateRange: IncidentDateRange): string {
  if (tab !== 'all' && dateRange !== 'all') {
    // The label is fitted into the sentence in lower case: "Last 30 days" on the Pending tab gives
    // "No pending incidents in the last 30 days." The fallbacks only keep the destructuring from
    // throwing when no option has this value.
    const { label = '' } = INCIDENT_DATE_RANGE_OPTIONS.find(({ value }) => value === dateRange) ?? {}
    const days = dateRange === 'today' ? 'today' : `in the ${label.toLowerCase()}`
    return `No ${tab} incidents ${days}. Choose "All Time" to see older ones.`
  }
  // Reached only with the range 'all', so there is no wider range to suggest.
  if (tab !== 'all') return `No ${tab} incidents.`
  if (isFiltered) return 'No incidents match your current filters. Try adjusting or clearing them.'
  // No tab and no active filter narrows the list here. A range other than 'all' is then one that
  // activeCount does not count, and the text takes it to be 30 days.
  return dateRange === 'all'
    ? 'No incidents have been reported yet. They will appear here in real-time.'
    : 'None in the last 30 days. New ones will appear here in real-time.'
}
