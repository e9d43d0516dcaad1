import { useEffect, useState } from 'react'
import type { IncidentFilters } from '../../../types/incident'
import type { IncidentCategory, IncidentSeverity } from '../../../types/log'
import { getIncidentDateRange, type IncidentDateRange } from './incidentDates'

const SEARCH_DELAY_MS = 300

/** Empty texts stand for all. */
export interface IncidentChoices {
  dateRange: IncidentDateRange
  siteId: string
  severity: IncidentSeverity | ''
  category: IncidentCategory | ''
  guardId: string
}
const ALL: IncidentChoices = { dateRange: '30d', siteId: '', severity: '', category: '', guardId: '' }

/** What narrows the log. The search takes effect once the typing pauses. */
export function useIncidentFilters() {
  const [choices, setChoices] = useState(ALL)
  const [search, setSearch] = useState('')
  const [searchQuery, setSearchQuery] = useState('')

  useEffect(() => {
    const timer = setTimeout(() => setSearchQuery(search), SEARCH_DELAY_MS)
    return () => clearTimeout(timer)
  }, [search])

  const changed = Object.entries(choices).filter(
    ([name, choice]) => choice !== ALL[name as keyof IncidentChoices] && choice !== 'all',
  )
  return {
    choices,
    choose: (choice: Partial<IncidentChoices>) => setChoices((chosen) => ({ ...chosen, ...choice })),
    search,
    setSearch(text: string) {
      setSearch(text)
      // Whoever looks for words has something old in mind.
      if (!search && choices.dateRange === ALL.dateRange) setChoices({ ...choices, dateRange: 'all' })
    },
    searchQuery,
    activeCount: changed.length + (searchQuery ? 1 : 0),
    clear() {
      setChoices(ALL)
      setSearch('')
      setSearchQuery('')
    },
  }
}

/** Worked out for every load: a range that ends today must not end at yesterday's midnight. */
export function toIncidentFilters(choices: IncidentChoices, searchQuery: string): IncidentFilters {
  const { dateRange, siteId, guardId, severity, category } = choices
  return {
    dateRange: getIncidentDateRange(dateRange),
    siteId: siteId || undefined,
    guardId: guardId || undefined,
    severity: severity ? [severity] : undefined,
    category: category ? [category] : undefined,
    searchQuery: searchQuery || undefined,
  }
}
