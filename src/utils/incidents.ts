/** How rows become incidents, and which of them tell the same one. */

import type { IncidentFilters, IncidentRecord } from '../types/incident'
import { IncidentCategory, IncidentSeverity } from '../types/log'
import { describePhonePlace } from './phonePlace'
import { toSearchText } from './searchText'
import { toTexts } from './toTexts'

export const SHIFT_EVENT_PREFIX = 'shift-event-'
export const SAME_INCIDENT_WINDOW_MS = 120_000

/** What the timeline and the shift's record both keep of an incident. */
export interface IncidentRow {
  id: string
  timestamp: string
  created_at?: string
  content: string | null
  metadata: Record<string, unknown> | null
  location_lat: number | null
  location_lng: number | null
}

/** The names of officer and site as their own records have them; those of the report stand in for what is gone. */
export interface IncidentOrigin {
  guardId?: string | null
  guardName?: string | null
  siteId?: string | null
  siteName?: string | null
  siteAddress?: string | null
}

export function toIncidentRecord(row: IncidentRow, origin: IncidentOrigin): IncidentRecord {
  const metadata = row.metadata ?? {}
  const severity = Object.values(IncidentSeverity).find((known) => known === metadata.severity)
  const category = Object.values(IncidentCategory).find((known) => known === metadata.category)
  const reviewedAt = Date.parse(readText(metadata.reviewedAt) ?? '')
  const { location_lat: lat, location_lng: lng } = row
  const location = lat !== null && lng !== null ? { lat, lng } : undefined
  return {
    id: row.id,
    timestamp: Date.parse(row.timestamp),
    arrivedAt: row.created_at === undefined ? undefined : Date.parse(row.created_at),
    guardId: origin.guardId ?? '',
    guardName: origin.guardName || readText(metadata.guardName) || 'Unknown Officer',
    siteId: origin.siteId ?? '',
    siteName: origin.siteName || readText(metadata.siteName) || 'Unknown Site',
    siteAddress: origin.siteAddress || undefined,
    severity: severity ?? IncidentSeverity.LOW,
    category: category ?? IncidentCategory.OTHER,
    description: readText(metadata.description) || row.content || '',
    actionTaken: readText(metadata.actionTaken),
    photos: readTexts(metadata.photos),
    videos: readTexts(metadata.videos),
    isUploadPending: metadata.isUploadPending === true || undefined,
    location,
    phonePlace: describePhonePlace(metadata, location),
    reviewed: metadata.reviewed === true,
    reviewedAt: Number.isNaN(reviewedAt) ? undefined : reviewedAt,
    reviewedBy: readText(metadata.reviewedBy),
    reviewedByName: readText(metadata.reviewedByName),
    originalLogId: readText(metadata.originalLogId),
  }
}

/** One record for each incident: of its copies the timeline entry, else the one with more evidence, else the later. */
export function dedupeIncidents(incidents: IncidentRecord[]): IncidentRecord[] {
  return mergeInto([], incidents, shouldReplaceIncident)
}

/** Adds what a screen has read or heard since to its list, newest first. A newcomer takes a place only where it tells more. */
export function mergeIncidentLists(current: IncidentRecord[], incoming: IncidentRecord[]): IncidentRecord[] {
  const merged = mergeInto(current, incoming, (newcomer, kept) => {
    if (isEventOf(newcomer, kept)) return false
    const isEntryOverEvent = isShiftEventIncident(kept) && !isShiftEventIncident(newcomer)
    return isEntryOverEvent || countMedia(newcomer) > countMedia(kept) || (!!newcomer.actionTaken && !kept.actionTaken)
  })
  return merged.sort((one, other) => other.timestamp - one.timestamp)
}

export function isShiftEventIncident({ id }: Pick<IncidentRecord, 'id'>): boolean {
  return id.startsWith(SHIFT_EVENT_PREFIX)
}

