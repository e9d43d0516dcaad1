import { LoaderCircle, MapPinOff } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { MAP_ACCESS_TOKEN, staticMapUrl } from '../../config/mapboxConfig'
import { useTheme } from '../../providers/ThemeProvider'
import type { MapPoint } from '../../types/maps'
import { classNames } from '../../utils/classNames'

interface LocationPreviewProps {
  position: MapPoint | null | undefined
  /** Six hexadecimal digits. */
  pinColor: string
  alt: string
  /** What stands there without a position. */
  waitingText: string
  isWaiting: boolean
  /** Badges over the picture. */
  children?: ReactNode
}

/** Where the officer stands, as a picture that costs no map. */
export function LocationPreview({ position, pinColor, alt, waitingText, isWaiting, children }: LocationPreviewProps) {
  const { theme } = useTheme()
  const [loadedUrl, setLoadedUrl] = useState('')
  const [hasFailed, setHasFailed] = useState(false)
  // Settled at the start: the form below must not jump under the finger when position or picture come, or do not.
  const [hasRoomForMap] = useState(() => MAP_ACCESS_TOKEN !== '' && navigator.onLine)
  const styleId = theme === 'dark' ? 'dark-v11' : 'light-v11'
  const picture = position && hasRoomForMap && staticMapUrl(position.lat, position.lng, { styleId, pinColor })
  const url = picture && !hasFailed && `${picture}&attribution=false&logo=false`
  const text = position ? 'Map unavailable' : waitingText

  return (
    <div
      className={classNames(
        'relative grid place-items-center overflow-hidden rounded-xl border bg-muted',
        hasRoomForMap ? 'aspect-video' : 'h-28 pt-6',
      )}
    >
      {url ? (
        <img
          src={url}
          alt={alt}
          draggable={false}
          onLoad={() => setLoadedUrl(url)}
          onError={() => setHasFailed(true)}
          className={classNames(
            'size-full object-cover transition-opacity duration-500',
            loadedUrl !== url && 'animate-pulse opacity-0',
          )}
        />
      ) : (
        <p className="flex items-center gap-2 px-4 text-sm text-muted-foreground">
          {!position && isWaiting ? <LoaderCircle className="size-5 animate-spin" /> : <MapPinOff className="size-5" />}
          {text}
        </p>
      )}
      <div className="absolute inset-x-2 top-2 flex items-start justify-between gap-2">{children}</div>
    </div>
  )
}
