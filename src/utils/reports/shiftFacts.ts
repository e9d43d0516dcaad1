// The backend's functions read this file too, and their runtime wants the endings.
import { DEFAULT_CHECKPOINT_CADENCE_MIN, MINUTE_MS } from '../../config/constants.ts'
import type { ReportMediaItem } from '../../types/reportMedia'
import type {
  LateEntry,
  ReportActivity,
  ReportCheckpointScan,
  StructuredReportData,
} from '../../types/structuredReport'
import { findEntryMedia } from '../entryMedia.ts'
import { describePhonePlace } from '../phonePlace.ts'
import { findScanDoubt } from '../scanDoubt.ts'
import { PENDING_FILES } from './incidentMedia.ts'
import { addLaterNotes } from './laterNotes.ts'
import { type CheckpointScan, gatherVisits } from './patrolRounds.ts'

export interface ShiftFactsInput {
  shiftStartTime: number
  shiftEndTime: number
  /** All that belong to the shift, oldest first. */
  entries: ShiftEntry[]
  /** Those of the site. */
  checkpoints: ShiftCheckpoint[]
  locationPingCount: number
  media?: ReportMediaItem[]
  /** When the report was filed, if it was. */
  reportedAt?: number
  /** The phone may still bring scans: until then no round is called late. */
  isUnfinished?: boolean
  /** Reported by others at the site during the shift. */
  colleagueIncidentCount?: number
}

export interface ShiftEntry {
  id: string
  type: string
  content: string
  timestamp: number
  metadata?: Record<string, unknown> | null
  audience?: string
  receivedAt?: number
  /** What came of an incident. */
  laterNotes?: string | null
}

export interface ShiftCheckpoint {
  id: string
  name: string
  type?: string
  requiredCadenceMin?: number
  /** Since some time in the middle of the watch. */
  hasNewCadence?: boolean
  /** Nobody had to visit one that was set up later. */
  createdAt?: number
  /** Those who did not share the rounds of the watch may have come early as its relief. */
  colleagueScans?: { timestamp: number; isShared: boolean }[]
}

/** As `list_colleague_scans` gives it. */
export interface ColleagueScanRow {
  /** Null for an incident. */
  checkpoint_id: string | null
  scanned_at: string
  is_shared: boolean
}

export function addColleagueScans<Item extends ShiftCheckpoint>(checkpoints: Item[], rows: ColleagueScanRow[]): Item[] {
  return checkpoints.map((checkpoint) => ({
    ...checkpoint,
    colleagueScans: rows
      .filter(({ checkpoint_id }) => checkpoint_id === checkpoint.id)
      .map(({ scanned_at, is_shared }) => ({ timestamp: Date.parse(scanned_at), isShared: is_shared })),
  }))
}

export const countColleagueIncidents = (rows: ColleagueScanRow[]) =>
  rows.filter(({ checkpoint_id }) => checkpoint_id === null).length

/** A phone sends its report and the last entries side by side. */
const SENDING_TIME_MS = 5 * MINUTE_MS

const TOLD_TYPES = /^(SCAN|INCIDENT|OBSERVATION|IMAGE)$/

/** Talk and the machine's own remarks. */
const NO_ACTIVITY = new Set(['CHAT', 'ANALYSIS'])

