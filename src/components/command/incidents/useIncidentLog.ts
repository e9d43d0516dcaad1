import { useEffect, useMemo, useRef, useState } from 'react'
import { useAction } from '../../../controllers/useAction'
import { useKeptLoad } from '../../../controllers/useKeptLoad'
import { ofAgency, useLiveList } from '../../../controllers/useLiveList'
import { useLoad } from '../../../controllers/useLoad'
import { useData } from '../../../providers/DataProvider'
import {
  fetchIncidentById,
  fetchIncidents,
  INCIDENT_PAGE_SIZE,
  setIncidentReviewed,
} from '../../../services/incidentService'
import type { IncidentRecord } from '../../../types/incident'
import { LogEntryType } from '../../../types/log'
import type { RowChange } from '../../../types/rowChange'
import type { ListedSite } from '../../../types/site'
import type { User } from '../../../types/user'
import { NetworkError } from '../../../utils/errors'
import { followRow } from '../../../utils/followRow'
import { type IncidentRow, matchesFilters, mergeIncidentLists, toIncidentRecord } from '../../../utils/incidents'
import { toIncidentFilters, useIncidentFilters } from './useIncidentFilters'

interface IncidentList {
  /** Newest first. */
  incidents: IncidentRecord[]
  foundCount: number
  syncedAt: number
}

interface LiveEntry extends IncidentRow {
  type: LogEntryType
  user_id: string
  site_id: string | null
}

/** The incidents of the agency: pages, what arrives meanwhile, the one that a link names, and their reviews. */
export function useIncidentLog(user: User, sites: ListedSite[], linkedId: string | undefined) {
  const organizationId = user.organizationId ?? ''
  const { users } = useData()
  const filters = useIncidentFilters()
  const { choices, searchQuery } = filters
  const inputs = JSON.stringify([organizationId, choices, searchQuery])
  /** A reload must not take pages away that somebody is reading. */
  const shown = useRef({ inputs, count: 0 })

  const log = useKeptLoad(
    async (): Promise<IncidentList> => {
      // The client would try for a while.
      if (!navigator.onLine) throw new NetworkError()
      const isReload = shown.current.inputs === inputs
      const count = Math.max(INCIDENT_PAGE_SIZE, isReload ? shown.current.count : 0)
      const page = await fetchIncidents(organizationId, toIncidentFilters(choices, searchQuery), 0, count)
      return { incidents: mergeIncidentLists([], page.incidents), foundCount: page.totalCount, syncedAt: Date.now() }
    },
    [inputs, organizationId, choices, searchQuery],
    'incidents',
  )
  const { data, reload, updateData } = log
  useEffect(() => {
    shown.current = { inputs, count: data?.incidents.length ?? 0 }
  }, [inputs, data])

  const more = useAction(
    async () => {
      const offset = data?.incidents.length ?? 0
      const page = await fetchIncidents(organizationId, toIncidentFilters(choices, searchQuery), offset)
      // Other filters may be in force by now.
      if (shown.current.inputs !== inputs) return
      updateData(({ incidents }) => ({
        incidents: mergeIncidentLists(incidents, page.incidents),
        foundCount: page.totalCount,
        syncedAt: Date.now(),
      }))
    },
    { title: 'Load Failed' },
  )

  const linked = useLoad(
    async () => (linkedId && organizationId ? fetchIncidentById(organizationId, linkedId) : null),
    [organizationId, linkedId],
  )

  function toIncident(row: LiveEntry, known: IncidentRecord | undefined): IncidentRecord {
    const site = sites.find(({ id }) => id === row.site_id)
    const origin = {
      guardId: row.user_id,
      guardName: known?.guardName ?? users.find(({ id }) => id === row.user_id)?.name,
      siteId: row.site_id,
      siteName: known?.siteName ?? site?.name,
      siteAddress: known?.siteAddress ?? site?.address,
    }
    // Live rows come without what was noted since.
    return { ...toIncidentRecord(row, origin), copyIds: known?.copyIds, laterNotes: known?.laterNotes }
  }
  function followLog(listed: IncidentRecord[], change: RowChange<LiveEntry>): IncidentRecord[] {
    return followRow(listed, change, (row, known, isNew) => {
      if (row.type !== LogEntryType.INCIDENT || !(known || isNew)) return null
      const incident = toIncident(row, known)
      return matchesFilters(incident, toIncidentFilters(choices, searchQuery)) ? incident : null
    })
  }
  /** Of a call from a bad line, the alert arrives before the incident. */
  function followLinked(incident: IncidentRecord | null, change: RowChange<LiveEntry>): IncidentRecord | null {
    const listed = incident ? [incident] : []
    return followRow(listed, change, (row, known) => (row.id === linkedId ? toIncident(row, known) : null))[0] ?? null
  }
  const live = useLiveList<LiveEntry>(ofAgency(organizationId, 'incident_log_realtime', 'log_entries'), {
    list: log,
    reload: () => Promise.all([reload(), linked.reload()]),
    receive(changes) {
      updateData((list) => {
        const followed = changes.reduce(followLog, list.incidents)
        if (followed === list.incidents) return list
        const incidents = mergeIncidentLists([], followed)
        const addedCount = incidents.length - list.incidents.length
        return { incidents, foundCount: list.foundCount + addedCount, syncedAt: Date.now() }
      })
      linked.updateData((incident) => changes.reduce(followLinked, incident))
    },
  })

  const [chosenId, setChosenId] = useState(linkedId)
  useEffect(() => setChosenId(linkedId), [linkedId])

  async function review(id: string, isReviewed: boolean) {
    const ids = [id, ...(incidents.find((incident) => incident.id === id)?.copyIds ?? [])]
    await Promise.all(ids.map((one) => setIncidentReviewed(one, user.id, user.name, isReviewed)))
    const marks = isReviewed
      ? { reviewed: true, reviewedAt: Date.now(), reviewedBy: user.id, reviewedByName: user.name }
      : { reviewed: false, reviewedAt: undefined, reviewedBy: undefined, reviewedByName: undefined }
    const mark = (incident: IncidentRecord) => (ids.includes(incident.id) ? { ...incident, ...marks } : incident)
    updateData((list) => ({ ...list, incidents: list.incidents.map(mark) }))
    linked.updateData((incident) => incident && mark(incident))
  }

  // The incident of a link may lie behind many pages; once somebody filters, it is one like all others.
  const linkedIncident = filters.activeCount === 0 ? linked.data : null
  const incidents = useMemo(() => {
    const loaded = data?.incidents ?? []
    return linkedIncident ? mergeIncidentLists(loaded, [linkedIncident]) : loaded
  }, [data, linkedIncident])
  // A link may name a copy of what is listed.
  const selectedId = incidents.find(({ copyIds }) => chosenId && copyIds?.includes(chosenId))?.id ?? chosenId
  // One from before the shown days is not among those that were counted.
  const isUncounted = linkedIncident && !matchesFilters(linkedIncident, toIncidentFilters(choices, searchQuery))

  return {
    log,
    incidents,
    foundCount: Math.max((data?.foundCount ?? 0) + (isUncounted ? 1 : 0), incidents.length),
    linked,
    filters,
    isPageVisible: live.isPageVisible,
    /** Whether changes arrive by themselves. */
    isLive: live.isPageVisible && live.status !== 'error',
    officers: users,
    loadMore: more.run,
    isLoadingMore: more.isBusy,
    selectedId,
    toggle: (id: string) => setChosenId(selectedId === id ? undefined : id),
    review,
  }
}
