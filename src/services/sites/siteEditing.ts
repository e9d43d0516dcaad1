import {
  DEFAULT_GEOFENCE_RADIUS_M,
  MAX_GEOFENCE_RADIUS_M,
  MAX_STANDING_ORDERS_LENGTH,
  MIN_GEOFENCE_RADIUS_M,
} from '../../config/constants'
import { createLogger } from '../../config/logger'
import type { Checkpoint, GeoPoint, Site } from '../../types/site'
import { getErrorMessage, toErrorObject } from '../../utils/errors'
import { pickChanges } from '../../utils/pickChanges'
import { toIsoTime } from '../../utils/storedTime'
import { isUuid } from '../../utils/uuid'
import { validateOptionalPhone, validateOptionalText, validateRequiredText } from '../../utils/validation'
import { computeChanges, logAttributedEvent } from '../auditService'
import {
  expectChange,
  expectDeletion,
  isMissingTable,
  readAnswer,
  readChangedRow,
  retryChange,
} from '../backend/backendAnswers'
import { requireBackendClient } from '../backendClient'
import { readCheckpoints } from '../checkpointService'
import { invalidateSitesCache, type SiteWithCheckpoints } from '../siteService'
import { saveCheckpoints, withStoredId } from './checkpointEditing'
import { mapSiteRow, type SiteRow } from './siteRows'

// Apart from the reading of sites, whose code every phone loads.

const logger = createLogger('SiteService')

/** Begins the id of a site that is not stored yet. */
const PROVISIONAL_ID_PREFIX = 'S-'
/** An address belongs to its position: of two people's changes, one pair holds whole. */
const PLACE_COLUMNS = ['address', 'location_lat', 'location_lng', 'location_timestamp'] as const

type LocatedSite = Pick<SiteRow, 'name' | 'organization_id' | 'location_lat' | 'location_lng'>

/** An id for a site still to be saved. A save that is repeated under it makes no second site. */
export function createProvisionalSiteId(): string {
  return PROVISIONAL_ID_PREFIX + crypto.randomUUID()
}

/**
 * Saves a site with its checkpoints, and resolves to what is stored now. `original` is the record that the changes began
 * with: what is still as in it is not written, since an old copy would undo what others have changed. Without it, the
 * given record replaces the stored one.
 */
export async function saveSite(given: Site, actorId?: string, original?: Site): Promise<Site> {
  requireBackendClient()
  validateSite(given)
  const site = { ...given, checkpoints: given.checkpoints.map(withStoredId) }
  const isNew = site.id.startsWith(PROVISIONAL_ID_PREFIX)
  const before = isNew ? null : (original ?? (await readSite(site.id)))
  const row = await writeSite(site, before)
  logAttributedEvent({
    action: isNew ? 'site_created' : 'site_updated',
    resourceType: 'site',
    resourceId: row.id,
    resourceName: site.name,
    organizationId: row.organization_id,
    actorId,
    changes: isNew
      ? { name: { old: null, new: site.name }, address: { old: null, new: site.address } }
      : compareSites(before, site),
  })
  try {
    await saveCheckpoints(row, site.checkpoints, before?.checkpoints ?? [])
    const checkpoints = await readCheckpoints(row.id).catch((error) => {
      logger.error('Failed to read the saved checkpoints back:', error)
      return site.checkpoints
    })
    return {
      ...mapSiteRow(row, []),
      // As given where the database lacks the column.
      isIndoorSite: row.is_indoor_site ?? site.isIndoorSite,
      timezone: row.timezone || site.timezone,
      checkpoints,
    }
  } catch (error) {
    return rethrowExplained(error)
  } finally {
    // Whatever became of the checkpoints, the site has changed.
    invalidateSitesCache(row.organization_id)
  }
}

/** What somebody may ask about after a loss: the orders of that night, and who took a checkpoint off. */
function compareSites(before: Site | null, after: Site | null) {
  const describe = (site: Site) => ({ ...site, checkpoints: site.checkpoints.map(describeCheckpoint).join(', ') })
  const fields = [
    ...(['name', 'address', 'clientName', 'contactName', 'contactPhone'] as const),
    ...(['instructions', 'patrolScanRequired', 'geofenceRadius', 'checkpoints'] as const),
  ]
  return computeChanges(before && describe(before), after ? describe(after) : {}, fields)
}

