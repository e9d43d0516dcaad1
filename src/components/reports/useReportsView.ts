import { useEffect, useRef, useState } from 'react'
import { LIST_PAGE_SIZE } from '../../config/constants'
import { useKeptLoad } from '../../controllers/useKeptLoad'
import { useLoad } from '../../controllers/useLoad'
import { usePage } from '../../controllers/usePage'
import { fetchReportAuthors, fetchShiftReports } from '../../services/reportService'
import type { ShiftReport } from '../../types/shiftReport'
import type { Site } from '../../types/site'
import type { User } from '../../types/user'
import { sortReports } from './list/reportSorting'
import { useNewReports } from './list/useNewReports'
import { UNKNOWN_SITE, useReportFilters } from './list/useReportFilters'

const MAX_REPORTS = 100

export interface ReportsViewProps {
  sites: Site[]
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
  const list = useKeptLoad(
    () => fetchShiftReports(organizationId, MAX_REPORTS, from || undefined, to || undefined, query),
    [organizationId, from, to, query],
    'reports',
  )
  const authors = useLoad(async () => (organizationId ? fetchReportAuthors(organizationId) : []), [organizationId])
  const [page, setPage] = usePage(JSON.stringify(fields))
  const [selected, setSelected] = useState<ShiftReport | null>(null)
  const [tab, setTab] = useState<'report' | 'events'>('report')
  const [isSiteReportOpen, setIsSiteReportOpen] = useState(false)
  const newReports = useNewReports(organizationId, list.reload)

  // The report of the address is opened once: who closes it sees the list.
  const wantedId = useRef(initialSelectedId)
  const reports = list.data
  useEffect(() => {
    const wanted = reports?.find(({ id }) => id === wantedId.current)
    if (!wanted) return
    wantedId.current = undefined
    setSelected((current) => current ?? wanted)
  }, [reports])

  // Others correct reports while one is open here, to be mailed to the client.
  const current = reports?.find(({ id }) => id === selected?.id) ?? selected

  const names = useKnownNames(reports, sites, authors.data)
  const sorted = sortReports(reports ?? [], fields.sort)
  const firstPosition = (page - 1) * LIST_PAGE_SIZE

  return {
    list,
    filters,
    ...names,
    foundCount: sorted.length,
    /** Whether there may be older ones. */
    isCut: sorted.length >= MAX_REPORTS,
    shown: sorted.slice(firstPosition, firstPosition + LIST_PAGE_SIZE),
    firstPosition,
    page,
    setPage,
    selected: current,
    select(report: ShiftReport | null) {
      setSelected(report)
      setTab('report')
    },
    tab,
    setTab,
    replaceReport(changed: ShiftReport) {
      list.updateData((known) => known.map((report) => (report.id === changed.id ? changed : report)))
      setSelected((current) => (current?.id === changed.id ? changed : current))
    },
    newest: newReports.newest,
    dismissNewest: newReports.dismiss,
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

/** All sites and people of the organisation, and whom old reports name besides. */
function useKnownNames(reports: ShiftReport[] | undefined, sites: Site[], authors: string[] = []) {
  const [met, setMet] = useState({ sites: new Set<string>(), officers: new Set<string>() })
  useEffect(() => {
    if (!reports?.length) return
    setMet((known) => ({
      sites: new Set([...known.sites, ...reports.map(({ siteName }) => siteName || UNKNOWN_SITE)]),
      officers: new Set([...known.officers, ...reports.map(({ guardName }) => guardName).filter(Boolean)]),
    }))
  }, [reports])
  return {
    siteNames: [...new Set([...sites.map(({ name }) => name), ...met.sites])].sort(),
    officerNames: [...new Set([...authors, ...met.officers])].sort(),
  }
}
