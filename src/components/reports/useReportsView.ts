/*
 * Gathers everything a shift report screen needs into one object: the loaded reports, filters,
 * page, open report, tab and the names to filter by. The filter values drive the load; what it
 * returns is sorted and then cut to one page. The open report is held in state but looked up again
 * in the loaded list by id, so a reload or a replacement reaches it. Names met in loaded reports
 * are gathered across loads and merged with the lists of sites and authors to build the options.
 */
import { useEffect, useRef, useState } from 'react'
import { LIST_PAGE_SIZE } from '../../config/constants'
import { useKeptLoad } from '../../controllers/useKeptLoad'
import { useLoad } from '../../controllers/useLoad'
import { usePage } from '../../controllers/usePage'
import { fetchFormerSites, fetchReportAuthors, fetchShiftReports } from '../../services/reportService'
import type { ShiftReport } from '../../types/shiftReport'
import type { ListedSite } from '../../types/site'
import type { User } from '../../types/user'
import { sortReports } from './list/reportSorting'
import { useNewReports } from './list/useNewReports'
import { NO_SITE, useReportFilters } from './list/useReportFilters'

/**
 * Serves both as the limit of the load and as the threshold of isCut, so the two must stay the
 * same number.
 */
const MAX_REPORTS = 100

export interface ReportsViewProps {
  sites: ListedSite[]
  user: User
  /** Null until it is known. */
  organizationName: string | null
  /** The report opened first. */
  initialSelectedId?: string
}

export function useReportsView({ sites, user, initialSelectedId }: ReportsViewProps) {
  const { organizationId } = user
  const filters = useReportFilters()
  const { from, to, query, fields } = filters
  // An empty from or to goes out as undefined, that is, as no bound. The dependencies repeat the
  // values that the loader reads; a further filter passed to it has to be added there too.
  const list = useKeptLoad(
    () => fetchShiftReports(organizationId, MAX_REPORTS, from || undefined, to || undefined, query),
    [organizationId, from, to, query],
    'reports',
  )
  // Without an organisation both loads resolve to an empty list and send no request.
  const authors = useLoad(async () => (organizationId ? fetchReportAuthors(organizationId) : []), [organizationId])
  const former = useLoad(async () => (organizationId ? fetchFormerSites(organizationId) : []), [organizationId])
  // The key is a string, so two field objects with equal contents give the same key even when they
  // are different objects.
  const [page, setPage] = usePage(JSON.stringify(fields))
  const [selected, setSelected] = useState<ShiftReport | null>(null)
  const [tab, setTab] = useState<'report' | 'events'>('report')
  const [isSiteReportOpen, setIsSiteReportOpen] = useState(false)
  const newReports = useNewReports(organizationId, list)

  // The report of the address is opened once: who closes it sees the list.
  const wantedId = useRef(initialSelectedId)
  const reports = list.data
  // Runs again with each new list until the wanted id turns up, for the first list may not hold
  // it. Clearing the ref then ends the search: no report has the id undefined, so later lists open
  // nothing.
  useEffect(() => {
    const wanted = reports?.find(({ id }) => id === wantedId.current)
    if (!wanted) return
    wantedId.current = undefined
    // A report chosen before the list arrived keeps its place.
    setSelected((current) => current ?? wanted)
  }, [reports])

  // Others correct reports while one is open here, to be mailed to the client.
  const current = reports?.find(({ id }) => id === selected?.id) ?? selected

  const subjects = useKnownSubjects(reports, sites, former.data, authors.data)
  const sorted = sortReports(reports ?? [], fields.sort)
  // Pages count from 1 and positions from 0: page 1 starts at 0, page 3 at twice LIST_PAGE_SIZE.
  const firstPosition = (page - 1) * LIST_PAGE_SIZE

  return {
    list,
    filters,
    ...subjects,
    foundCount: sorted.length,
    /** Whether there may be older ones. */
    isCut: sorted.length >= MAX_REPORTS,
    shown: sorted.slice(firstPosition, firstPosition + LIST_PAGE_SIZE),
    firstPosition,
    page,
    setPage,
    selected: current,
    // Each newly chosen report opens on its first tab, whichever tab the last one was left on.
    // Null closes the report.
    select(report: ShiftReport | null) {
      setSelected(report)
      setTab('report')
    },
    tab,
    setTab,
    // Puts a changed report into the loaded list and into the selection. Both are needed: the list
    // wins while it holds the id, and the selection is the fallback once a filter has dropped the
    // report from it.
    replaceReport(changed: ShiftReport) {
      list.updateData((known) => known.map((report) => (report.id === changed.id ? changed : report)))
      setSelected((current) => (current?.id === changed.id ? changed : current))
    },
    newest: newReports.newest,
    dismissNewest: newReports.dismiss,
    // Selects before dismissing, since the newest report is read from the very state that dismiss
    // is there to clear.
    viewNewest() {
      setSelected(newReports.newest)
      setPage(1)
      newReports.dismiss()
    },
    isSiteReportOpen,
    setIsSiteReportOpen,
  }
}

export type ReportsScreen = ReturnType<typeof useReportsView>

/** All sites and people of the organisation under their present names, and whom old reports name besides. */
function useKnownSubjects(
  reports: ShiftReport[] | undefined,
  sites: ListedSite[],
  former: { id: string; name: string }[] = [],
  authors: Pick<User, 'id' | 'name'>[] = [],
) {
  // Names outlive the list they came from: a narrower filter loads fewer reports, yet the options
  // already met remain.
  const [met, setMet] = useState({ sites: new Map<string, string>(), officers: new Map<string, string>() })
  useEffect(() => {
    if (!reports?.length) return
    // The newest report comes last, and with it the latest name.
    const oldestFirst = reports.toReversed()
    // A later pair of a Map overrides an earlier one with the same key, so this list's names
    // replace those known before. A report without a site is filed under NO_SITE as 'Unknown'; one
    // with a site id but an empty name is 'Unknown' too, under its own id.
    setMet((known) => ({
      sites: new Map([
        ...known.sites,
        ...oldestFirst.map(({ siteId, siteName }) => [siteId ?? NO_SITE, (siteId && siteName) || 'Unknown'] as const),
      ]),
      officers: new Map([
        ...known.officers,
        ...oldestFirst.map(({ guardId, guardName }) => [guardId, guardName] as const),
      ]),
    }))
  }, [reports])
  // Present sites come after former ones, so an id found in both takes its present name.
  const siteOptions = listOptions(met.sites, [...former, ...sites])
  // NO_SITE is no deleted site and is left out. With present sites a and b, an option c counts as
  // former.
  const isFormer = (id: string) => id !== NO_SITE && !sites.some((site) => site.id === id)
  return {
    siteOptions,
    /** Deleted since. */
    formerSites: siteOptions
      .filter(({ value }) => isFormer(value))
      .map(({ value, label }) => ({ id: value, name: label })),
    officerOptions: listOptions(met.officers, authors),
  }
}

/**
 * Merges names by id, with the known ones overriding those met in reports: met a = 'Old' and known
 * a = 'New' give the one option 'New'. Entries with an empty name are dropped, and the rest are
 * sorted by label in the locale's order.
 */
function listOptions(met: Map<string, string>, known: { id: string; name: string }[]) {
  return [...new Map([...met, ...known.map(({ id, name }) => [id, name] as const)])]
    .flatMap(([value, label]) => (label ? [{ value, label }] : []))
    .sort((one, other) => one.label.localeCompare(other.label))
}
