import { Download, RotateCw, ScrollText } from 'lucide-react'
import { useState } from 'react'
import { useLatest } from '../../../controllers/useLatest'
import { formatAuditAction, getActionSeverity } from '../../../services/administration/auditTrail'
import type { AuditLog } from '../../../types/audit'
import { formatAge } from '../../../utils/formatAge'
import { CLOCK } from '../../../utils/timeOfDay'
import { Badge } from '../../ui/Badge'
import { Button, IconButton } from '../../ui/Button'
import { DateRangeField } from '../../ui/DateField'
import { EmptyState } from '../../ui/EmptyState'
import { FilterBar } from '../../ui/FilterBar'
import { Metric, MetricStrip } from '../../ui/MetricStrip'
import { Pagination } from '../../ui/Pagination'
import { PendingState } from '../../ui/PendingState'
import { Select } from '../../ui/Select'
import { SettingsSectionHeader } from '../../ui/SettingsParts'
import { toOptions } from '../../ui/selectOptions'
import { Table, type TableColumn } from '../../ui/Table'
import { AuditLogDetails } from './AuditLogDetails'
import { AUDIT_ACTION_GROUPS, AUDIT_RESOURCE_TYPE_LABELS, formatAuditTime, SEVERITY_VARIANTS } from './auditTexts'
import { ENTRIES_PER_PAGE, useAuditLog } from './useAuditLog'

const ACTION_OPTIONS = [
  { value: '', label: 'All Actions' },
  ...AUDIT_ACTION_GROUPS.flatMap(({ key, heading, actions }) => [
    { value: `heading-${key}`, label: heading, disabled: true },
    ...actions.map((action) => ({ value: action as string, label: formatAuditAction(action) })),
  ]),
]
const RESOURCE_OPTIONS = [{ value: '', label: 'All Resources' }, ...toOptions(AUDIT_RESOURCE_TYPE_LABELS)]

const COLUMNS: TableColumn<AuditLog>[] = [
  {
    id: 'time',
    heading: 'Time',
    width: '13rem',
    onPhone: 'end',
    cell: ({ createdAt }) => (
      <time dateTime={new Date(createdAt).toISOString()}>
        <span className="sm:hidden">{formatAuditRelativeTime(createdAt)}</span>
        <span className="font-mono text-xs max-sm:hidden">{formatAuditTime(createdAt)}</span>
      </time>
    ),
  },
  {
    id: 'action',
    heading: 'Action',
    width: '12.75rem',
    onPhone: 'title',
    cell: ({ action }) => (
      <Badge size="sm" variant={SEVERITY_VARIANTS[getActionSeverity(action)] ?? 'neutral'}>
        {formatAuditAction(action)}
      </Badge>
    ),
  },
  {
    id: 'actor',
    heading: 'Actor',
    cell: ({ actorEmail, actorRole }) => (
      <>
        <span className="block truncate leading-tight as-cards:inline">{actorEmail ?? 'Automatic'}</span>{' '}
        {actorRole && (
          <span className="block text-xs leading-tight text-muted-foreground as-cards:inline">{actorRole}</span>
        )}
      </>
    ),
  },
  {
    id: 'resource',
    heading: 'Resource',
    cell: ({ resourceType, resourceName }) =>
      resourceName && `${AUDIT_RESOURCE_TYPE_LABELS[resourceType] ?? resourceType}: ${resourceName}`,
  },
]

/** What was done in the agency, and by whom. */
export function AuditLogView({ organizationId }: { organizationId: string }) {
  const audit = useAuditLog(organizationId)
  const { list, chosen, choose } = audit
  const [openId, setOpenId] = useState<string | null>(null)
  const total = useLatest(list.data)?.total ?? 0
  const stats = audit.stats.data

  return (
    <>
      <SettingsSectionHeader
        title="Audit Log"
        description="Track all administrative actions"
        actions={
          <>
            <p className="text-right text-xs text-muted-foreground max-xl:hidden">
              {audit.refreshedAt ? `Last refreshed ${CLOCK.format(audit.refreshedAt)}` : 'Not refreshed yet'}
              <br />
              Manual refresh keeps this log quiet by default
            </p>
            <IconButton icon={RotateCw} label="Refresh" isBusy={list.isReloading} onClick={audit.refresh} />
            <Button icon={Download} isBusy={audit.isExporting} onClick={audit.exportCsv}>
              Export
            </Button>
          </>
        }
      />
      {audit.stats.status !== 'failed' && (
        <MetricStrip>
          <Metric label="Actions (30 days)" value={stats?.totalActions ?? '–'} />
          <Metric label="Action Types" value={stats ? Object.keys(stats.actionsByType).length : '–'} />
          <Metric label="Active Admins" value={stats?.actionsByUser.length ?? '–'} />
        </MetricStrip>
      )}
      <FilterBar
        search={audit.search}
        onSearch={audit.setSearch}
        searchPlaceholder="Search by name or email..."
        activeCount={audit.activeCount}
        onClear={audit.clear}
        clearLabel="Clear all filters"
        foundCount={total}
      >
        <Select
          aria-label="Action Type"
          value={chosen.action}
          onChange={({ target }) => choose({ action: target.value })}
          options={ACTION_OPTIONS}
        />
        <Select
          aria-label="Resource Type"
          value={chosen.resourceType}
          onChange={({ target }) => choose({ resourceType: target.value })}
          options={RESOURCE_OPTIONS}
        />
        <DateRangeField label="Date" value={chosen} onChange={({ from, to }) => choose({ from, to })} />
      </FilterBar>
      <PendingState load={list} />
      {list.status === 'loaded' && (
        <Table
          label="Audit log"
          columns={COLUMNS}
          rows={list.data.logs}
          rowKey={({ id }) => id}
          isBusy={list.isReloading}
          onRowClick={({ id }) => setOpenId(id === openId ? null : id)}
          details={(entry) => entry.id === openId && <AuditLogDetails entry={entry} />}
          empty={
            <EmptyState
              icon={ScrollText}
              title="No audit logs found"
              description="Adjust your filters or wait for activity"
            />
          }
        />
      )}
      <Pagination
        currentPage={audit.page}
        totalPages={Math.ceil(total / ENTRIES_PER_PAGE)}
        onPageChange={audit.setPage}
      />
    </>
  )
}

function formatAuditRelativeTime(time: number): string {
  return formatAge(time, {
    formatDate: (date) =>
      date.toLocaleDateString('en-US', {
        month: 'short',
        day: 'numeric',
        year: date.getFullYear() === new Date().getFullYear() ? undefined : 'numeric',
      }),
  })
}
