import { type LogEntry, LogEntryType, PatrolLogAction } from '../../types/log'
import { countOf } from '../../utils/countOf'
import { formatDistance } from '../../utils/distance'
import { displayFirstName, isContentFreeAiMessage } from '../../utils/formatters'
import { findScanDoubt } from '../../utils/scanDoubt'

/** Who or what speaks in an entry. */
export type EntryKind = 'patrolStart' | 'patrolEnd' | 'officer' | 'checkIn' | 'system' | 'assistant'

export type EntryTone =
  'plain' | 'assistant' | 'primary' | 'success' | 'blue' | 'warning' | 'orange' | 'destructive' | 'alarm'

const OFFICER_TYPES: LogEntryType[] = [LogEntryType.IMAGE, LogEntryType.INCIDENT, LogEntryType.OBSERVATION]
const CATEGORY_TAG = /^\[(?:weather|suspicious|maintenance|access|safety|general)\]\s*/i
const CATEGORY_TONES: Record<string, EntryTone> = {
  weather: 'blue',
  suspicious: 'warning',
  maintenance: 'orange',
  access: 'primary',
  safety: 'destructive',
}

export function readMetadata({ metadata }: LogEntry): Record<string, unknown> {
  return metadata ?? {}
}

export function isShownEntry(entry: LogEntry, officerName: string): boolean {
  if (entry.type === LogEntryType.SYSTEM) {
    return isSevere(entry) || isCheckIn(entry) || isPatrolStart(entry) || isPatrolEnd(entry)
  }
  return !(isAssistantReply(entry, officerName) && isContentFreeAiMessage(readText(entry)))
}

export function findKind(entry: LogEntry, officerName: string): EntryKind {
  if (isPatrolStart(entry)) return 'patrolStart'
  if (isPatrolEnd(entry)) return 'patrolEnd'
  if (isOfficerWritten(entry, officerName)) return 'officer'
  if (isCheckIn(entry)) return 'checkIn'
  return entry.type === LogEntryType.SYSTEM ? 'system' : 'assistant'
}

export function findTone(entry: LogEntry, officerName: string): EntryTone {
  const { type } = entry
  if (type === LogEntryType.PATROL_SUMMARY || isPatrolStart(entry)) return 'success'
  if (isPatrolEnd(entry) || type === LogEntryType.SCAN) return 'blue'
  if (type === LogEntryType.INCIDENT) return 'destructive'
  if (type === LogEntryType.ANALYSIS) return 'primary'
  if (type === LogEntryType.OBSERVATION) return CATEGORY_TONES[findObservationCategory(entry) ?? ''] ?? 'plain'
  if (isCheckIn(entry)) return readOffSiteDistance(entry) ? 'warning' : 'primary'
  if (isSevere(entry)) return 'alarm'
  if (type === LogEntryType.SYSTEM) return 'warning'
  return isOfficerWritten(entry, officerName) ? 'plain' : 'assistant'
}

/** Lower case. */
export function findObservationCategory(entry: LogEntry): string | undefined {
  const { observationCategory } = readMetadata(entry)
  return typeof observationCategory === 'string' && observationCategory ? observationCategory.toLowerCase() : undefined
}

/** The words of an entry, one text for each paragraph. */
export function findParagraphs(entry: LogEntry, officerName: string): string[] {
  return clean(entry, officerName)
    .split(/\n+/)
    .map((part) => part.trim())
    .filter(Boolean)
}

function clean(entry: LogEntry, officerName: string): string {
  const text = readText(entry)
  if (isContentFreeAiMessage(text)) return describeEmptyEntry(entry)
  if (entry.type === LogEntryType.OBSERVATION) return splitCategoryTag(text)[1]
  if (isCheckIn(entry)) {
    const notes = text.replace(/^Manual Location Check-In(?: \(Photo Verified\))?\s*/, '').replace(/^Notes:\s*/i, '')
    if (notes.trim()) return notes.trim()
    if (readOffSiteDistance(entry)) return 'GPS shows another place.'
    return isPlaceVerified(entry) ? 'Location status confirmed via GPS.' : 'GPS could not confirm the place.'
  }
  return text
    .replace('AI: ', '')
    .replace('You: ', '')
    .replace(`${displayFirstName(officerName)}: `, '')
}