/** The measured facts of a shift, from what its officer recorded. All documents and screens take theirs from here. */
export function gatherShiftFacts(input: ShiftFactsInput): StructuredReportData {
  const { shiftStartTime, shiftEndTime, locationPingCount, media = [] } = input
  const entries = input.entries.filter((entry) => isForReaders(entry) && !isAfterWatch(entry, shiftEndTime))
  const known = input.checkpoints.filter(({ createdAt = 0 }) => createdAt <= shiftStartTime)
  const scans = entries.filter(({ type }) => type === 'SCAN').map((entry) => readScan(entry, known))
  const isVisited = ({ id }: ShiftCheckpoint) => scans.some(({ key }) => key === id)
  // Those who share the rounds of a site have missed nothing that one of them has visited.
  const shared = known.filter(({ colleagueScans }) => colleagueScans?.some(({ isShared }) => isShared))
  const ofColleagues = shared.filter((checkpoint) => !isVisited(checkpoint))
  // Somebody may only have helped out, answered an alarm, or gone home ill.
  const isVisit = known.every(
    ({ requiredCadenceMin }) => shiftEndTime - shiftStartTime < readCadence(requiredCadenceMin),
  )
  const checkpoints = selectFirstScans(scans)
  // Whoever looks in while a colleague walks the rounds has none of their own.
  const isCompany = isVisit && scans.length === 0 && ofColleagues.length > 0
  const visits = gatherVisits(
    scans,
    known.flatMap((checkpoint) => {
      const { id, name, type = 'QR' } = checkpoint
      const scanMethod = scans.find(({ key }) => key === id)?.scanMethod ?? type
      return isCompany || ofColleagues.includes(checkpoint) ? [] : { key: id, name, scanMethod }
    }),
  )
  const visited = checkpoints.length + ofColleagues.length
  const expected = isCompany ? known.length : visits.length + ofColleagues.length
  // Whoever stays at the gate while a colleague walks has no score.
  const isRated = known.length > 0 && (scans.length > 0 || (ofColleagues.length === 0 && !isVisit))
  const isInTime = (checkpoint: ShiftCheckpoint) => {
    const pauses = listPauses(checkpoint, scans, input)
    const limitMs = readCadence(checkpoint.requiredCadenceMin) + CADENCE_TOLERANCE_MS
    return pauses.length > 0 && pauses.every((ms, i) => ms <= limitMs + (i === pauses.length - 1 ? WAITING_MS : 0))
  }
  // Of those whose interval was changed meanwhile nobody can say it.
  const canJudge = !isVisit && !input.isUnfinished
  const late = canJudge ? known.filter((checkpoint) => !checkpoint.hasNewCadence && !isInTime(checkpoint)) : []
  const isJudged = canJudge && (late.length > 0 || !known.some(({ hasNewCadence }) => hasNewCadence))
  return {
    shiftStartTime,
    shiftEndTime,
    checkpoints,
    totalCheckpointsVisited: visited,
    // One that was set up during the shift counts as soon as it is scanned.
    totalCheckpointsExpected: expected,
    // By the scans alone: the warnings of an overdue checkpoint stay on the phone, and everybody else would count more.
    complianceScore: isRated ? Math.round((visited * 100) / expected) : undefined,
    visits,
    colleagueIncidentCount: input.colleagueIncidentCount || undefined,
    scannedByColleagues: shared.length > 0 ? shared.map(({ name }) => name) : undefined,
    lastColleagueScanAt: findLastSharedScan(shared),
    isCadenceKept: isJudged ? late.length === 0 : undefined,
    longestPause: late
      .filter((one) => isVisited(one) || ofColleagues.includes(one))
      .map((one) => ({ name: one.name, ms: Math.max(...listPauses(one, scans, input)) }))
      .sort((one, other) => other.ms - one.ms)[0],
    incidents: entries.filter(isIncident).map(({ id, timestamp, content, metadata, laterNotes }) => ({
      id,
      timestamp,
      category: readText(metadata, 'category') ?? 'GENERAL',
      severity: readText(metadata, 'severity') ?? 'LOW',
      description: readText(metadata, 'description') ?? content,
      actionTaken: addLaterNotes(readText(metadata, 'actionTaken'), laterNotes),
      isUploadPending: metadata?.isUploadPending === true,
      isReviewed: metadata?.reviewed === true,
    })),
    activityTimeline: entries.filter(isActivity).map((entry) => toActivity(entry, media)),
    imageCount: entries.flatMap(findEntryMedia).length,
    isUploadPending: entries.some(({ metadata }) => metadata?.isUploadPending === true),
    locationPingCount,
    lateEntries: findLateEntries(entries, input.reportedAt),
  }
}

function findLastSharedScan(checkpoints: ShiftCheckpoint[]): number | undefined {
  const scans = checkpoints.flatMap(({ colleagueScans = [] }) => colleagueScans.filter(({ isShared }) => isShared))
  return scans.length > 0 ? Math.max(...scans.map(({ timestamp }) => timestamp)) : undefined
}

/**
 * Nothing is refused for coming late, so readers must see what a report's author could add at leisure. Incidents stand first:
 * of many entries only some are named.
 */
function findLateEntries(entries: ShiftEntry[], reportedAt = Number.POSITIVE_INFINITY): LateEntry[] | undefined {
  const ordered = [...entries.filter(isIncident), ...entries.filter((entry) => !isIncident(entry))]
  const late = ordered.flatMap((entry) => {
    const { timestamp, receivedAt = timestamp, content } = entry
    return isTold(entry) && receivedAt > reportedAt + SENDING_TIME_MS ? { timestamp, receivedAt, content } : []
  })
  return late.length > 0 ? late : undefined
}

/** Pictures stand among the media, with their words. Where some have not arrived, or all were lost, it is told here. */
function isActivity(entry: ShiftEntry): boolean {
  if (entry.type !== 'IMAGE') return !NO_ACTIVITY.has(entry.type)
  return Boolean(entry.metadata?.isUploadPending) || findEntryMedia(entry).length === 0
}

/** What a phone tells its officer, of a fix that failed or a checkpoint overdue, is nobody else's. */
export function isForReaders({ type, audience }: Pick<ShiftEntry, 'type' | 'audience'>): boolean {
  return audience !== 'internal' && !(type === 'SYSTEM' && audience === 'officer')
}

/** Where the phone checked in after the end is its officer's own business. */
export function isAfterWatch({ timestamp, metadata }: Pick<ShiftEntry, 'timestamp' | 'metadata'>, end = Infinity) {
  return metadata?.isManualCheckIn === true && timestamp > end
}

/** What documents may tell of a shift's entries, in their words. */
export function listForReaders<
  Entry extends Pick<ShiftEntry, 'type' | 'content' | 'timestamp' | 'metadata' | 'audience'>,
