import type { LogEntry } from '../../types/log'
import type { StorageBucket } from '../../types/media'
import { findEntryFiles } from '../../utils/entryMedia'
import { isStoragePath } from '../../utils/storedPictures'
import { PendingFiles } from '../media/PendingFiles'
import { SecureImage } from '../media/SecureImage'
import { MediaStrip, MediaTile } from '../ui/MediaStrip'
import { readMetadata } from './entryRules'
import { type OpenedVideo, VideoThumb } from './VideoThumb'

export interface OpenedImages {
  images: string[]
  bucket: StorageBucket
  initialIndex: number
}

/** Opens the viewers; stays the same between drawings. */
export interface OpenFiles {
  showImages: (opened: OpenedImages) => void
  showVideo: (video: OpenedVideo) => void
}

export function EntryMedia({ entry, openFiles }: { entry: LogEntry; openFiles: OpenFiles }) {
  const { bucket, pictures, videos } = findEntryFiles(entry)
  // The phone that took them shows its own.
  const isPending = Boolean(readMetadata(entry).isUploadPending) && pictures.every(isStoragePath)
  const ownCopies = [readMetadata(entry).images ?? readMetadata(entry).image].flat()
  return (
    <>
      {pictures.length + videos.length > 0 && (
        <MediaStrip label="Evidence">
          {pictures.map((picture, index) => {
            const ownCopy = ownCopies[index]
            return (
              <MediaTile
                // biome-ignore lint/suspicious/noArrayIndexKey: one entry may hold the same picture twice.
                key={`${index}-${picture.slice(-64)}`}
                label={`View image ${index + 1} of ${pictures.length}`}
                onOpen={() => openFiles.showImages({ images: pictures, bucket, initialIndex: index })}
              >
                <SecureImage
                  bucket={bucket}
                  {...(isStoragePath(picture) ? { storagePath: picture } : { src: picture })}
                  alt={`Evidence ${index + 1}`}
                  // Without a network the device still has what it took.
                  fallbackSrc={typeof ownCopy === 'string' ? ownCopy : undefined}
                />
              </MediaTile>
            )
          })}
          {videos.map((path) => (
            <VideoThumb key={path} storagePath={path} bucket={bucket} onOpen={openFiles.showVideo} />
          ))}
        </MediaStrip>
      )}
      {isPending && <PendingFiles />}
    </>
  )
}
