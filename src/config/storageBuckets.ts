import type { StorageBucket } from '../types/media'

const MB = 1_048_576
const EVIDENCE_TYPES = [
  'image/jpeg',
  'image/png',
  'image/webp',
  'image/heic',
  'image/heif',
  'video/mp4',
  'video/quicktime',
  'video/webm',
  'video/3gpp',
]

interface BucketLimits {
  maxSizeBytes: number
  allowedMimeTypes: string[]
  /** Its files can be read without a signed address. */
  isPublic: boolean
}

/** The backend has the same limits; these here spare people the upload of a file that it will refuse. */
export const BUCKET_CONFIG: Record<StorageBucket, BucketLimits> = {
  avatars: {
    maxSizeBytes: 5 * MB,
    allowedMimeTypes: ['image/jpeg', 'image/png', 'image/webp', 'image/gif'],
    isPublic: true,
  },
  guard_cards: {
    maxSizeBytes: 10 * MB,
    allowedMimeTypes: ['image/jpeg', 'image/png', 'image/webp'],
    isPublic: false,
  },
  incidents: { maxSizeBytes: 100 * MB, allowedMimeTypes: EVIDENCE_TYPES, isPublic: false },
  chat_media: { maxSizeBytes: 100 * MB, allowedMimeTypes: EVIDENCE_TYPES, isPublic: false },
}
