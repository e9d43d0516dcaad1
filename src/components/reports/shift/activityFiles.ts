import type { LogEntry } from '../../../types/log'
import { toTexts } from '../../../utils/toTexts'

/** Pictures are paths in storage, addresses or whole pictures; videos are paths. */
export function findActivityFiles({ type, metadata = {} }: LogEntry): { pictures: string[]; videos: string[] } {
  if (type === 'INCIDENT') return { pictures: toTexts(metadata.photos), videos: toTexts(metadata.videos) }
  if (type !== 'IMAGE') return { pictures: [], videos: [] }
  const { storagePaths, storagePath, images, image, imageUrl, imageBase64, videoStoragePaths } = metadata
  const sources = [storagePaths, storagePath, images, image, imageUrl, imageBase64].map(toTexts)
  return { pictures: sources.find(({ length }) => length > 0) ?? [], videos: toTexts(videoStoragePaths) }
}
