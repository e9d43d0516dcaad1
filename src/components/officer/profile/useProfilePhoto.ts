import { useState } from 'react'
import { createLogger } from '../../../config/logger'
import { deleteFile, getPublicUrl, uploadBase64Image } from '../../../services/storageService'
import { getErrorMessage } from '../../../utils/errors'
import { extractAvatarStoragePath } from '../../../utils/storedPictures'

const logger = createLogger('UserProfile')

const BUCKET = 'avatars'

/** Stores a new profile photo, and removes the old one once the profile names the new one. */
export function useProfilePhoto(
  userId: string,
  currentPhoto: string | undefined,
  savePhoto: (avatar: string) => Promise<boolean>,
) {
  const [isUploading, setIsUploading] = useState(false)

  async function change(dataUrl: string) {
    setIsUploading(true)
    const oldPath = extractAvatarStoragePath(currentPhoto)
    const newPath = await upload(userId, dataUrl)
    // A photo that cannot be uploaded is kept in the profile itself.
    const isSaved = await savePhoto((newPath && getPublicUrl(BUCKET, newPath)) || dataUrl)
    setIsUploading(false)
    if (isSaved && newPath && oldPath && oldPath !== newPath) await removeOld(userId, oldPath)
  }

  return { isUploading, change: (dataUrl: string) => void change(dataUrl) }
}

async function upload(userId: string, dataUrl: string): Promise<string | null> {
  try {
    const { path, error } = await uploadBase64Image(BUCKET, `${userId}/avatar_${Date.now()}.jpg`, dataUrl)
    if (!error) return path
    logger.error('Photo upload failed:', error)
  } catch (error) {
    logger.error('Photo upload failed:', error)
  }
  return null
}

async function removeOld(userId: string, path: string): Promise<void> {
  const error = await deleteFile(BUCKET, path, userId).then(
    (answer) => answer.error,
    (failure) => failure,
  )
  if (error) logger.warn('The old photo could not be removed:', getErrorMessage(error))
}
