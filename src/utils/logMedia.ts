import { staticMapUrl } from '../config/mapboxConfig'
import { type LogEntry, LogEntryType } from '../types/log'
import type { StorageBucket } from '../types/media'
import type { ReportMediaItem } from '../types/reportMedia'
import { findEntryMedia } from './entryMedia'

/** A photo, video or map picture of a timeline entry, before its file has an address. */
export interface LogMedia {
  item: Omit<ReportMediaItem, 'url'>
  /** Where the file lies; null when `reference` is an address itself. */
  bucket: StorageBucket | null
  reference: string
}

const UUID_START = /^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}/i
/** The id of an item whose entry was not named by the app. */
const ITEM_ID = /^(.+?)-(?:(?:incident-)?(?:photo|video|map|images?)(?:-\d+)?|incident-\d+)$/i

export function findLogMedia(entry: LogEntry): LogMedia[] {
  const { id, timestamp } = entry
  const media = findEntryMedia(entry).map(({ name, type, bucket, reference, caption }): LogMedia => {
    const item = { id: `${id}-${name}`, timestamp, type, caption }
    return { bucket, reference, item: type === 'video' ? { ...item, isVideo: true } : item }
  })
  return [...media, ...findCheckInMap(entry)]
}

/** The id of the entry that a media item belongs to. */
export function readMediaLogId(itemId: string): string | undefined {
  return UUID_START.exec(itemId)?.[0] ?? ITEM_ID.exec(itemId)?.[1]
}

function findCheckInMap({ id, type, timestamp, metadata }: LogEntry): LogMedia[] {
  if (type !== LogEntryType.SYSTEM || !metadata?.isManualCheckIn) return []
  const url = staticMapUrl(toNumber(metadata.lat), toNumber(metadata.lng))
  if (!url) return []
  const caption = 'Location Check-In Map Snapshot'
  return [
    { bucket: null, reference: url, item: { id: `${id}-map`, timestamp, type: 'photo', caption, thumbnail: url } },
  ]
}

function toNumber(value: unknown): number {
  const isNumeric = typeof value === 'number' || (typeof value === 'string' && value.trim() !== '')
  return isNumeric ? Number(value) : Number.NaN
}
