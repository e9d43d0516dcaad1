/** The places in which the backend keeps files. */
export const StorageBucket = {
  AVATARS: 'avatars',
  GUARD_CARDS: 'guard_cards',
  INCIDENTS: 'incidents',
  CHAT_MEDIA: 'chat_media',
} as const
export type StorageBucket = (typeof StorageBucket)[keyof typeof StorageBucket]

export interface StorageError {
  message: string
}

export interface UploadResult {
  /** Where the file lies in its bucket; "" when it was not stored. */
  path: string
  error: StorageError | null
}

/** Bytes sent so far and in all; `percent` is a whole number. */
export interface UploadProgress {
  loaded: number
  total: number
  percent: number
}

export interface VideoPreview {
  signedUrl: string | null
  /** A small picture as a data URL. */
  thumbnailUrl: string | null
}
