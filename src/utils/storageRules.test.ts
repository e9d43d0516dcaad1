import { expect, it } from 'vitest'
import type { StorageBucket } from '../types/media'
import { validateStoragePath, validateStoredFile } from './storageRules'

const ME = '0D3B0d3b-0000-4000-8000-00000000000a'
const MB = 1_048_576

it.each([
  [`${ME}/incidents/1_a.jpg`, ME, null],
  ['', ME, 'Path and userId are required'],
  [`${ME}/a.jpg`, '', 'Path and userId are required'],
  ['demo-officer/a.jpg', 'demo-officer', 'Invalid user ID format'],
  ['other/x.jpg', ME, 'Access denied: Path must be within your user folder'],
  [`${ME}x/a.jpg`, ME, 'Access denied: Path must be within your user folder'],
  [`${ME}/a/../b.jpg`, ME, 'Invalid path: Path traversal not allowed'],
  [`${ME}//b.jpg`, ME, 'Invalid path: Path traversal not allowed'],
  [`${ME}/a\\b.jpg`, ME, 'Invalid path: Path traversal not allowed'],
  [`${ME}/a:b.jpg`, ME, 'Invalid path: Contains forbidden characters'],
  [`${ME}/a\u001fb.jpg`, ME, 'Invalid path: Contains forbidden characters'],
])('path %j of %j: %j', (path, userId, problem) => {
  expect(validateStoragePath(path, userId)).toBe(problem)
})

it.each<[StorageBucket, number, string, string | null]>([
  ['avatars', 5 * MB, 'image/gif', null],
  ['avatars', 5 * MB + 1, 'image/gif', 'File too large: 5MB exceeds 5MB limit for avatars'],
  ['guard_cards', 12.34 * MB, 'text/plain', 'File too large: 12.3MB exceeds 10MB limit for guard_cards'],
  ['incidents', 100 * MB, 'IMAGE/HEIC', null],
  ['chat_media', 1, 'video/3gpp', null],
  ['chat_media', 0, 'image/jpeg', 'The file is empty. Choose it again, or another one.'],
  ['guard_cards', 1, 'image/heic', 'Invalid file type: image/heic. Allowed types: image/jpeg, image/png, image/webp'],
])('%s takes %d bytes of %s: %j', (bucket, size, type, problem) => {
  expect(validateStoredFile(bucket, { size, type } as Blob)).toBe(problem)
})
