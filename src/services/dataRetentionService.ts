import { DAY_MS } from '../config/constants'
import { createLogger } from '../config/logger'
import type { AuditChanges } from '../types/audit'
import type { DataRetentionJob, DataRetentionSettings, DataStatistics } from '../types/dataRetention'
import { getErrorMessage } from '../utils/errors'
import { toMilliseconds } from '../utils/storedTime'
import { logAuditEvent } from './auditService'
import { expectChange, logFailure, readAnswer, readCount, retryChange } from './backend/backendAnswers'
import { backendClient, requireBackendClient } from './backendClient'

const logger = createLogger('DataRetentionService')

const MAX_JOBS = 100

/** As the organisation's row keeps them, written whole. */
interface StoredSettings {
  enabled?: boolean | null
  log_entries_days?: number | null
  location_pings_days?: number | null
  shift_reports_days?: number | null
  audit_logs_days?: number | null
  auto_delete?: boolean | null
  archive_before_delete?: boolean | null
  last_cleanup_at?: string | null
  gdpr_compliant?: boolean | null
  ccpa_compliant?: boolean | null
}

interface RetentionJobRow {
  id: string
  organization_id: string
  job_type: string
  status: DataRetentionJob['status']
  started_at: string | null
  completed_at: string | null
  records_processed: number | null
  records_deleted: number | null
  records_archived: number | null
  retention_settings: StoredSettings | null
  error_message: string | null
  requested_by: string | null
  request_type: string | null
  affected_user_id: string | null
  created_at: string
}

interface CleanupCounts {
  logEntriesDeleted: number
  locationPingsDeleted: number
}

export function getDefaultRetentionSettings(): DataRetentionSettings {
  return toSettings(null)
}

/** The organisation's policy; the defaults where none is stored or it cannot be read. */
export async function getDataRetentionSettings(organizationId: string): Promise<DataRetentionSettings> {
  if (!backendClient) return getDefaultRetentionSettings()
  return readSettings(organizationId).catch(getDefaultRetentionSettings)
}

export async function updateDataRetentionSettings(
  organizationId: string,
  changes: { [Field in keyof DataRetentionSettings]?: DataRetentionSettings[Field] | null },
  adminId: string,
): Promise<void> {
  const organizations = requireBackendClient().from('organizations')
  logger.info('Updating data retention settings', { organizationId, adminId })
  try {
    // A failed read must not pass for the defaults here: they would replace what is stored.
    const current = await readSettings(organizationId)
    const stored: StoredSettings = {
      enabled: changes.enabled ?? current.enabled,
      log_entries_days: changes.logEntriesDays ?? current.logEntriesDays,
      location_pings_days: changes.locationPingsDays ?? current.locationPingsDays,
      shift_reports_days: changes.shiftReportsDays ?? current.shiftReportsDays,
      audit_logs_days: changes.auditLogsDays ?? current.auditLogsDays,
      auto_delete: changes.autoDelete ?? current.autoDelete,
      archive_before_delete: changes.archiveBeforeDelete ?? current.archiveBeforeDelete,
      last_cleanup_at: current.lastCleanupAt,
      gdpr_compliant: changes.gdprCompliant ?? current.gdprCompliant,
      ccpa_compliant: changes.ccpaCompliant ?? current.ccpaCompliant,
    }
    // Without an answer the change might stand without its entry in the audit trail.
    await retryChange(() =>
      expectChange(
        organizations.update({ data_retention_settings: stored }, { count: 'exact' }).eq('id', organizationId),
      ),
    )
    await logAuditEvent({
      organizationId,
      actorId: adminId,
      action: 'data_retention_policy_changed',
      resourceType: 'data_retention_settings',
      changes: diffRetentionSettings(current, changes),
    })
    logger.info('Data retention settings updated successfully')
  } catch (error) {
    logger.error('Failed to update retention settings', error)
    throw error
  }
}

/** Removes what is older than the policy allows, and keeps a record of the run. */
export async function runDataCleanup(organizationId: string, requestedBy?: string): Promise<CleanupCounts> {
  const client = requireBackendClient()
  const jobId = await createJob(
    {
      organization_id: organizationId,
      job_type: 'cleanup',
      status: 'running',
      started_at: new Date().toISOString(),
      requested_by: requestedBy,
    },
    'Error creating retention job:',
  )
  const finishJob = (values: Partial<RetentionJobRow>) =>
    client
      .from('data_retention_jobs')
      .update({ ...values, completed_at: new Date().toISOString() })
      .eq('id', jobId)
  try {
    const [counts] = await readAnswer<{ log_entries_deleted: number; location_pings_deleted: number }[]>(
      client.rpc('cleanup_old_data', { p_organization_id: organizationId }),
    )
    const logEntriesDeleted = counts?.log_entries_deleted ?? 0
    const locationPingsDeleted = counts?.location_pings_deleted ?? 0
    // The data are gone: trouble with the record must not report the cleanup as failed.
    await finishJob({ status: 'completed', records_deleted: logEntriesDeleted + locationPingsDeleted })
    if (requestedBy) {
      await logAuditEvent({
        organizationId,
        actorId: requestedBy,
        action: 'bulk_delete',
        resourceType: 'data_cleanup',
        metadata: { logEntriesDeleted, locationPingsDeleted },
      })
    }
    return { logEntriesDeleted, locationPingsDeleted }
  } catch (error) {
    await finishJob({ status: 'failed', error_message: getErrorMessage(error, 'Unknown error') })
    throw error
  }
}