function describeEmptyEntry(entry: LogEntry): string {
  if (entry.type !== LogEntryType.PATROL_SUMMARY) return 'No additional details available.'
  const { patrolEventCount } = readMetadata(entry)
  if (typeof patrolEventCount !== 'number') return 'Patrol completed. No significant events reported.'
  return `Patrol completed. ${countOf(patrolEventCount, 'event')} logged.`
}

/** The leading tag as it is stored, with the blanks after it, and the note itself. */
export function splitCategoryTag(content: string): [tag: string, note: string] {
  const tag = CATEGORY_TAG.exec(content)?.[0] ?? ''
  return [tag, content.slice(tag.length)]
}

/** Entries of older versions hold records in place of texts. */
export function readText({ content }: { content: unknown }): string {
  if (typeof content === 'string') return content
  if (content === null || content === undefined) return ''
  const { response, message, content: inner, text } = content as Record<string, unknown>
  const found = [response, message, inner, text].find((value) => typeof value === 'string' && value.trim())
  return typeof found === 'string' ? found : JSON.stringify(content)
}

/** Where a scan or check-in was made. */
export function findPosition(entry: LogEntry): { lat: number; lng: number } | null {
  const { lat, lng } = readMetadata(entry)
  const toPoint = (a: unknown, b: unknown) => (a == null || b == null ? null : { lat: Number(a), lng: Number(b) })
  if (isCheckIn(entry)) return toPoint(lat, lng)
  if (entry.type !== LogEntryType.SCAN) return null
  const own = toPoint(entry.location?.lat, entry.location?.lng)
  return own && (toPoint(lat, lng) ?? own)
}

function isAssistantReply(entry: LogEntry, officerName: string): boolean {
  const text = readText(entry)
  return (
    entry.type === LogEntryType.CHAT &&
    !text.startsWith('You:') &&
    !text.startsWith(`${displayFirstName(officerName)}:`)
  )
}

function isOfficerWritten(entry: LogEntry, officerName: string): boolean {
  if (entry.type === LogEntryType.CHAT) return !isAssistantReply(entry, officerName)
  return OFFICER_TYPES.includes(entry.type)
}

export const isCheckIn = (entry: LogEntry) => Boolean(readMetadata(entry).isManualCheckIn)

/** How far the phone was from the site, in words; null where it was there. */
export function readOffSiteDistance(entry: LogEntry): string | null {
  const { offSiteWarning, siteDistanceMeters } = readMetadata(entry)
  return offSiteWarning === true ? formatDistance(Number(siteDistanceMeters)) : null
}

/** A check-in or scan may have had no position, or its site or checkpoint none to compare it with. */
export function isPlaceVerified(entry: LogEntry): boolean {
  const { offSiteWarning, scanDistanceMeters } = readMetadata(entry)
  if (entry.type !== LogEntryType.SCAN) return offSiteWarning === false
  return typeof scanDistanceMeters === 'number' && !findScanDoubt(entry.metadata)
}

function isSevere(entry: LogEntry): boolean {
  const { severity } = readMetadata(entry)
  return severity === 'HIGH' || severity === 'CRITICAL'
}

const isSystemAction = (entry: LogEntry, action: PatrolLogAction) =>
  entry.type === LogEntryType.SYSTEM && readMetadata(entry).action === action
const isPatrolStart = (entry: LogEntry) => isSystemAction(entry, PatrolLogAction.PATROL_START)
const isPatrolEnd = (entry: LogEntry) => isSystemAction(entry, PatrolLogAction.PATROL_END)