function describeCheckpoint({ name, requiredCadenceMin, instructions }: Checkpoint): string {
  const details = [requiredCadenceMin && `${requiredCadenceMin} min`, instructions].filter(Boolean).join(', ')
  return details ? `${name} (${details})` : name
}

/** The shifts at the site since that day ("2026-03-05") were for its present client, too. */
export async function giveShiftsToClient(
  site: Pick<Site, 'id' | 'name' | 'clientName' | 'organizationId'>,
  since: string,
  actorId?: string,
): Promise<void> {
  const client = requireBackendClient()
  await retryChange(() => readAnswer(client.rpc('give_shifts_to_client', { p_site_id: site.id, p_since: since })))
  logAttributedEvent({
    action: 'site_updated',
    resourceType: 'site',
    resourceId: site.id,
    resourceName: site.name,
    organizationId: site.organizationId,
    actorId,
    changes: { [`firstDayFor ${site.clientName}`]: { old: null, new: since } },
  })
}

/** The backend removes the site's checkpoints with it. */
export async function deleteSite(siteId: string, actorId?: string): Promise<void> {
  const client = requireBackendClient()
  const site = await readSite(siteId).catch(() => null)
  const remove = () => readAnswer<number>(client.rpc('delete_site', { p_site_id: siteId }))
  await expectDeletion(client.from('sites'), siteId, remove).catch(rethrowExplained)
  invalidateSitesCache(site?.organizationId)
  logAttributedEvent({
    action: 'site_deleted',
    resourceType: 'site',
    resourceId: siteId,
    resourceName: site?.name,
    organizationId: site?.organizationId,
    actorId,
    changes: compareSites(site, null),
  })
}

/** Moves the site's coordinates to a GPS fix. */
export async function updateSiteLocation(
  siteId: string,
  location: Omit<GeoPoint, 'timestamp'> & { timestamp?: number },
  actorId?: string,
): Promise<void> {
  const client = requireBackendClient()
  const site = await findSite<LocatedSite>(siteId, 'name, organization_id, location_lat, location_lng').catch(
    (error) => {
      logger.error('Error fetching site for location update:', error)
      throw explainLocationError(error)
    },
  )
  if (!site) throw new Error('Site not found')

  const now = new Date()
  const change = client.from('sites').update(
    {
      location_lat: location.lat,
      location_lng: location.lng,
      location_timestamp: (location.timestamp ? new Date(location.timestamp) : now).toISOString(),
      updated_at: now.toISOString(),
    },
    { count: 'exact' },
  )
  await expectChange(change.eq('id', siteId)).catch((error) => {
    logger.error('Error updating site location:', error)
    throw explainLocationError(error)
  })
  invalidateSitesCache(site.organization_id)
  const newPosition = formatPosition(location.lat, location.lng)
  logAttributedEvent({
    action: 'site_location_updated',
    resourceType: 'site',
    resourceId: siteId,
    resourceName: site.name,
    organizationId: site.organization_id,
    actorId,
    changes: { location: { old: formatPosition(site.location_lat, site.location_lng), new: newPosition } },
  })
  logger.info(`Site ${siteId} location updated to ${newPosition}`)
}

function findSite<Row>(siteId: string, columns: string): Promise<Row | null> {
  return readAnswer(requireBackendClient().from('sites').select(columns).eq('id', siteId).maybeSingle())
}

async function readSite(siteId: string): Promise<Site | null> {
  const row = await findSite<SiteWithCheckpoints>(siteId, '*, checkpoints(*)')
  return row && mapSiteRow(row, row.checkpoints)
}