/** Newest first. */
export async function getRetentionJobs(organizationId: string, limit = 20): Promise<DataRetentionJob[]> {
  const rowLimit = Math.min(Math.max(Math.floor(limit) || 1, 1), MAX_JOBS)
  const newest = requireBackendClient()
    .from('data_retention_jobs')
    .select('*')
    .eq('organization_id', organizationId)
    .order('created_at', { ascending: false })
    .limit(rowLimit)
  const rows = await logFailure(logger, 'Error fetching retention jobs:', readAnswer<RetentionJobRow[]>(newest))
  if (rows.length === rowLimit) {
    logger.warn('Retention job history hit safety limit', { organizationId, limit: rowLimit })
  }
  return rows.map(mapRetentionJobRow)
}

/** How much is stored, and how much of it is old. */
export async function getDataStatistics(organizationId: string): Promise<DataStatistics> {
  const client = backendClient
  const countRows = async (table: string, timeColumn: string, ages: [number, number]) => {
    if (!client) return [0, 0, 0] as const
    const countAll = () =>
      client.from(table).select('*', { count: 'exact', head: true }).eq('organization_id', organizationId)
    const countOlderThan = (days: number) =>
      readCount(countAll().lt(timeColumn, new Date(Date.now() - days * DAY_MS).toISOString()))
    return Promise.all([readCount(countAll()), countOlderThan(ages[0]), countOlderThan(ages[1])])
  }
  const logEntries = await countRows('log_entries', 'timestamp', [30, 90])
  const locationPings = await countRows('guard_paths', 'timestamp', [30, 90])
  const shiftReports = await countRows('shift_reports', 'created_at', [90, 365])
  return {
    logEntries: { total: logEntries[0], olderThan30Days: logEntries[1], olderThan90Days: logEntries[2] },
    locationPings: { total: locationPings[0], olderThan30Days: locationPings[1], olderThan90Days: locationPings[2] },
    shiftReports: { total: shiftReports[0], olderThan90Days: shiftReports[1], olderThan365Days: shiftReports[2] },
  }
}

/** Records that somebody asks for a person's data to be deleted; resolves to the id of the request. */
export async function submitDataDeletionRequest(
  organizationId: string,
  requestedBy: string,
  jobType: string,
  affectedUserId: string,
): Promise<string> {
  const jobId = await createJob(
    {
      organization_id: organizationId,
      job_type: jobType,
      status: 'pending',
      requested_by: requestedBy,
      request_type: 'deletion',
      affected_user_id: affectedUserId,
    },
    'Error creating deletion request:',
  )
  await logAuditEvent({
    organizationId,
    actorId: requestedBy,
    action: 'data_deleted',
    resourceType: 'gdpr_ccpa_request',
    resourceId: affectedUserId,
    metadata: { requestType: jobType, jobId },
  })
  return jobId
}

export function mapRetentionJobRow(row: RetentionJobRow): DataRetentionJob {
  return {
    id: row.id,
    organizationId: row.organization_id,
    jobType: row.job_type,
    status: row.status,
    recordsProcessed: row.records_processed ?? 0,
    recordsDeleted: row.records_deleted ?? 0,
    recordsArchived: row.records_archived ?? 0,
    retentionSettings: toSettings(row.retention_settings),
    startedAt: toMilliseconds(row.started_at),
    completedAt: toMilliseconds(row.completed_at),
    errorMessage: row.error_message || undefined,
    requestedBy: row.requested_by || undefined,
    requestType: row.request_type || undefined,
    affectedUserId: row.affected_user_id || undefined,
    createdAt: Date.parse(row.created_at),
  }
}

/** Each given field that differs from the current one. A null keeps the stored value, but shows that it was asked for. */
function diffRetentionSettings(current: DataRetentionSettings, changes: object): AuditChanges {
  const before: Record<string, unknown> = { ...current }
  const changed = Object.entries(changes).filter(([field, value]) => value !== undefined && value !== before[field])
  return Object.fromEntries(changed.map(([field, value]) => [field, { old: before[field], new: value }]))
}

async function readSettings(organizationId: string): Promise<DataRetentionSettings> {
  const organizations = requireBackendClient().from('organizations')
  const row = await readAnswer<{ data_retention_settings: StoredSettings | null } | null>(
    organizations.select('data_retention_settings').eq('id', organizationId).maybeSingle(),
  )
  return toSettings(row?.data_retention_settings)
}

function toSettings(stored: StoredSettings | null | undefined): DataRetentionSettings {
  return {
    enabled: stored?.enabled ?? false,
    logEntriesDays: stored?.log_entries_days ?? 90,
    locationPingsDays: stored?.location_pings_days ?? 30,
    shiftReportsDays: stored?.shift_reports_days ?? 365,
    auditLogsDays: stored?.audit_logs_days ?? 730,
    autoDelete: stored?.auto_delete ?? false,
    archiveBeforeDelete: stored?.archive_before_delete ?? true,
    lastCleanupAt: stored?.last_cleanup_at ?? undefined,
    gdprCompliant: stored?.gdpr_compliant ?? false,
    ccpaCompliant: stored?.ccpa_compliant ?? false,
  }
}

async function createJob(row: Partial<RetentionJobRow>, failureText: string): Promise<string> {
  const insertion = requireBackendClient().from('data_retention_jobs').insert(row).select('id').single()
  return (await logFailure(logger, failureText, readAnswer<{ id: string }>(insertion))).id
}
