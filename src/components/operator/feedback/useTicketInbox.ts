import { useEffect, useEffectEvent, useState } from 'react'
import { createLogger } from '../../../config/logger'
import { useDebounced } from '../../../controllers/useDebounced'
import { useKeptLoad } from '../../../controllers/useKeptLoad'
import { useLoad } from '../../../controllers/useLoad'
import { usePage } from '../../../controllers/usePage'
import { usePageVisibility } from '../../../controllers/usePageVisibility'
import { createPerUser } from '../../../services/backend/perUser'
import { fetchFeedbackTicketById, fetchFeedbackTickets, getFeedbackStats } from '../../../services/feedbackService'
import type {
  FeedbackPriority,
  FeedbackResponse,
  FeedbackStatus,
  FeedbackTicket,
  FeedbackType,
} from '../../../types/feedback'

const logger = createLogger('FeedbackManagementView')

export const TICKETS_PER_PAGE = 20
/** The inbox may stand on a second screen all day. */
const REFRESH_INTERVAL_MS = 60_000
const NEWS =
  'Nothing was sent or changed yet: meanwhile, this ticket has got an answer or another status. Press again if you still want to.'
const NO_FILTERS = {
  status: '' as FeedbackStatus | '',
  type: '' as FeedbackType | '',
  priority: '' as FeedbackPriority | '',
}
export type TicketFilters = typeof NO_FILTERS

/** An answer that is being written, with the id under which it will be stored. */
export interface Draft {
  id: string
  text: string
}

/** Unsent answers by ticket: looking up another ticket in between costs nothing. */
export const getDrafts = createPerUser(() => new Map<string, Draft>())

export type TicketInbox = ReturnType<typeof useTicketInbox>

export function useTicketInbox() {
  const [search, setSearch] = useState('')
  const [filters, setFilters] = useState(NO_FILTERS)
  const [selected, setSelected] = useState<FeedbackTicket | null>(null)
  const term = useDebounced(search)
  const { status, type, priority } = filters
  const [page, setPage] = usePage(term, status, type, priority)

  const list = useKeptLoad(
    () =>
      fetchFeedbackTickets(
        {
          search: term,
          status: status || undefined,
          type: type || undefined,
          priority: priority || undefined,
        },
        page,
        TICKETS_PER_PAGE,
      ),
    [term, status, type, priority, page],
    'tickets',
  )
  const stats = useLoad(getFeedbackStats, [])
  useEffect(() => {
    if (list.error !== undefined) logger.error('Failed to load feedback tickets', list.error)
  }, [list.error])
  useEffect(() => {
    if (stats.error !== undefined) logger.error('Failed to load feedback stats', stats.error)
  }, [stats.error])

  function showTicket(id: string, change: (ticket: FeedbackTicket) => FeedbackTicket) {
    const apply = (ticket: FeedbackTicket) => (ticket.id === id ? change(ticket) : ticket)
    list.updateData((data) => ({ ...data, tickets: data.tickets.map(apply) }))
    setSelected((ticket) => ticket && apply(ticket))
  }

  /** Shows a stored change in the list and in the open ticket. */
  function changeTicket(id: string, change: (ticket: FeedbackTicket) => FeedbackTicket) {
    showTicket(id, change)
    void stats.reload()
  }

  /** Another operator may have answered the ticket since it was loaded. */
  async function refreshTicket(id: string) {
    try {
      const stored = await fetchFeedbackTicketById(id)
      if (stored) showTicket(id, () => stored)
    } catch (error) {
      logger.warn('Failed to refresh the open ticket', error)
    }
  }

  const isPageVisible = usePageVisibility()
  const refreshAll = useEffectEvent(() => {
    if (list.data) {
      void list.reload()
      void stats.reload()
    }
    // Nothing changes unnoticed above a begun answer: `expectNoNews` tells before it goes out.
    if (selected && !getDrafts().has(selected.id)) void refreshTicket(selected.id)
  })
  useEffect(() => {
    if (!isPageVisible) return
    refreshAll()
    const timer = setInterval(() => refreshAll(), REFRESH_INTERVAL_MS)
    return () => clearInterval(timer)
  }, [isPageVisible])

  /**
   * Stops who would answer or move a ticket without knowing what a colleague has done to it, and shows that. Resolves to the
   * answer that is about to be sent where it is stored already: the line may have broken after that.
   */
  async function expectNoNews(
    { id, status, responses }: FeedbackTicket,
    answerId?: string,
  ): Promise<FeedbackResponse | undefined> {
    const stored = await fetchFeedbackTicketById(id)
    if (!stored) return
    const known = [answerId, ...responses.map((response) => response.id)]
    if (stored.status === status && stored.responses.every((response) => known.includes(response.id))) {
      return stored.responses.find((response) => response.id === answerId)
    }
    changeTicket(id, () => stored)
    throw new Error(NEWS)
  }

  return {
    ...{ search, setSearch, filters, page, setPage, list, stats, selected, changeTicket, refreshTicket, expectNoNews },
    select(ticket: FeedbackTicket | null) {
      setSelected(ticket)
      if (ticket) void refreshTicket(ticket.id)
    },
    setFilter: (change: Partial<TicketFilters>) => setFilters({ ...filters, ...change }),
    clearFilters() {
      setSearch('')
      setFilters(NO_FILTERS)
    },
    activeCount: Object.values(filters).filter(Boolean).length,
    reload() {
      void list.reload()
      void stats.reload()
      if (selected) void refreshTicket(selected.id)
    },
  }
}
