import { Building2, Plus } from 'lucide-react'
import { useData } from '../../providers/DataProvider'
import type { ListedSite } from '../../types/site'
import { countOf } from '../../utils/countOf'
import { Badge } from '../ui/Badge'
import { Button, IconButton } from '../ui/Button'
import { EmptyState } from '../ui/EmptyState'
import { FailedState } from '../ui/FailedState'
import { FilterBar } from '../ui/FilterBar'
import { List, ListRow } from '../ui/ListRow'
import { Pagination } from '../ui/Pagination'
import { Select } from '../ui/Select'
import { SkeletonSiteCard } from '../ui/Skeleton'
import { ListPanel, type ViewSwitch } from './ListPanel'
import { PAGE_SIZE_OPTIONS, SCAN_MODE_FILTER_OPTIONS, SITE_SORT_OPTIONS } from './siteList'
import type { SiteList } from './useSiteList'

interface SiteListPanelProps extends ViewSwitch {
  list: SiteList
  clientNames: string[]
  clientCount?: number
  selectedSiteId?: string
  onSelectSite: (siteId: string) => void
  onAddSite: () => void
}

export function SiteListPanel({ list, clientNames, clientCount, selectedSiteId, ...props }: SiteListPanelProps) {
  const { query, changeQuery, foundCount, page, pageSize } = list
  const { sites, loadingState, loadError, refreshData } = useData()
  // An operator without an agency has none to load.
  const isUnknown = sites.length === 0 && (loadingState === 'loading' || loadingState === 'error')
  const isOwnOnly = query.organizationId !== null
  const offersFirst = !isUnknown && foundCount === 0 && !query.search
  const activeCount = [query.client !== 'ALL', query.scanMode !== 'ALL'].filter(Boolean).length
  const select = { size: 'sm', className: 'min-w-32 flex-1' } as const

  return (
    <ListPanel
      {...props}
      title="Sites"
      titleOnPhone="Deployments"
      count={isUnknown ? '' : countOf(foundCount, 'site')}
      siteCount={isUnknown ? undefined : foundCount}
      clientCount={clientCount}
      toolbar={
        <FilterBar
          isInPane
          search={query.search}
          onSearch={(search) => changeQuery({ search })}
          searchPlaceholder="Search sites..."
          action={
            <IconButton
              variant={offersFirst ? 'outline' : 'primary'}
              icon={Plus}
              label="Add New Site"
              onClick={props.onAddSite}
            />
          }
          activeCount={activeCount}
          onClear={() => changeQuery({ search: '', client: 'ALL', scanMode: 'ALL' })}
        >
          <Select
            {...select}
            title="Sort by"
            value={query.sort}
            options={SITE_SORT_OPTIONS}
            onChange={({ target }) => changeQuery({ sort: target.value })}
          />
          {list.ownOrganization && (
            <Button
              size="sm"
              title="Organization"
              onClick={() => changeQuery({ organizationId: isOwnOnly ? null : list.ownOrganization })}
            >
              {isOwnOnly ? 'My Org' : 'All Orgs'}
            </Button>
          )}
          <Select
            {...select}
            title="Client"
            value={query.client}
            options={[
              { value: 'ALL', label: 'All Clients' },
              ...clientNames.map((name) => ({ value: name, label: name })),
            ]}
            onChange={({ target }) => changeQuery({ client: target.value })}
          />
          <Select
            {...select}
            title="Scan mode"
            value={query.scanMode}
            options={SCAN_MODE_FILTER_OPTIONS}
            onChange={({ target }) => changeQuery({ scanMode: target.value })}
          />
        </FilterBar>
      }
      footer={
        foundCount > 0 && (
          <>
            <div className="flex items-center justify-between gap-3 text-sm text-muted-foreground">
              <span className="font-mono">
                {Math.min((page - 1) * pageSize + 1, foundCount)} - {Math.min(page * pageSize, foundCount)} of{' '}
                {foundCount}
              </span>
              <Select
                size="sm"
                title="Sites per page"
                className="w-20!"
                dropDirection="top"
                value={String(pageSize)}
                options={PAGE_SIZE_OPTIONS}
                onChange={({ target }) => list.setPageSize(Number(target.value))}
              />
            </div>
            <Pagination currentPage={page} totalPages={list.pageCount} onPageChange={list.setPage} />
          </>
        )
      }
    >
      {isUnknown ? (
        loadingState === 'error' ? (
          <FailedState error={loadError} message="Unable to load sites. Please try again." onRetry={refreshData} />
        ) : (
          <div className="space-y-2 p-4">
            {[0, 60, 120, 180, 240, 300].map((delay) => (
              <SkeletonSiteCard key={delay} delay={delay} />
            ))}
          </div>
        )
      ) : foundCount === 0 ? (
        <NoSites search={query.search} onAddSite={props.onAddSite} />
      ) : (
        <List>
          {list.shown.map((site) => (
            <SiteRow
              key={site.id}
              site={site}
              isSelected={site.id === selectedSiteId}
              onSelect={() => props.onSelectSite(site.id)}
            />
          ))}
        </List>
      )}
    </ListPanel>
  )
}

function SiteRow({ site, isSelected, onSelect }: { site: ListedSite; isSelected: boolean; onSelect: () => void }) {
  return (
    <ListRow
      title={site.name}
      description={site.clientName}
      isSelected={isSelected}
      onClick={onSelect}
      trailing={
        <span className="flex gap-1">
          <Badge size="sm" className="normal-case!">
            {site.checkpoints.length} CPs
          </Badge>
          {site.patrolScanRequired && (
            <Badge size="sm" variant="info">
              SCAN
            </Badge>
          )}
        </span>
      }
    />
  )
}

function NoSites({ search, onAddSite }: { search: string; onAddSite: () => void }) {
  return search ? (
    <EmptyState icon={Building2} title="No sites found" description={`No sites match "${search}".`} />
  ) : (
    <EmptyState
      icon={Building2}
      title="No sites found"
      description="Get started by adding your first site."
      actionLabel="Add New Site"
      onAction={onAddSite}
    />
  )
}