function validateSite(site: Site): void {
  validateRequiredText(site.name, 'Site name')
  validateOptionalText(site.clientName, 'Client name')
  validateOptionalText(site.address, 'Address', 500)
  validateOptionalText(site.contactName, 'Contact name')
  validateOptionalPhone(site.contactPhone, 'Contact phone')
  validateOptionalText(site.instructions, 'Instructions', MAX_STANDING_ORDERS_LENGTH)

  const radius: unknown = site.geofenceRadius ?? DEFAULT_GEOFENCE_RADIUS_M
  if (typeof radius !== 'number' || Number.isNaN(radius)) throw new Error('Geofence radius must be a valid number')
  if (radius < MIN_GEOFENCE_RADIUS_M || radius > MAX_GEOFENCE_RADIUS_M) {
    throw new Error(`Geofence radius must be between ${MIN_GEOFENCE_RADIUS_M} and ${MAX_GEOFENCE_RADIUS_M} meters`)
  }
}

async function writeSite(site: Site, before: Site | null): Promise<SiteRow> {
  const sites = requireBackendClient().from('sites')
  const isNew = site.id.startsWith(PROVISIONAL_ID_PREFIX)
  const id = isNew ? toNewId(site.id) : site.id
  const write = (values: object) =>
    retryChange(() => {
      // The backend skips an update without any column, and then finds no row: the id is always one.
      const row = { id, ...values }
      const change = isNew ? sites.upsert(row) : sites.update(row).eq('id', id)
      return readChangedRow<SiteRow>(change.select('*').maybeSingle())
    })
  const values = pickSiteChanges(site, before)
  try {
    return await write(values)
  } catch (error) {
    if (!isMissingIndoorColumnError(error)) return rethrowExplained(error)
    logger.warn('Sites table is missing is_indoor_site; retrying without indoor flag')
    const { is_indoor_site, timezone, ...others } = values
    return write(others).catch(rethrowExplained)
  }
}

function pickSiteChanges(site: Site, before: Site | null): Partial<ReturnType<typeof toSiteRow>> {
  const row = toSiteRow(site)
  if (!before) return row
  const changes = pickChanges(row, [toSiteRow(before)])
  const place = PLACE_COLUMNS.map((column) => [column, row[column]])
  return PLACE_COLUMNS.some((column) => column in changes) ? { ...changes, ...Object.fromEntries(place) } : changes
}

function toNewId(provisionalId: string): string {
  const id = provisionalId.slice(PROVISIONAL_ID_PREFIX.length)
  return isUuid(id) ? id : crypto.randomUUID()
}

function isMissingIndoorColumnError(error: unknown): boolean {
  const { code } = toErrorObject(error)
  return code === 'PGRST204' || /is_indoor_site.*schema cache/.test(getErrorMessage(error))
}

function rethrowExplained(error: unknown): never {
  if (!isMissingTable(error)) throw error
  logger.error('Database configuration error - RLS policy cannot find table:', error)
  throw new Error(
    'The database configuration is broken: the access policies of sites and checkpoints cannot find their table. Apply the migration that fixes them again.',
  )
}

function explainLocationError(error: unknown): unknown {
  if (!isMissingTable(error)) return error
  return new Error(
    'Database configuration error. Please contact your administrator to set up the required database tables.',
  )
}

/** Null for a site that had no position. */
function formatPosition(lat: number | null, lng: number | null): string | null {
  return lat === null || lng === null ? null : `${lat.toFixed(6)}, ${lng.toFixed(6)}`
}

/** `organization_id` only for a site that names its organisation. */
function toSiteRow(site: Omit<Site, 'checkpoints'>) {
  return {
    name: site.name,
    client_name: site.clientName,
    address: site.address,
    location_lat: site.location.lat,
    location_lng: site.location.lng,
    location_timestamp: toIsoTime(site.location.timestamp),
    contact_name: site.contactName,
    contact_phone: site.contactPhone,
    instructions: site.instructions,
    patrol_scan_required: site.patrolScanRequired ?? false,
    is_indoor_site: site.isIndoorSite ?? false,
    timezone: site.timezone || null,
    expected_patrol_duration_min: site.expectedPatrolDurationMin ?? null,
    geofence_radius: site.geofenceRadius ?? DEFAULT_GEOFENCE_RADIUS_M,
    ...(site.organizationId && { organization_id: site.organizationId }),
  }
}