>(entries: Entry[], end?: number): Entry[] {
  return entries
    .filter((entry) => isForReaders(entry) && !isAfterWatch(entry, end))
    .map((entry) => ({ ...entry, content: tellPlace(entry) }))
}

/** In milliseconds. */
function readCadence(minutes = 0): number {
  return (minutes || DEFAULT_CHECKPOINT_CADENCE_MIN) * MINUTE_MS
}

/** Whoever walks every hour is some minutes earlier or later. */
const CADENCE_TOLERANCE_MS = 5 * MINUTE_MS

/** Before the end, officers wait at the gate for a relief who is late. */
const WAITING_MS = 25 * MINUTE_MS

/** Between two visits by anybody, begin and end of the shift included (ms); none where nobody came. */
function listPauses(
  { id, colleagueScans = [] }: ShiftCheckpoint,
  scans: CheckpointScan[],
  { shiftStartTime, shiftEndTime }: ShiftFactsInput,
): number[] {
  const visits = [...scans.filter(({ key }) => key === id), ...colleagueScans]
    .map(({ timestamp }) => timestamp)
    .sort((one, other) => one - other)
  return visits.length > 0 ? [...visits, shiftEndTime].map((time, i) => time - (visits[i - 1] ?? shiftStartTime)) : []
}

export function isIncident({ type }: Pick<ShiftEntry, 'type'>): boolean {
  return type === 'INCIDENT'
}

/** What no report may lack. */
function isTold({ type, metadata }: Pick<ShiftEntry, 'type' | 'metadata'>): boolean {
  return TOLD_TYPES.test(type) || metadata?.isManualCheckIn === true
}

/** By their number the backend sees whether a report lacks some. */
export function countToldEntries(entries: Pick<ShiftEntry, 'type' | 'audience' | 'metadata'>[]): number {
  return entries.filter((entry) => isTold(entry) && isForReaders(entry)).length
}

function readScan(entry: ShiftEntry, checkpoints: ShiftCheckpoint[]): CheckpointScan {
  const { content, timestamp, metadata } = entry
  const key = complianceCheckpointKey(entry) ?? ''
  const known = checkpoints.find(({ id, name }) => key === `id:${id}` || key === `name:${name.toLowerCase()}`)
  const doubt = findScanDoubt(metadata)
  return {
    key: known?.id ?? key,
    name: known?.name ?? readText(metadata, 'checkpointName') ?? (readNamedCheckpoint(content) || 'Unknown'),
    scanMethod: readText(metadata, 'scanMethod') ?? 'QR',
    timestamp,
    verified: doubt === undefined,
    doubt,
  }
}

/** Which checkpoint a scan belongs to. Those that waited on a phone may have lost its id. */
export function complianceCheckpointKey({ content, metadata }: Pick<ShiftEntry, 'content' | 'metadata'>) {
  const id = readText(metadata, 'checkpointId')
  if (id) return `id:${id}`
  const name = readText(metadata, 'checkpointName') ?? readNamedCheckpoint(content)
  if (name) return `name:${name.toLowerCase()}`
  const inParentheses = /\(([^)]+)\)/.exec(content)?.[1]
  return inParentheses === undefined ? null : `id:${inParentheses.trim()}`
}

function readNamedCheckpoint(content: string): string | undefined {
  return /Verified Checkpoint:\s*(.+)$/i.exec(content)?.[1]?.trim()
}

/** One for each checkpoint: its first scan that proved the place, else its first. */
function selectFirstScans(scans: CheckpointScan[]): ReportCheckpointScan[] {
  const first = new Map<string, CheckpointScan>()
  for (const scan of scans) {
    const known = first.get(scan.key)
    if (!known || (scan.verified && !known.verified)) first.set(scan.key, scan)
  }
  return [...first.values()].sort((one, other) => one.timestamp - other.timestamp).map(({ key: _, ...scan }) => scan)
}

function toActivity({ id, timestamp, type, content, metadata }: ShiftEntry, media: ReportMediaItem[]): ReportActivity {
  const action = readText(metadata, 'action')
  const own = media.filter((item) => item.id.startsWith(`${id}-`))
  return {
    timestamp,
    type: type as ReportActivity['type'],
    content:
      type === 'IMAGE' && metadata?.isUploadPending
        ? `${content}\n${PENDING_FILES}`
        : tellPlace({ type, content, metadata }),
    metadata: action ? { action } : undefined,
    media: own.length > 0 ? own : undefined,
  }
}

/** With how far the phone was from the site, if it was elsewhere. Scans have a proof of their own. */
export function tellPlace({ type, content, metadata }: Pick<ShiftEntry, 'type' | 'content' | 'metadata'>): string {
  const phonePlace = type === 'SCAN' ? undefined : describePhonePlace(metadata)
  return phonePlace ? `${content} (${phonePlace})` : content
}

function readText(metadata: ShiftEntry['metadata'], key: string): string | undefined {
  const value = metadata?.[key]
  return typeof value === 'string' && value.trim() ? value.trim() : undefined
}
