import { isStoragePath } from '../../utils/storedPictures'
import { SecureImage } from './SecureImage'

interface CardPictureProps {
  /** The value of the record's picture field. */
  picture: string
  alt: string
  className?: string
}

/** A side of a licence or a certificate. */
export function CardPicture({ picture, ...others }: CardPictureProps) {
  const source = isStoragePath(picture) ? { storagePath: picture } : { src: picture }
  return <SecureImage bucket="guard_cards" {...source} {...others} />
}
