import type { LogEntry } from '../types/log'
import type { StorageBucket } from '../types/media'
import type { ReportMediaItem } from '../types/reportMedia'
import { findEntryMedia } from './entryMedia'

/** A photo or video of a timeline entry, before its file has an address. */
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
  return findEntryMedia(entry).map(({ name, type, bucket, reference, caption }): LogMedia => {
    const item = { id: `${id}-${name}`, timestamp, type, caption }
    return { bucket, reference, item: type === 'video' ? { ...item, isVideo: true } : item }
  })
}

/** The id of the entry that a media item belongs to. */
export function readMediaLogId(itemId: string): string | undefined {
  return UUID_START.exec(itemId)?.[0] ?? ITEM_ID.exec(itemId)?.[1]
}
