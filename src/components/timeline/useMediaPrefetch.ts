import { useEffect } from 'react'
import { prefetchSecureImages } from '../../services/media/secureImageUrls'
import { prefetchVideoPreviews } from '../../services/storageService'
import type { LogEntry } from '../../types/log'
import { type EntryFiles, findEntryFiles } from '../../utils/entryMedia'
import { isStoragePath } from '../../utils/storedPictures'

/** Asks for the addresses of all shown files at once, not for each when it comes into sight. */
export function useMediaPrefetch(logs: LogEntry[], avatar?: string): void {
  useEffect(() => {
    const files = logs.map(findEntryFiles)
    for (const bucket of ['chat_media', 'incidents'] as const) {
      const collect = (kind: keyof Omit<EntryFiles, 'bucket'>) =>
        files.flatMap((file) => (file.bucket === bucket ? file[kind].filter(isStoragePath) : []))
      const pictures = collect('pictures')
      const videos = collect('videos')
      if (pictures.length > 0) prefetchSecureImages(bucket, pictures)
      if (videos.length > 0) void prefetchVideoPreviews(bucket, videos)
    }
  }, [logs])
  useEffect(() => {
    if (avatar && isStoragePath(avatar)) prefetchSecureImages('avatars', [avatar])
  }, [avatar])
}
