import { useMemo, useState } from 'react'
import { useDebounced } from '../../../controllers/useDebounced'
import type { ShiftReportFilters } from '../../../services/reportService'
import type { ShiftReportStatus } from '../../../types/shiftReport'
import type { ReportSort } from './reportSorting'

export const ALL = 'ALL'
/** Stands for reports without a site. */
export const NO_SITE = 'NONE'

const NOTHING = { search: '', from: '', to: '', status: ALL as ShiftReportStatus | typeof ALL, site: ALL, officer: ALL }

/** What the administrator looks for. The backend narrows the list, so that it finds old reports too. */
export function useReportFilters() {
  const [fields, setFields] = useState({ ...NOTHING, sort: 'date_desc' as ReportSort })
  const { status, site, officer } = fields
  // A year typed by hand passes through "0002".
  const search = useDebounced(fields.search.trim())
  const from = useDebounced(fields.from)
  const to = useDebounced(fields.to)
  const hasDates = Boolean(fields.from || fields.to)
  const query = useMemo<ShiftReportFilters>(
    () => ({
      search,
      status: status === ALL ? undefined : status,
      siteId: site === ALL ? undefined : site === NO_SITE ? null : site,
      guardId: officer === ALL ? undefined : officer,
    }),
    [search, status, site, officer],
  )
  return {
    fields,
    change: (changes: Partial<typeof fields>) => setFields((previous) => ({ ...previous, ...changes })),
    /** The search and the order stay. */
    clearFilters: () => setFields(({ search, sort }) => ({ ...NOTHING, search, sort })),
    activeCount: [status !== ALL, site !== ALL, officer !== ALL, hasDates].filter(Boolean).length,
    from,
    to,
    query,
    /** Whether an empty list may be due to what was typed. */
    hasSearchOrDates: fields.search.trim() !== '' || hasDates,
  }
}

export type ReportFilters = ReturnType<typeof useReportFilters>
