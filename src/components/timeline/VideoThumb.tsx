import { memo } from 'react'
import { useLoad } from '../../controllers/useLoad'
import { getVideoPreview } from '../../services/storageService'
import type { StorageBucket } from '../../types/media'
import { MediaTile } from '../ui/MediaStrip'

export interface OpenedVideo {
  src: string
  posterSrc: string | null
}

interface VideoThumbProps {
  /** A path in the bucket, or an address. */
  storagePath: string
  bucket: StorageBucket
  onOpen: (video: OpenedVideo) => void
}

/** One stored video as a small tile; nothing when it has no address. */
export const VideoThumb = memo(function VideoThumb({ storagePath, bucket, onOpen }: VideoThumbProps) {
  const preview = useLoad(() => getVideoPreview(bucket, storagePath), [bucket, storagePath])
  if (preview.status === 'loading') return <MediaTile isVideo isLoading label="Loading video" />
  const { signedUrl, thumbnailUrl } = preview.data ?? {}
  if (!signedUrl) return null
  return (
    <MediaTile isVideo label="Play video" onOpen={() => onOpen({ src: signedUrl, posterSrc: thumbnailUrl ?? null })}>
      {thumbnailUrl ? (
        <img src={thumbnailUrl} alt="" />
      ) : (
        <span className="absolute inset-0 bg-linear-to-br from-muted to-night" />
      )}
    </MediaTile>
  )
})
