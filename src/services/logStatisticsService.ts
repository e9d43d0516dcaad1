import { DAY_MS, DEFAULT_CHECKPOINT_CADENCE_MIN, MINUTE_MS } from '../config/constants'
import { createLogger } from '../config/logger'
import { type CheckpointScan, LogEntryType } from '../types/log'
import { ShiftEventType } from '../types/shift'
import { logFailure, readAnswer, readCount } from './backend/backendAnswers'
import { backendClient, requireBackendClient } from './backendClient'
import { CACHE_CONFIG, CACHE_KEYS, cacheService } from './cacheService'

const logger = createLogger('LogService')

const MAX_SCANS_LISTED = 1000
const MAX_CHECKPOINTS_RATED = 1000

const CHECKPOINT_ID = 'metadata->>checkpointId'

export async function getCheckpointScanCount(checkpointId: string, organizationId?: string): Promise<number> {
  const client = requireBackendClient()
  const countScans = () => {
    const scans = client.from('log_entries').select('id', { count: 'exact', head: true }).eq('type', LogEntryType.SCAN)
    return organizationId ? scans.eq('organization_id', organizationId) : scans
  }
  try {
    return await readCount(countScans().eq(CHECKPOINT_ID, checkpointId))
  } catch {
    // Old databases keep the checkpoint in the text alone.
    return readCount(countScans().ilike('content', `%${checkpointId}%`)).catch((error) => {
      logger.error('Error fetching scan count:', error)
      return 0
    })
  }
}

/** Scans by checkpoint id, 0 included. */
export async function getCheckpointScanCountsBatch(
  checkpointIds: string[],
  organizationId: string,
): Promise<Map<string, number>> {
  if (!backendClient || checkpointIds.length === 0) return new Map()
  if (!organizationId) {
    logger.warn('getCheckpointScanCountsBatch called without organizationId')
    return new Map()
  }
  const rows = await readAnswer<{ checkpoint_id: string; scan_count: number }[]>(
    backendClient.rpc('get_checkpoint_scan_counts', {
      p_organization_id: organizationId,
      p_checkpoint_ids: checkpointIds,
    }),
  )
  const counted = new Map(rows.map((row) => [row.checkpoint_id, row.scan_count]))
  return new Map(checkpointIds.map((id) => [id, counted.get(id) ?? 0]))
}

/** The scans of one checkpoint, newest first. */
export async function getCheckpointScans(
  checkpointId: string,
  organizationId: string,
  limit = 100,
): Promise<CheckpointScan[]> {
  const client = requireBackendClient()
  if (!organizationId) {
    logger.warn('getCheckpointScans called without organizationId')
    return []
  }
  interface ScanRow {
    id: string
    user_id: string
    timestamp: string
    location_lat: number | null
    location_lng: number | null
    profiles: { name: string | null } | null
    shifts: { officer_name: string | null } | null
  }
  try {
    const rows = await readAnswer<ScanRow[]>(
      client
        .from('log_entries')
        .select('id, user_id, timestamp, location_lat, location_lng, profiles!user_id(name), shifts(officer_name)')
        .eq('type', LogEntryType.SCAN)
        .eq('organization_id', organizationId)
        .eq(CHECKPOINT_ID, checkpointId)
        .order('timestamp', { ascending: false })
        .limit(Math.min(Math.max(limit, 1), MAX_SCANS_LISTED)),
    )
    return rows.map((row) => ({
      id: row.id,
      userId: row.user_id,
      userName: row.profiles?.name ?? row.shifts?.officer_name ?? 'Unknown',
      timestamp: Date.parse(row.timestamp),
      location: row.location_lat && row.location_lng ? { lat: row.location_lat, lng: row.location_lng } : null,
    }))
  } catch (error) {
    logger.error('Error fetching checkpoint scans:', error)
    return []
  }
}

/** Incidents of the last 24 hours. Throws when they cannot be counted: a failure must not read as a quiet day. */
export async function fetchTodayIncidentCount(organizationId: string): Promise<number> {
  if (!backendClient) return 0
  if (!organizationId) {
    logger.warn('fetchTodayIncidentCount called without organizationId — returning 0')
    return 0
  }
  const countIncidents = () => countRecentIncidents(organizationId)
  return cacheService.getOrFetch(
    CACHE_KEYS.incidentCount(organizationId),
    countIncidents,
    CACHE_CONFIG.DASHBOARD_STATS_TTL,
  )
}

async function countRecentIncidents(organizationId: string): Promise<number> {
  const since = new Date(Date.now() - DAY_MS).toISOString()
  const countSince = (table: string, typeColumn: string, type: string) => {
    const rows = requireBackendClient().from(table).select('id', { count: 'exact', head: true })
    const incidents = rows.eq('organization_id', organizationId).eq(typeColumn, type).gte('timestamp', since)
    return logFailure(logger, `Error fetching incident count from ${table}:`, readCount(incidents))
  }
  // An incident is normally in both tables, so the counts are not added.
  const counts = await Promise.all([
    countSince('log_entries', 'type', LogEntryType.INCIDENT),
    countSince('shift_events', 'event_type', ShiftEventType.INCIDENT),
  ])
  return Math.max(...counts)
}

/** Percentage of the checkpoints that were scanned within their cadence, with one decimal. */
export async function fetchScanCompliance(organizationId: string): Promise<number> {
  const client = backendClient
  if (!client) return 0
  if (!organizationId) {
    logger.warn('fetchScanCompliance called without organizationId — returning 0')
    return 0
  }
  const fetchPercentage = async () => {
    try {
      const checkpoints = await readAnswer<{ required_cadence_min: number; last_scanned: string | null }[]>(
        client
          .from('checkpoints')
          .select('id, required_cadence_min, last_scanned')
          .eq('organization_id', organizationId)
          .not('required_cadence_min', 'is', null)
          .limit(MAX_CHECKPOINTS_RATED),
      )
      if (checkpoints.length === 0) return 100
      const now = Date.now()
      const compliant = checkpoints.filter(({ last_scanned, required_cadence_min }) => {
        const cadenceMs = (required_cadence_min || DEFAULT_CHECKPOINT_CADENCE_MIN) * MINUTE_MS
        return last_scanned !== null && now - Date.parse(last_scanned) <= cadenceMs
      })
      return Math.round((compliant.length / checkpoints.length) * 1000) / 10
    } catch (error) {
      logger.error('Error fetching checkpoints for compliance:', error)
      return 0
    }
  }
  return cacheService.getOrFetch(
    CACHE_KEYS.scanCompliance(organizationId),
    fetchPercentage,
    CACHE_CONFIG.DASHBOARD_STATS_TTL,
  )
}

export async function fetchDashboardStats(
  organizationId: string,
): Promise<{ incidentCount: number; scanCompliance: number }> {
  const [incidentCount, scanCompliance] = await Promise.all([
    fetchTodayIncidentCount(organizationId),
    fetchScanCompliance(organizationId),
  ])
  return { incidentCount, scanCompliance }
}
