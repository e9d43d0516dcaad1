import { staticMapUrl } from '../config/mapboxConfig'
import { type LogEntry, LogEntryType } from '../types/log'
import type { StorageBucket } from '../types/media'
import type { ReportMediaItem } from '../types/reportMedia'

/** A photo, video or map picture of a timeline entry, before its file has an address. */
export interface LogMedia {
  item: Omit<ReportMediaItem, 'url'>
  /** Where the file lies; null when `reference` is an address itself. */
  bucket: StorageBucket | null
  reference: string
}

/** What a medium adds to its entry. `name` is the end of the item's id. */
type Find = Pick<LogMedia, 'bucket' | 'reference'> & { name: string; type: 'photo' | 'video' | 'incident' }
type Metadata = Record<string, unknown>

const UPLOAD_NOTE = /^[\w\s+]+Uploaded:\s*"(.*)"$/is
const UUID_START = /^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}/i
/** The id of an item whose entry was not named by the app. */
const ITEM_ID = /^(.+?)-(?:(?:incident-)?(?:photo|video|map|images?)(?:-\d+)?|incident-\d+)$/i

export function findLogMedia(entry: LogEntry): LogMedia[] {
  const { id, type, timestamp, content, metadata = {} } = entry
  const describe = (finds: Find[], caption: string): LogMedia[] =>
    finds.map(({ name, type: mediaType, bucket, reference }) => {
      const item = { id: `${id}-${name}`, timestamp, type: mediaType, caption: caption || undefined }
      return { bucket, reference, item: mediaType === 'video' ? { ...item, isVideo: true } : item }
    })

  if (type === LogEntryType.IMAGE) return describe(findUploads(metadata), UPLOAD_NOTE.exec(content)?.[1] ?? content)
  if (type === LogEntryType.INCIDENT) return describe(findEvidence(metadata), readText(metadata.description) || content)
  if (type !== LogEntryType.SYSTEM || !metadata.isManualCheckIn) return []
  const notes = readText(metadata.notes).trim()
  return [
    ...describe(findProof(metadata), notes ? `Location Check-In: ${notes}` : 'Location Check-In'),
    ...describe(findMap(metadata), 'Location Check-In Map Snapshot').map(({ item, ...media }) => ({
      ...media,
      item: { ...item, thumbnail: media.reference },
    })),
  ]
}

/** The id of the entry that a media item belongs to. */
export function readMediaLogId(itemId: string): string | undefined {
  return UUID_START.exec(itemId)?.[0] ?? ITEM_ID.exec(itemId)?.[1]
}

function findUploads({ images, image, storagePaths, storagePath, videoStoragePaths }: Metadata): Find[] {
  return [
    ...findInline(images, (n) => `images-${n}`),
    ...findInline(image, () => 'image'),
    ...findStored(storagePaths, 'photo'),
    ...findStored(storagePath, 'photo'),
    ...findStored(videoStoragePaths, 'video'),
  ]
}

function findEvidence({ photos, videos }: Metadata): Find[] {
  const isAddress = (text: string) => /^(data:|http)/.test(text)
  const toStored = (type: 'incident' | 'video', name: string) => (text: string, n: number) =>
    isAddress(text) ? [] : [{ name: `incident-${name}-${n}`, type, bucket: 'incidents' as const, reference: text }]
  return [
    ...findTexts(photos, (text, n) =>
      isAddress(text) ? [{ name: `incident-${n}`, type: 'incident', bucket: null, reference: text }] : [],
    ),
    ...findTexts(photos, toStored('incident', 'photo')),
    ...findTexts(videos, toStored('video', 'video')),
  ]
}

function findProof({ photoProof, imageBase64, imageUrl, storagePaths, storagePath }: Metadata): Find[] {
  return [
    ...findInline(photoProof, () => 'photo-900'),
    ...findInline(imageBase64, () => 'photo-901'),
    ...findTexts(imageUrl, (text) => [{ name: 'photo-902', type: 'photo', bucket: null, reference: text }]),
    ...findStored(storagePaths, 'photo'),
    ...findStored(storagePath, 'photo'),
  ]
}

function findMap({ lat, lng }: Metadata): Find[] {
  const url = staticMapUrl(toNumber(lat), toNumber(lng))
  return url ? [{ name: 'map', type: 'photo', bucket: null, reference: url }] : []
}

/** Pictures that the entry itself holds. */
function findInline(value: unknown, name: (n: number) => string): Find[] {
  return findTexts(value, (text, n) =>
    text.startsWith('data:') ? [{ name: name(n), type: 'photo', bucket: null, reference: text }] : [],
  )
}

function findStored(value: unknown, type: 'photo' | 'video'): Find[] {
  return findTexts(value, (text, n) =>
    text.startsWith('data:') ? [] : [{ name: `${type}-${n}`, type, bucket: 'chat_media', reference: text }],
  )
}

/** Metadata is free: whatever is neither a text nor a list of texts counts as absent. */
function findTexts(value: unknown, find: (text: string, n: number) => Find[]): Find[] {
  const values: unknown[] = Array.isArray(value) ? value : [value]
  return values.flatMap((text, n) => (typeof text === 'string' && text ? find(text, n) : []))
}

function readText(value: unknown): string {
  return typeof value === 'string' ? value : ''
}

function toNumber(value: unknown): number {
  const isNumeric = typeof value === 'number' || readText(value).trim() !== ''
  return isNumeric ? Number(value) : Number.NaN
}
