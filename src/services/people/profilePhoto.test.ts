import { afterEach, expect, it, vi } from 'vitest'
import { backend, signIn } from '../../testing/backend'
import { keepProfilePhoto, readWaitingPhoto, sendWaitingPhoto } from './profilePhoto'

afterEach(() => vi.restoreAllMocks())

it('keeps a photo on the device until there is a network; the profile names its address alone', async () => {
  const { id } = await signIn('officer')
  const adopt = vi.fn()
  const take = (content: string) => keepProfilePhoto(id, `data:image/jpeg;base64,${btoa(content)}`)
  const readProfile = () => backend.sql<{ avatar_url: string }>('select avatar_url from profiles where id = $1', [id])
  const readFiles = () => backend.sql("select name from storage.objects where bucket_id = 'avatars'")

  const isOnline = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
  take('first')
  expect(await sendWaitingPhoto(adopt)).toBe(false)
  isOnline.mockReturnValue(true)
  expect(await sendWaitingPhoto(adopt)).toBe(true)
  const [first] = await readProfile()
  expect(first?.avatar_url).toMatch(new RegExp(`^http.*/${id}/avatar_`))
  expect(adopt).toHaveBeenCalledWith(id, first?.avatar_url)
  expect(readWaitingPhoto(id)).toBeNull()

  take('second')
  await sendWaitingPhoto(adopt)
  expect(await readProfile()).not.toEqual([first])
  expect(await readFiles()).toHaveLength(1)
})
