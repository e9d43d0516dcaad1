import { useState } from 'react'
import type { StorageBucket } from '../../types/media'
import { SecureImage } from '../media/SecureImage'
import { Lightbox } from '../ui/Lightbox'

const LABELS = { close: 'Close image viewer', previous: 'Previous image', next: 'Next image' }

interface LogImageViewerProps {
  /** Storage paths or addresses. */
  images: string[]
  bucket: StorageBucket
  initialIndex?: number
  onClose: () => void
  isStoragePath: (reference: string) => boolean
}

/** Pages through the pictures of one timeline entry, round and round. */
export function LogImageViewer({ images, bucket, initialIndex = 0, onClose, isStoragePath }: LogImageViewerProps) {
  const [index, setIndex] = useState(initialIndex)
  const image = images[index]
  const hasOthers = images.length > 1
  const step = (by: number) => setIndex((current) => (current + by + images.length) % images.length)
  if (!image) return null
  return (
    <Lightbox
      subject="image"
      labels={LABELS}
      onClose={onClose}
      onPrevious={hasOthers ? () => step(-1) : undefined}
      onNext={hasOthers ? () => step(1) : undefined}
      caption={hasOthers && `${index + 1} / ${images.length}`}
    >
      <SecureImage
        bucket={bucket}
        {...(isStoragePath(image) ? { storagePath: image } : { src: image })}
        alt="Full size evidence"
        className="max-h-full min-h-24 max-w-full min-w-24 rounded-lg object-contain"
      />
    </Lightbox>
  )
}
