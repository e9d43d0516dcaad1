/** One's own profile photo: stored at once, or kept on the device until there is a network. */
import { createLogger } from '../../config/logger'
import { getErrorMessage } from '../../utils/errors'
import { runAlone } from '../../utils/runAlone'
import { extractAvatarStoragePath } from '../../utils/storedPictures'
import { readAnswer } from '../backend/backendAnswers'
import { backendClient, requireBackendClient } from '../backendClient'
import { keepSending } from '../offline/keepSending'

const logger = createLogger('UserProfile')

const BUCKET = 'avatars'
const PHOTO_EVENT = 'tq_profile_photo'

const keyOf = (userId: string) => `tq_offline_photo:${userId}`

export const readWaitingPhoto = (userId: string) => localStorage.getItem(keyOf(userId))

/** Takes a photo as a data URL. Throws when the device has no room for it. */
export function keepProfilePhoto(userId: string, dataUrl: string): void {
  localStorage.setItem(keyOf(userId), dataUrl)
  window.dispatchEvent(new Event(PHOTO_EVENT))
}

export function onWaitingPhotoChange(listener: () => void): () => void {
  window.addEventListener(PHOTO_EVENT, listener)
  return () => window.removeEventListener(PHOTO_EVENT, listener)
}

type Adopt = (userId: string, avatar: string) => void

/** Stores the signed-in person's photo as soon as the backend takes it, for as long as the page lives. */
export function watchWaitingPhoto(adopt: Adopt, signal = new AbortController().signal): void {
  const send = () =>
    sendWaitingPhoto(adopt).catch((error) => {
      logger.warn('The profile photo still waits:', getErrorMessage(error))
      return false
    })
  keepSending(send, PHOTO_EVENT, signal)
}

/** True when none waits. */
export async function sendWaitingPhoto(adopt: Adopt): Promise<boolean> {
  const session = await backendClient?.auth.getSession()
  const userId = session?.data.session?.user.id
  // Also while a sign-in that has run out cannot be renewed.
  if (!userId) return false
  if (!readWaitingPhoto(userId)) return true
  if (!navigator.onLine) return false
  await runAlone(PHOTO_EVENT, () => storePhoto(userId, adopt))
  return !readWaitingPhoto(userId)
}

async function storePhoto(userId: string, adopt: Adopt): Promise<void> {
  const photo = readWaitingPhoto(userId)
  if (!photo) return
  // Every sign-in loads this file, and hardly any of them brings a photo.
  const { deleteFile, getPublicUrl, uploadBase64Image } = await import('../storageService')
  const { path, error } = await uploadBase64Image(BUCKET, `${userId}/avatar_${Date.now()}.jpg`, photo)
  const avatar = path && getPublicUrl(BUCKET, path)
  if (!avatar) throw error ?? new Error('The photo has no address')
  const profiles = requireBackendClient().from('profiles')
  const old = await readAnswer<{ avatar_url: string | null }>(profiles.select('avatar_url').eq('id', userId).single())
  await readAnswer(profiles.update({ avatar_url: avatar }).eq('id', userId))
  adopt(userId, avatar)
  // Another one may have been taken meanwhile.
  if (readWaitingPhoto(userId) === photo) localStorage.removeItem(keyOf(userId))
  window.dispatchEvent(new Event(PHOTO_EVENT))
  const oldPath = extractAvatarStoragePath(old.avatar_url)
  if (!oldPath || oldPath === path) return
  const removal = await deleteFile(BUCKET, oldPath, userId)
  if (removal.error) logger.warn('The old photo could not be removed:', removal.error.message)
}
