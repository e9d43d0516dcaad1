import { isStoragePath } from '../../utils/storedPictures'
import { SecureImage } from '../media/SecureImage'
import { Avatar } from '../ui/Avatar'

/** `avatar` is a path in the store or an address. */
export function OfficerPicture({ name, avatar }: { name: string; avatar?: string }) {
  if (!avatar) return <Avatar name={name} size={32} />
  return (
    <SecureImage
      bucket="avatars"
      {...(isStoragePath(avatar) ? { storagePath: avatar } : { src: avatar })}
      alt={name}
      className="size-8 shrink-0 rounded-full object-cover"
    />
  )
}
