/** Which pictures and videos a timeline entry carries. The app and the edge functions read them by these rules alone. */
import type { StorageBucket } from '../types/media'
import { isMediaUrl } from './storedPictures.ts'
import { toTexts } from './toTexts.ts'

export interface EntryMedium {
  /** The end of the medium's id, after that of its entry. */
  name: string
  type: 'photo' | 'video' | 'incident'
  /** Where the file lies; null when `reference` is an address or the whole picture. */
  bucket: 'chat_media' | 'incidents' | null
  reference: string
  caption?: string
}

interface MediaEntry {
  type: string
  content: string
  metadata?: Record<string, unknown> | null
}

export interface EntryFiles {
  bucket: StorageBucket
  /** Storage paths, addresses or whole pictures. */
  pictures: string[]
  videos: string[]
}

type Metadata = Record<string, unknown>
type Find = Omit<EntryMedium, 'caption'>

const UPLOAD_NOTE = /^[\w\s+]+Uploaded:\s*"(.*)"$/is

export function findEntryMedia({ type, content, metadata }: MediaEntry): EntryMedium[] {
  const known = metadata ?? {}
  const describe = (finds: Find[], caption: string) => finds.map((find) => ({ ...find, caption: caption || undefined }))

  if (type === 'IMAGE') return describe(findUploads(known), UPLOAD_NOTE.exec(content)?.[1] ?? content)
  if (type === 'INCIDENT') return describe(findEvidence(known), readText(known.description) || content)
  if (type !== 'SYSTEM' || !known.isManualCheckIn) return []
  const notes = readText(known.notes).trim()
  return describe(findProof(known), notes ? `Location Check-In: ${notes}` : 'Location Check-In')
}

/** What a timeline shows at its entry: of each photo one copy, the stored one before the device's own. */
export function findEntryFiles({ type, metadata }: MediaEntry): EntryFiles {
  const data = metadata ?? {}
  if (type === 'INCIDENT') return { bucket: 'incidents', pictures: toTexts(data.photos), videos: toTexts(data.videos) }
  const places =
    type === 'IMAGE'
      ? [data.storagePaths, data.storagePath, data.imageUrl, data.images, data.image, data.imageBase64]
      : [type === 'SYSTEM' && data.storagePath]
  return {
    bucket: 'chat_media',
    pictures: places.map(toTexts).find((texts) => texts.length > 0) ?? [],
    videos: type === 'IMAGE' ? toTexts(data.videoStoragePaths) : [],
  }
}

/** The device that took the photos has them in the entry besides, and shows those: each photo once, without a network. */
function findUploads({ images, image, storagePaths, storagePath, videoStoragePaths }: Metadata): Find[] {
  const inline = [...findInline(images, (n) => `images-${n}`), ...findInline(image, () => 'image')]
  const stored = [...findStored(storagePaths, 'photo'), ...findStored(storagePath, 'photo')]
  return [...(inline.length > 0 ? inline : stored), ...findStored(videoStoragePaths, 'video')]
}

/** Photos keep their order, whether they are stored files, addresses or whole pictures. */
function findEvidence({ photos, videos }: Metadata): Find[] {
  return [
    ...findTexts(photos, (text, n) =>
      isMediaUrl(text)
        ? [{ name: `incident-${n}`, type: 'incident', bucket: null, reference: text }]
        : [{ name: `incident-photo-${n}`, type: 'incident', bucket: 'incidents', reference: text }],
    ),
    ...findTexts(videos, (text, n) =>
      isMediaUrl(text) ? [] : [{ name: `incident-video-${n}`, type: 'video', bucket: 'incidents', reference: text }],
    ),
  ]
}

function findProof({ photoProof, imageBase64, storagePaths, storagePath }: Metadata): Find[] {
  return [
    ...findInline(photoProof, () => 'photo-900'),
    ...findInline(imageBase64, () => 'photo-901'),
    ...findStored(storagePaths, 'photo'),
    ...findStored(storagePath, 'photo'),
  ]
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
