import { BUCKET_CONFIG } from '../config/storageBuckets'
import type { StorageBucket } from '../types/media'
import { isUuid } from './uuid'

const MB = 1_048_576

// biome-ignore lint/suspicious/noControlCharactersInRegex: control characters are what this looks for.
const FORBIDDEN_CHARACTERS = /[<>:"|?*\u0000-\u001f]/

export const INVALID_BUCKET = `Invalid bucket. Allowed: ${Object.keys(BUCKET_CONFIG).join(', ')}`

export const EMPTY_FILE = 'The file is empty. Choose it again, or another one.'

/** Callers may pass a name from a record or an address. */
export function isStorageBucket(name: string): name is StorageBucket {
  return Object.hasOwn(BUCKET_CONFIG, name)
}

/** Everybody stores files under their own id only. Returns what is wrong with the path, or null. */
export function validateStoragePath(path: string, userId: string): string | null {
  if (!path || !userId) return 'Path and userId are required'
  if (!isUuid(userId)) return 'Invalid user ID format'
  if (!path.startsWith(`${userId}/`)) return 'Access denied: Path must be within your user folder'
  if (/\.\.|\/\/|\\/.test(path)) return 'Invalid path: Path traversal not allowed'
  if (FORBIDDEN_CHARACTERS.test(path)) return 'Invalid path: Contains forbidden characters'
  return null
}

/** Returns why the bucket does not take the file, or null. */
export function validateStoredFile(bucket: StorageBucket, file: Blob): string | null {
  const { maxSizeBytes, allowedMimeTypes } = BUCKET_CONFIG[bucket]
  if (file.size > maxSizeBytes) {
    const sizeMb = Math.round((file.size / MB) * 10) / 10
    return `File too large: ${sizeMb}MB exceeds ${maxSizeBytes / MB}MB limit for ${bucket}`
  }
  // Phones hand over pictures without their content when these lie in a cloud that cannot be reached.
  if (file.size === 0) return EMPTY_FILE
  if (!allowedMimeTypes.includes(file.type.toLowerCase())) {
    return `Invalid file type: ${file.type}. Allowed types: ${allowedMimeTypes.join(', ')}`
  }
  return null
}
