import { createLogger } from '../config/logger'
import type { LogEntry } from '../types/log'
import type { ReportMediaItem } from '../types/reportMedia'
import { findLogMedia, type LogMedia, readMediaLogId } from '../utils/logMedia'
import { getSignedUrl, getSignedUrlsBatch } from './signedUrls'

const logger = createLogger('MediaResolver')

/** Every photo, video and map picture of the entries with an address to show it from, oldest first. */
export async function resolveMediaFromLogs(entries: LogEntry[]): Promise<ReportMediaItem[]> {
  const media = entries.flatMap(findLogMedia)
  const inBucket = (bucket: string | null) => media.filter((medium) => medium.bucket === bucket)
  const items = [
    ...inBucket(null).map(({ item, reference }) => ({ ...item, url: reference })),
    ...(await resolveChatMedia(inBucket('chat_media'))),
    ...(await resolveIncidentMedia(inBucket('incidents'))),
  ]
  return items.sort((one, other) => (one.timestamp || 0) - (other.timestamp || 0))
}

/** The items by the timeline entry that they come from. */
export function groupMediaByLogId(items: ReportMediaItem[]): Map<string, ReportMediaItem[]> {
  const groups = new Map<string, ReportMediaItem[]>()
  for (const item of items) {
    const logId = readMediaLogId(item.id)
    if (logId) groups.set(logId, [...(groups.get(logId) ?? []), item])
  }
  return groups
}

async function resolveChatMedia(media: LogMedia[]): Promise<ReportMediaItem[]> {
  try {
    // One request for all; the single look-ups below then find nearly everything in the cache.
    await getSignedUrlsBatch('chat_media', listReferences(media))
    const items: ReportMediaItem[] = []
    for (const { item, reference } of media) {
      const url = await getSignedUrl('chat_media', reference)
      if (url) items.push({ ...item, url })
    }
    return items
  } catch (error) {
    logger.error('Failed to fetch signed URLs for chat media:', error)
    return []
  }
}

async function resolveIncidentMedia(media: LogMedia[]): Promise<ReportMediaItem[]> {
  try {
    const urls = await getSignedUrlsBatch('incidents', listReferences(media))
    return media.flatMap(({ item, reference }) => {
      const url = urls.get(reference)
      return url ? [{ ...item, url }] : []
    })
  } catch (error) {
    logger.error('Failed to fetch signed URLs for incident media:', error)
    return []
  }
}

function listReferences(media: LogMedia[]): string[] {
  return media.map(({ reference }) => reference)
}
