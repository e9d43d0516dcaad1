import { Ban, Building2 } from 'lucide-react'
import { useEffect, useState } from 'react'
import { createLogger } from '../../config/logger'
import { useDebounced } from '../../controllers/useDebounced'
import { useKeptLoad } from '../../controllers/useKeptLoad'
import { useLatest } from '../../controllers/useLatest'
import { usePage } from '../../controllers/usePage'
import { useToast } from '../../providers/ToastProvider'
import { listOrganizations } from '../../services/administration/superAdminApi'
import type { OrganizationSummary } from '../../types/platform'
import { countOf } from '../../utils/countOf'
import { DESK_DATE } from '../../utils/timeOfDay'
import { Badge } from '../ui/Badge'
import { EmptyState } from '../ui/EmptyState'
import { FilterBar } from '../ui/FilterBar'
import { Pagination } from '../ui/Pagination'
import { PendingState } from '../ui/PendingState'
import { Select } from '../ui/Select'
import { Table, type TableColumn } from '../ui/Table'
import { ConsoleFrame } from './ConsoleFrame'
import { OrganizationLogo } from './OrganizationLogo'

const logger = createLogger('OrganizationsView')

const PAGE_SIZE = 20
type StatusFilter = 'all' | 'active' | 'suspended'
const STATUS_OPTIONS: { value: StatusFilter; label: string }[] = [
  { value: 'all', label: 'All Status' },
  { value: 'active', label: 'Active Only' },
  { value: 'suspended', label: 'Suspended Only' },
]

const COLUMNS: TableColumn<OrganizationSummary>[] = [
  {
    id: 'name',
    heading: 'Organization',
    width: '34%',
    cell: ({ name, logo_url, is_suspended }) => (
      <span className="flex items-center gap-3">
        <OrganizationLogo src={logo_url} className="size-7" />
        <span className="truncate font-medium">{name}</span>
        {is_suspended && (
          <Badge variant="danger" size="sm" icon={Ban}>
            SUSPENDED
          </Badge>
        )}
      </span>
    ),
  },
  { id: 'email', heading: 'Email', cell: ({ billing_email }) => billing_email || 'No email' },
  {
    id: 'members',
    heading: 'Members',
    cell: ({ userCount, adminCount, guardCount }) => (
      <>
        {userCount} users
        <span className="max-sm:hidden">
          {' '}
          ({adminCount} admin, {guardCount} guards)
        </span>
      </>
    ),
  },
  {
    id: 'created',
    heading: 'Created',
    width: '9rem',
    cell: ({ created_at }) => <span className="font-mono">{DESK_DATE.format(created_at)}</span>,
  },
]

/** All agencies of the platform. */
export function OrganizationsView({ onSelectOrg }: { onSelectOrg: (organizationId: string) => void }) {
  const toast = useToast()
  const [search, setSearch] = useState('')
  const [status, setStatus] = useState<StatusFilter>('all')
  const term = useDebounced(search)
  const [page, setPage] = usePage(term, status)
  const found = useKeptLoad(
    () =>
      listOrganizations({
        page,
        pageSize: PAGE_SIZE,
        search: term,
        ...(status !== 'all' && { statusFilter: status }),
      }),
    [page, term, status],
    'organizations',
  )

  useEffect(() => {
    if (found.error === undefined) return
    logger.error('Failed to load organizations:', found.error)
    toast.error('Load Failed', 'Unable to load organizations. Please try again.')
  }, [found.error, toast])

  const total = useLatest(found.data)?.total ?? 0
  const counts = {
    loading: 'Loading...',
    loaded: `${countOf(total, 'organization')} found`,
    failed: undefined,
  }

  return (
    <ConsoleFrame title="Organizations" description="View and manage all organizations on the platform.">
      <FilterBar
        search={search}
        onSearch={setSearch}
        searchPlaceholder="Search by name, email, or slug..."
        activeCount={status === 'all' ? 0 : 1}
        onClear={() => {
          setSearch('')
          setStatus('all')
        }}
        count={counts[found.status]}
      >
        <Select
          aria-label="Status"
          value={status}
          onChange={({ target }) => setStatus(target.value)}
          options={STATUS_OPTIONS}
        />
      </FilterBar>
      <PendingState load={found} title="Failed to load organizations" />
      {found.status === 'loaded' && (
        <Table
          label="Organizations"
          columns={COLUMNS}
          rows={found.data.organizations}
          rowKey={({ id }) => id}
          onRowClick={({ id }) => onSelectOrg(id)}
          isBusy={found.isReloading}
          empty={
            <EmptyState
              icon={Building2}
              title="No organizations found"
              description={search ? `No results for "${search}"` : 'No organizations exist yet.'}
            />
          }
        />
      )}
      <Pagination currentPage={page} totalPages={Math.ceil(total / PAGE_SIZE)} onPageChange={setPage} />
    </ConsoleFrame>
  )
}
