import { ImageOff, LoaderCircle } from 'lucide-react'
import { type ComponentProps, useState } from 'react'
import { useLoad } from '../../controllers/useLoad'
import { fetchSecureImageUrl, readSecureImageUrl } from '../../services/media/secureImageUrls'
import type { StorageBucket } from '../../types/media'
import { classNames } from '../../utils/classNames'

interface SecureImageProps extends ComponentProps<'img'> {
  bucket: StorageBucket
  /** The picture's path in the bucket, when there is no `src` to show directly. */
  storagePath?: string | null
  alt: string
  /** Shown in place of a picture that cannot be had. */
  fallbackSrc?: string
}

/** A picture that may lie in a private bucket. One that could not be loaded is tried again when it is shown again. */
export function SecureImage(props: SecureImageProps) {
  return <Picture key={props.src || props.storagePath} {...props} />
}

function Picture({ bucket, storagePath, src, fallbackSrc, onError, ...attributes }: SecureImageProps) {
  const [brokenUrl, setBrokenUrl] = useState<string>()
  const signing = useLoad(
    async () => (src || !storagePath ? null : fetchSecureImageUrl(bucket, storagePath)),
    [src, bucket, storagePath],
  )
  const known = storagePath ? readSecureImageUrl(bucket, storagePath) : null
  const url = src || signing.data || known
  const image = { loading: 'lazy', decoding: 'async', ...attributes } as const

  if (url && url !== brokenUrl) {
    return (
      <img
        {...image}
        src={url}
        alt={attributes.alt}
        onError={(event) => {
          setBrokenUrl(url)
          // A picture scrolled into view after an hour had an address that has ended: it gets a new one.
          void signing.reload()
          onError?.(event)
        }}
      />
    )
  }
  const isLoading = !src && Boolean(storagePath) && (signing.status === 'loading' || signing.isReloading)
  if (fallbackSrc && !isLoading) return <img {...image} src={fallbackSrc} alt={attributes.alt} />
  const Icon = isLoading ? LoaderCircle : ImageOff
  return (
    <span
      // Without a text it is decoration, as the picture would be.
      {...(attributes.alt ? { role: 'img', 'aria-label': attributes.alt } : { 'aria-hidden': true })}
      aria-busy={isLoading}
      className={classNames('grid place-items-center bg-muted text-muted-foreground', attributes.className)}
      style={attributes.style}
    >
      <Icon className={classNames('size-5', isLoading && 'animate-spin')} />
    </span>
  )
}
