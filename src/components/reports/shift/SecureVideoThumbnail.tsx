import { Film, LoaderCircle, Play } from 'lucide-react'
import { memo, useRef, useState } from 'react'
import { useLoad } from '../../../controllers/useLoad'
import { getSignedUrl } from '../../../services/storageService'
import type { StorageBucket } from '../../../types/media'

interface SecureVideoThumbnailProps {
  bucket: StorageBucket
  storagePath: string
  /** Its place among the entry's videos, from 0. */
  index: number
}

/** A stored video that plays in its tile. */
export const SecureVideoThumbnail = memo(function SecureVideoThumbnail(props: SecureVideoThumbnailProps) {
  const { bucket, storagePath, index } = props
  const signing = useLoad(() => getSignedUrl(bucket, storagePath), [bucket, storagePath])
  const video = useRef<HTMLVideoElement>(null)
  const [isPlaying, setIsPlaying] = useState(false)
  const tile = 'relative aspect-square overflow-hidden rounded-xl border bg-muted'

  if (signing.status === 'loading') {
    return (
      <li className={`${tile} grid place-items-center`}>
        <LoaderCircle className="size-5 animate-spin text-muted-foreground" />
      </li>
    )
  }
  if (!signing.data) return null

  async function toggle() {
    if (isPlaying) {
      video.current?.pause()
      setIsPlaying(false)
      return
    }
    try {
      await video.current?.play()
      setIsPlaying(true)
    } catch {
      // The browser refused to play: the tile stays as it is.
    }
  }

  return (
    <li className={tile}>
      <button
        type="button"
        aria-label={`Play video ${index + 1}`}
        onClick={() => void toggle()}
        className="size-full -outline-offset-2"
      >
        <video
          ref={video}
          src={signing.data}
          preload="metadata"
          playsInline
          muted={!isPlaying}
          onEnded={() => setIsPlaying(false)}
          className="size-full object-cover"
        />
        {!isPlaying && (
          <span className="absolute inset-0 grid place-items-center bg-night/40 text-white">
            <Play className="size-5 fill-current" />
          </span>
        )}
        <span className="absolute bottom-1 left-1 flex items-center gap-1 rounded-md bg-night/80 px-1.5 py-0.5 font-mono text-2xs font-bold text-white">
          <Film className="size-2.5" /> VID
        </span>
      </button>
    </li>
  )
})
