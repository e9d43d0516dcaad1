import { findEntryMedia } from '../../../src/utils/entryMedia.ts'
import { isAfterWatch } from '../../../src/utils/reports/shiftFacts.ts'
import { type EntryRow, type ReportRow, readTimes } from './shiftRecord.ts'

/** A picture or video of a shift, still where it is stored. */
export interface StoredMedium {
  /** Begins with the id of its timeline entry. */
  id: string
  timestamp: number
  type: 'photo' | 'video' | 'incident'
  caption?: string
  /** A path in the storage, or a whole data address. */
  source: { bucket: 'chat_media' | 'incidents'; path: string } | { dataUrl: string }
}

/**
 * The media of a shift's entries. Addresses elsewhere on the web are left out, so that reading a report tells nobody
 * about its readers; so are paths outside the officer's own folder at this agency, which the functions could open but the
 * officer not.
 */
export function collectShiftMedia(report: ReportRow, entries: EntryRow[]): StoredMedium[] {
  const folder = `${report.guard_id}/${report.organization_id}/`
  const { shiftEndTime } = readTimes(report)
  return entries.flatMap((entry) => {
    const timestamp = Date.parse(entry.timestamp)
    if (isAfterWatch({ ...entry, timestamp }, shiftEndTime)) return []
    const known = new Set<string>()
    return findEntryMedia(entry).flatMap(({ name, type, bucket, reference, caption }): StoredMedium[] => {
      const source = known.has(reference) ? null : toSource(reference, bucket, folder)
      known.add(reference)
      const item = {
        id: `${entry.id}-${name}`,
        timestamp,
        type,
        caption,
      }
      return source ? [{ ...item, source }] : []
    })
  })
}

function toSource(
  reference: string,
  bucket: 'chat_media' | 'incidents' | null,
  folder: string,
): StoredMedium['source'] | null {
  if (/^data:image\/(jpeg|png|webp|gif);base64,/i.test(reference)) return { dataUrl: reference }
  const isOwn = reference.startsWith(folder) && !reference.includes('..') && !reference.includes('//')
  return bucket && isOwn ? { bucket, path: reference } : null
}
