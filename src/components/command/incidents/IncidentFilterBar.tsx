import { IncidentSeverity } from '../../../types/log'
import type { ListedSite } from '../../../types/site'
import { type User, UserRole } from '../../../types/user'
import { countOf } from '../../../utils/countOf'
import { nameSitesApart } from '../../../utils/siteNames'
import { FilterBar } from '../../ui/FilterBar'
import { INCIDENT_CATEGORY_STYLES } from '../../ui/incidentStyles'
import { Select } from '../../ui/Select'
import { INCIDENT_DATE_RANGE_OPTIONS } from './incidentDates'
import type { useIncidentFilters } from './useIncidentFilters'

const SEVERITIES = [
  { value: '' as const, label: 'All Severity' },
  { value: IncidentSeverity.CRITICAL, label: 'Critical' },
  { value: IncidentSeverity.HIGH, label: 'High' },
  { value: IncidentSeverity.MEDIUM, label: 'Medium' },
  { value: IncidentSeverity.LOW, label: 'Low' },
]
const CATEGORIES = [
  { value: '' as const, label: 'All Categories' },
  ...(['SECURITY', 'MEDICAL', 'FIRE', 'MAINTENANCE', 'SAFETY', 'OTHER'] as const).map((value) => ({
    value,
    label: INCIDENT_CATEGORY_STYLES[value].label,
  })),
]

interface IncidentFilterBarProps {
  filters: ReturnType<typeof useIncidentFilters>
  sites: ListedSite[]
  officers: User[]
  foundCount: number
  onClear: () => void
}

export function IncidentFilterBar({ filters, sites, officers, foundCount, onClear }: IncidentFilterBarProps) {
  const { choices, choose, activeCount } = filters
  const guards = officers.filter(({ role }) => role === UserRole.GUARD)
  const list = (all: string, records: { id: string; name: string }[]) => [
    { value: '', label: all },
    ...records.map(({ id, name }) => ({ value: id, label: name })),
  ]
  return (
    <FilterBar
      search={filters.search}
      onSearch={filters.setSearch}
      searchPlaceholder="Search incidents..."
      activeCount={activeCount}
      onClear={onClear}
      clearLabel="Clear All"
      count={activeCount > 0 ? `${countOf(foundCount, 'incident')} found` : ''}
    >
      <Select
        id="date-range-filter"
        aria-label="Date range"
        size="sm"
        className="w-36!"
        value={choices.dateRange}
        options={[...INCIDENT_DATE_RANGE_OPTIONS]}
        onChange={({ target }) => choose({ dateRange: target.value })}
      />
      <Select
        id="site-filter"
        aria-label="Site"
        size="sm"
        className="w-36!"
        value={choices.siteId}
        options={list('All Sites', nameSitesApart(sites))}
        onChange={({ target }) => choose({ siteId: target.value })}
      />
      <Select
        id="severity-filter"
        aria-label="Severity"
        size="sm"
        className="w-34!"
        value={choices.severity}
        options={SEVERITIES}
        onChange={({ target }) => choose({ severity: target.value })}
      />
      <Select
        id="category-filter"
        aria-label="Category"
        size="sm"
        className="w-38!"
        value={choices.category}
        options={CATEGORIES}
        onChange={({ target }) => choose({ category: target.value })}
      />
      <Select
        id="guard-filter"
        aria-label="Officer"
        size="sm"
        className="w-36!"
        value={choices.guardId}
        options={list('All Officers', guards)}
        onChange={({ target }) => choose({ guardId: target.value })}
      />
    </FilterBar>
  )
}
