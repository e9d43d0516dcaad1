import { Button } from '../../ui/Button'
import { DateRangeField } from '../../ui/DateField'
import { FilterBar } from '../../ui/FilterBar'
import { Select } from '../../ui/Select'
import type { SelectOption } from '../../ui/selectOptions'
import { ALL, type ReportFilters } from './useReportFilters'

const STATUSES = [
  { value: ALL, label: 'All Statuses' },
  { value: 'COMPLETED', label: 'Completed' },
  { value: 'PENDING', label: 'Pending' },
  { value: 'INCIDENT_REVIEW', label: 'Incident Review' },
] as const
const ORDERS = [
  { value: 'date_desc', label: 'Newest First' },
  { value: 'date_asc', label: 'Oldest First' },
  { value: 'duration_desc', label: 'Longest Duration' },
  { value: 'score_desc', label: 'Highest Score' },
] as const

interface ReportFilterBarProps {
  filters: ReportFilters
  sites: SelectOption[]
  officers: SelectOption[]
  foundCount: number | null
}

export function ReportFilterBar({ filters, sites, officers, foundCount }: ReportFilterBarProps) {
  const { fields, change, activeCount } = filters
  // Beside the search there is no room for one of this width: they stand in pairs below it.
  const select = { size: 'sm', className: 'min-w-36 flex-1' } as const
  return (
    <FilterBar
      isInPane
      search={fields.search}
      onSearch={(search) => change({ search })}
      searchPlaceholder="Search reports..."
      activeCount={activeCount}
      onClear={() => (activeCount > 0 ? filters.clearFilters() : change({ search: '' }))}
      clearLabel={activeCount > 0 ? 'Clear all filters' : 'Clear'}
      foundCount={foundCount}
    >
      <Select
        {...select}
        title="Status"
        value={fields.status}
        options={[...STATUSES]}
        onChange={({ target }) => change({ status: target.value })}
      />
      <Select
        {...select}
        title="Sort by"
        value={fields.sort}
        options={[...ORDERS]}
        onChange={({ target }) => change({ sort: target.value })}
      />
      <Select
        {...select}
        title="Site"
        value={fields.site}
        options={[{ value: ALL, label: 'All Sites' }, ...sites]}
        onChange={({ target }) => change({ site: target.value })}
      />
      <Select
        {...select}
        title="Officer"
        value={fields.officer}
        options={[{ value: ALL, label: 'All Officers' }, ...officers]}
        onChange={({ target }) => change({ officer: target.value })}
      />
      <div className="flex w-full flex-wrap items-center gap-1">
        <DateRangeField
          label="Date Range"
          value={{ from: fields.from, to: fields.to }}
          onChange={(range) => change(range)}
          className="min-w-[min(100%,15rem)] flex-1"
        />
        {(fields.from || fields.to) && (
          <Button variant="ghost" size="sm" onClick={() => change({ from: '', to: '' })}>
            Clear
          </Button>
        )}
      </div>
    </FilterBar>
  )
}
