import { Film, ImageOff } from 'lucide-react'
import { type ComponentProps, useState } from 'react'
import { classNames } from '../../utils/classNames'

/** A picture, or a tile that says so where it cannot be had. */
export function Picture({ alt, ...image }: ComponentProps<'img'> & { alt: string }) {
  const [brokenUrl, setBrokenUrl] = useState<string>()
  if (image.src && image.src !== brokenUrl) {
    return <img {...image} alt={alt} onError={() => setBrokenUrl(image.src)} />
  }
  return <Unavailable alt={alt} className={image.className} />
}

interface UnavailableProps {
  alt?: string
  isVideo?: boolean
  className?: string
}

export function Unavailable({ alt, isVideo = false, className }: UnavailableProps) {
  const Mark = isVideo ? Film : ImageOff
  return (
    <span
      className={classNames(
        '@container grid base:size-full place-content-center justify-items-center gap-1 bg-muted p-1 text-xs text-muted-foreground',
        className,
      )}
    >
      <Mark aria-hidden className="size-5" />
      {alt && <span className="sr-only">{alt}</span>}
      <span className="@max-[5rem]:sr-only">Unavailable</span>
    </span>
  )
}
