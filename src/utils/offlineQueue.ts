/** The rules of the offline queue: what goes first, what merges, what a full storage keeps. */

import { IncidentSeverity, LogAudience, type LogEntry, LogEntryType } from '../types/log'
import type {
  ActionPriority,
  EntryMetadata,
  EntryPayload,
  OfflineActionType,
  OfflinePayloads,
  QueuedAction,
  QueuedActionOf,
  StatusPayload,
} from '../types/offline'
import type { GeoPoint, PathPoint } from '../types/site'
import { readTime } from './clock'
import { isUuid } from './uuid'

export const MAX_QUEUE_SIZE = 500
export const DEFAULT_MAX_RETRIES = 3
const INCIDENT_MAX_RETRIES = 5
const MAX_PATH_POINTS = 200
const PING_MERGE_MS = 60_000

export const ACTION_PRIORITIES: Record<OfflineActionType, ActionPriority> = {
  SCAN: 'high',
  INCIDENT: 'high',
  CHAT: 'normal',
  OBSERVATION: 'normal',
  STATUS_UPDATE: 'normal',
  SPEED_ANOMALY: 'normal',
  GEOFENCE_EVENT: 'normal',
  LOCATION_PING: 'low',
  PATH_POINTS: 'low',
}
const PRIORITY_WEIGHTS: Record<ActionPriority, number> = { high: 3, normal: 2, low: 1 }

export interface NewAction<Type extends OfflineActionType = OfflineActionType> {
  type: Type
  payload: OfflinePayloads[Type]
  timestamp?: number
  maxRetries?: number
}

export function createAction<Type extends OfflineActionType>(given: NewAction<Type>): QueuedActionOf<Type> {
  const { type, payload, timestamp = readTime() } = given
  const maxRetries = given.maxRetries ?? (type === 'INCIDENT' ? INCIDENT_MAX_RETRIES : DEFAULT_MAX_RETRIES)
  return {
    id: crypto.randomUUID(),
    type,
    payload,
    timestamp,
    maxRetries,
    retryCount: 0,
    priority: ACTION_PRIORITIES[type],
  }
}

export type EntryParameters = [
  userId: string,
  siteId: string | null,
  content: string,
  location: GeoPoint | null,
  metadata?: EntryMetadata,
]

export function toEntryPayload([userId, siteId, content, location, metadata]: EntryParameters): EntryPayload {
  return { userId, siteId, content, location, metadata }
}

/** The usable actions of a stored list; throws for anything but a list. */
export function parseActions<Action extends QueuedAction>(json: string): Action[] {
  const stored: unknown = JSON.parse(json)
  if (!Array.isArray(stored)) throw new TypeError('Not a list of actions')
  return stored
    .filter((entry) => entry?.id && entry.type && entry.payload && typeof entry.timestamp === 'number')
    .map((entry) => ({
      retryCount: 0,
      maxRetries: DEFAULT_MAX_RETRIES,
      priority: ACTION_PRIORITIES[entry.type as OfflineActionType] ?? 'normal',
      ...entry,
    }))
}

/** Calls for help first, for the line may hold for seconds only; then important actions, and of these the oldest. */
export function sortActions(actions: QueuedAction[]): QueuedAction[] {
  return [...actions].sort(
    (one, other) =>
      Number(isCallForHelp(other)) - Number(isCallForHelp(one)) ||
      PRIORITY_WEIGHTS[other.priority] - PRIORITY_WEIGHTS[one.priority] ||
      one.timestamp - other.timestamp,
  )
}

/** The recent ping of the same person with the newer position in it, or null when a new ping is due. */
export function mergePing(queue: QueuedAction[], payload: StatusPayload): QueuedAction | null {
  const now = readTime()
  const recent = queue.find(
    (action) =>
      action.type === 'LOCATION_PING' &&
      action.payload.userId === payload.userId &&
      now - action.timestamp < PING_MERGE_MS,
  ) as QueuedActionOf<'LOCATION_PING'> | undefined
  return recent ? { ...recent, payload, timestamp: timeOfMerge(recent) } : null
}

