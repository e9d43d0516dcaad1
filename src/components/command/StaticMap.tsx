/*
 * Shows a static map picture of one coordinate in a figure, with an optional tag and caption. It
 * draws nothing without an access token or a picture URL, nor when the picture failed and there is
 * no caption to keep.
 */
import { useState } from 'react'
import { MAP_ACCESS_TOKEN, staticMapUrl } from '../../config/mapboxConfig'
import { classNames } from '../../utils/classNames'

interface StaticMapProps {
  lat: number
  lng: number
  theme: string
  /** Six hexadecimal digits. */
  pinColor: string
  alt: string
  /** In the upper corner. */
  tag?: string
  /** Stays also where the picture does not load. */
  caption?: string
  className?: string
}

/** A picture of the place with a pin; nothing where no map can be had. */
export function StaticMap({ lat, lng, theme, pinColor, alt, tag, caption, className }: StaticMapProps) {
  // Set by the image's onError. The image is then left out, and the caption moves from its overlay
  // at the lower edge into the normal flow, where it gives the figure its height.
  const [hasFailed, setHasFailed] = useState(false)
  // Only the exact theme 'dark' selects the dark style; any other string gets the light one.
  const url = staticMapUrl(lat, lng, { styleId: theme === 'dark' ? 'dark-v11' : 'light-v11', pinColor })
  if (!MAP_ACCESS_TOKEN || !url || (hasFailed && !caption)) return null
  return (
    <figure className={classNames('relative overflow-hidden rounded-xl border bg-muted', className)}>
      {!hasFailed && (
        <img
          src={url}
          alt={alt}
          loading="lazy"
          onError={() => setHasFailed(true)}
          className="aspect-5/2 w-full object-cover sm:aspect-video"
        />
      )}
      {tag && (
        <span className="absolute top-2 right-2 rounded-md bg-night/80 px-1.5 py-0.5 font-mono text-2xs font-bold text-white">
          {tag}
        </span>
      )}
      {caption && (
        <figcaption
          className={classNames(
            'px-3 py-2 font-mono text-xs',
            !hasFailed && 'absolute inset-x-0 bottom-0 bg-night/70 text-white',
          )}
        >
          {caption}
        </figcaption>
      )}
    </figure>
  )
}