export function isSameIncident(one: IncidentRecord, other: IncidentRecord): boolean {
  if (one.id === other.id || isEventOf(one, other) || isEventOf(other, one)) return true
  // The next car in the row, in the same words: of one record, only one car's pictures would be seen.
  if ([one, other].every((incident) => !isShiftEventIncident(incident) && hasFiles(incident))) return false
  return (
    one.guardId === other.guardId &&
    one.siteId === other.siteId &&
    one.severity === other.severity &&
    one.category === other.category &&
    Math.abs(one.timestamp - other.timestamp) <= SAME_INCIDENT_WINDOW_MS &&
    normalizeIncidentDescription(one.description) === normalizeIncidentDescription(other.description)
  )
}

/** Only the event of the same action: an entry that names another one could take the place of an old incident. */
function isEventOf(event: IncidentRecord, entry: IncidentRecord): boolean {
  return isShiftEventIncident(event) && event.originalLogId === entry.id && event.guardId === entry.guardId
}

/** For comparing: without the category's tag, which only one of the copies may have. */
export function normalizeIncidentDescription(description: string): string {
  return description
    .replace(/^\[[^\]]+\]\s*/, '')
    .replaceAll(/\s+/g, ' ')
    .trim()
    .toLowerCase()
}

export function shouldReplaceIncident(newcomer: IncidentRecord, kept: IncidentRecord): boolean {
  if (isShiftEventIncident(newcomer) !== isShiftEventIncident(kept)) return isShiftEventIncident(kept)
  const weigh = (incident: IncidentRecord) => countMedia(incident) + (incident.actionTaken ? 1 : 0)
  const difference = weigh(newcomer) - weigh(kept)
  return difference === 0 ? newcomer.timestamp >= kept.timestamp : difference > 0
}

/** The rule of the database for what has just arrived. */
export function matchesFilters(incident: IncidentRecord, filters: IncidentFilters): boolean {
  const { dateRange, siteId, guardId, severity = [], category = [], searchQuery = '' } = filters
  const { timestamp, description, actionTaken, laterNotes, siteName, guardName } = incident
  return (
    (!dateRange || (timestamp >= dateRange.start.getTime() && timestamp <= dateRange.end.getTime())) &&
    (!siteId || incident.siteId === siteId) &&
    (!guardId || incident.guardId === guardId) &&
    (severity.length === 0 || severity.includes(incident.severity)) &&
    (category.length === 0 || category.includes(incident.category)) &&
    toSearchText([description, actionTaken, laterNotes, siteName, guardName].join('\n')).includes(
      toSearchText(searchQuery),
    )
  )
}

export function countMedia({ photos = [], videos = [] }: IncidentRecord): number {
  return photos.length + videos.length
}

/** Here, or still on the officer's phone. */
function hasFiles(incident: IncidentRecord): boolean {
  return countMedia(incident) > 0 || incident.isUploadPending === true
}

function mergeInto(
  current: IncidentRecord[],
  incoming: IncidentRecord[],
  shouldReplace: (newcomer: IncidentRecord, kept: IncidentRecord) => boolean,
): IncidentRecord[] {
  const merged = [...current]
  for (const incident of incoming) {
    const place = merged.findIndex((kept) => isSameIncident(incident, kept))
    const kept = merged[place]
    if (!kept) merged.push(incident)
    else merged[place] = shouldReplace(incident, kept) ? withCopy(incident, kept) : withCopy(kept, incident)
  }
  return merged
}

function withCopy(incident: IncidentRecord, copy: IncidentRecord): IncidentRecord {
  const known = incident.copyIds ?? []
  const ids = [copy.id, ...(copy.copyIds ?? [])].filter((id) => id !== incident.id && !known.includes(id))
  const news = ids.filter((id) => !isShiftEventIncident({ id }))
  return news.length > 0 ? { ...incident, copyIds: [...known, ...news] } : incident
}

function readText(value: unknown): string | undefined {
  return typeof value === 'string' && value ? value : undefined
}

function readTexts(value: unknown): string[] | undefined {
  const texts = toTexts(value)
  return texts.length > 0 ? texts : undefined
}