/** The person's waiting path with the new points at its end, or null when there is none yet. */
export function mergePath(queue: QueuedAction[], userId: string, points: PathPoint[]): QueuedAction | null {
  const waiting = queue.find((action) => action.type === 'PATH_POINTS' && action.payload.userId === userId) as
    | QueuedActionOf<'PATH_POINTS'>
    | undefined
  if (!waiting) return null
  const locations = limitPath([...waiting.payload.locations, ...points])
  return { ...waiting, payload: { userId, locations }, timestamp: timeOfMerge(waiting) }
}

export function limitPath(points: PathPoint[]): PathPoint[] {
  return points.slice(-MAX_PATH_POINTS)
}

/** Whether the action is to write this timeline entry, which the device shows already. */
export function standsForEntry({ payload }: QueuedAction, entryId: string): boolean {
  return 'metadata' in payload && (payload.metadata as EntryMetadata)?.originalLogId === entryId
}

interface OriginalEntry {
  id: string
  timestamp: number
  content?: string
  type?: LogEntryType
  audience?: LogAudience
  shiftId?: string
  metadata?: Record<string, unknown>
}

/** What the entry was on the device, as far as the action says so. */
export function readOriginalEntry(
  actionId: string,
  actionTime: number,
  given: EntryMetadata | undefined,
): OriginalEntry {
  const { originalType, originalAudience, originalContent, originalTimestamp, correction, ...metadata } = given ?? {}
  const type = Object.values(LogEntryType).find((known) => known === originalType)
  const audience = Object.values(LogAudience).find((known) => known === originalAudience)
  return {
    id: isUuid(metadata.originalLogId) ? metadata.originalLogId : actionId,
    timestamp: originalTimestamp ?? actionTime,
    ...(originalContent && { content: originalContent }),
    ...(type && { type }),
    ...(audience && { audience }),
    ...(isUuid(metadata.shiftId) && { shiftId: metadata.shiftId }),
    ...(given && { metadata }),
  }
}

/** The entry as the officer's timeline shows it. */
export function toTimelineEntry({ id, type, timestamp, payload }: QueuedAction): LogEntry {
  const { content = '', location, metadata } = payload as EntryPayload
  const { shiftId, ...original } = readOriginalEntry(id, timestamp, metadata)
  return { content, ...original, type: original.type ?? (type as LogEntryType), location: location ?? undefined }
}

/** How the failure of a scan begins that has arrived, though its checkpoint is gone. */
export const CHECKPOINT_GONE = 'Resource deleted: checkpoint'

/** Whether it is something that an officer has noticed, and not the phone by itself. */
export function isEntry({ type }: QueuedAction): boolean {
  return type === 'SCAN' || type === 'CHAT' || type === 'INCIDENT' || type === 'OBSERVATION'
}

/** An incident that somebody must hear of at once. */
export function isCallForHelp({ type, payload }: QueuedAction): boolean {
  const { severity } = (payload as EntryPayload).metadata ?? {}
  return type === 'INCIDENT' && (severity === IncidentSeverity.HIGH || severity === IncidentSeverity.CRITICAL)
}

/** The waiting entry with another text, or, for null, as the order to delete it. */
export function correctEntry(action: QueuedAction, content: string | null): QueuedAction {
  const entry = action.payload as EntryPayload
  const { originalLogId } = entry.metadata ?? {}
  const payload: EntryPayload =
    content === null
      ? { ...entry, content: '', metadata: { originalLogId, correction: 'deleted' } }
      : { ...entry, content, metadata: { ...entry.metadata, correction: 'edited' } }
  // Hardly later, for this may be the entry's own time, but enough to tell it from the state that is being sent.
  return { ...action, payload, timestamp: action.timestamp + 1 } as QueuedAction
}

/** What still fits when the device refuses the whole queue: a quarter of its usual size, important things first. */
export function cutToEssentials(queue: QueuedAction[]): QueuedAction[] {
  const emergencySize = MAX_QUEUE_SIZE / 4
  const oldest = (priority: ActionPriority, count: number) =>
    sortActions(queue.filter((action) => action.priority === priority)).slice(0, count)

  const high = oldest('high', emergencySize)
  const room = emergencySize - high.length
  const normal = oldest('normal', Math.floor(room * 0.75))
  return [...high, ...normal, ...oldest('low', room - normal.length)]
}

/** Always later than before, since the time also tells a merged action from the one that was sent. */
function timeOfMerge(action: QueuedAction): number {
  return Math.max(readTime(), action.timestamp + 1)
}
