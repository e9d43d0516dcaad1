import { DEFAULT_GEOFENCE_RADIUS_M, MAX_STANDING_ORDERS_LENGTH } from '../../../config/constants'
import { validateCoordinatesForAddress } from '../../../services/geocodingService'
import { createProvisionalSiteId } from '../../../services/sites/siteEditing'
import type { GeoPoint, Site } from '../../../types/site'
import { findStateTimeZone } from '../../../utils/usAddress'
import type { TextConflict } from './siteMerge'

/** A site while it is edited. It has no position as long as none is known for the typed address. */
export type SiteDraft = Omit<Site, 'location'> & { location?: GeoPoint }

export function createSiteDraft(organizationId: string | undefined): SiteDraft {
  return {
    id: createProvisionalSiteId(),
    name: '',
    clientName: '',
    address: '',
    contactName: '',
    contactPhone: '',
    instructions: '',
    patrolScanRequired: true,
    expectedPatrolDurationMin: 60,
    timezone: getDeviceTimeZone(),
    checkpoints: [],
    geofenceRadius: DEFAULT_GEOFENCE_RADIUS_M,
    organizationId,
  }
}

/** The state's, where the address names one that has a single zone; else the device's. */
export function proposeTimeZone(address: string): string {
  return findStateTimeZone(address) ?? getDeviceTimeZone()
}

export function getDeviceTimeZone(): string {
  return Intl.DateTimeFormat().resolvedOptions().timeZone || 'America/Phoenix'
}

const BASICS = [
  ['name', 'Add a site name to continue.'],
  ['clientName', 'Choose a client to continue.'],
  ['address', 'Enter the site address to continue.'],
  ['contactName', 'Add a contact name to continue.'],
  ['contactPhone', 'Add a contact phone number to continue.'],
] as const

/** Why the standing orders cannot be saved; null when they can. */
export function getOrdersError({ instructions }: SiteDraft): string | null {
  const { length } = instructions.trim()
  if (length <= MAX_STANDING_ORDERS_LENGTH) return null
  const [given, most] = [length, MAX_STANDING_ORDERS_LENGTH].map((count) => count.toLocaleString('en-US'))
  return `${given} characters, and ${most} is the most. What concerns one checkpoint fits into its own instructions.`
}

/** What is missing before the next step; null when the basics are complete. */
export function getSiteBasicsError(draft: SiteDraft): string | null {
  return BASICS.find(([field]) => !draft[field].trim())?.[1] ?? null
}

export interface SiteLocationCheck {
  invalid: boolean
  reason: '' | 'no_location' | 'zero_coords' | 'location_mismatch'
}

export function checkSiteLocation(location: GeoPoint | undefined, address: string): SiteLocationCheck {
  if (!location) return { invalid: true, reason: 'no_location' }
  if (location.lat === 0 && location.lng === 0) return { invalid: true, reason: 'zero_coords' }
  const isPlausible = !address || validateCoordinatesForAddress(location.lat, location.lng, address).valid
  return isPlausible ? { invalid: false, reason: '' } : { invalid: true, reason: 'location_mismatch' }
}

/**
 * What an auto-save stores. As they were stay: an emptied text, orders that are too long, an address without a position, a
 * text for which somebody else has found other words, and what can still be cancelled: deletions of checkpoints, and
 * another client, who would be sent the site's reports.
 */
export function completeDraft(edited: SiteDraft, stored: Site, conflicts: TextConflict[]): Site {
  const draft = { ...edited, ...Object.fromEntries(conflicts.map(({ text }) => [text, ''])) }
  const { address, location } = draft.location && draft.address.trim() ? { ...draft, location: draft.location } : stored
  const listedIds = new Set(draft.checkpoints.map(({ id }) => id))
  return {
    ...draft,
    name: draft.name || stored.name,
    clientName: stored.clientName || draft.clientName,
    contactName: draft.contactName || stored.contactName,
    contactPhone: draft.contactPhone || stored.contactPhone,
    instructions: (!getOrdersError(draft) && draft.instructions) || stored.instructions,
    address: address.trim(),
    location,
    checkpoints: [...draft.checkpoints, ...stored.checkpoints.filter(({ id }) => !listedIds.has(id))],
  }
}
