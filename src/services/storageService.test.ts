import { afterEach, beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import {
  backend,
  type DemoPerson,
  holdAnswers,
  interceptRequests,
  signedInClient,
  signIn,
  trackRequests,
} from '../testing/backend'
import { findPerson } from '../testing/rows'
import { wait } from '../utils/wait'
import { prefetchSecureImages, readSecureImageUrl } from './media/secureImageUrls'
import {
  deleteFile,
  downloadFile,
  getChatImageUrls,
  getSignedUrl,
  getSignedUrlsBatch,
  uploadChatImages,
  uploadChatMedia,
  uploadFile,
  uploadVideoFiles,
} from './storageService'

vi.mock('../utils/wait', () => ({ wait: vi.fn(async () => {}) }))

const ids = {} as Record<DemoPerson, string>
/** The officer's folder for evidence. */
let folder: string
const photo = (content = 'photo') => `data:image/jpeg;base64,${btoa(content)}`
const toFile = (content: string, type = 'image/jpeg') => new File([content], 'a', { type })

beforeAll(async () => {
  for (const person of ['admin', 'officer', 'otherAdmin', 'otherOfficer'] as const) {
    ids[person] = (await findPerson(person)).id
  }
  folder = `${ids.officer}/${(await findPerson('officer')).organizationId}`
})
beforeEach(async () => {
  for (const method of ['error', 'warn', 'log'] as const) vi.spyOn(console, method).mockImplementation(() => {})
  await signIn('officer')
})
afterEach(() => vi.useRealTimers())

async function store(name: string, bucket = 'chat_media'): Promise<string> {
  const path = bucket === 'avatars' ? `${ids.officer}/${name}` : `${folder}/${name}`
  expect(await uploadFile(bucket, `${ids.officer}/${name}`, toFile(name))).toEqual({ path, error: null })
  return path
}

const listStored = (folder: string) =>
  backend.sql<{ name: string }>('select name from storage.objects where name like $1 order by name', [`${folder}%`])

/** Cuts the connection at the uploads with these numbers, counted from 1. */
function cutUploads(...numbers: number[]): () => number {
  let count = 0
  interceptRequests(({ url, method }) => {
    if (method !== 'POST' || !url.pathname.includes('/storage/v1/object/chat_media/')) return undefined
    return numbers.includes(++count) ? 'cut' : undefined
  })
  return () => count
}

describe('files', () => {
  it('are stored, replaced, read and deleted by their owner', async () => {
    const path = await store('twice.jpg')
    await uploadFile('chat_media', path, toFile('second'))
    expect(await (await downloadFile('chat_media', path)).data?.text()).toBe('second')
    expect(await deleteFile('chat_media', path)).toEqual({ error: null })
    expect((await downloadFile('chat_media', path)).data).toBeNull()
    expect((await deleteFile('chat_media', path)).error?.message).toContain('Nothing was deleted')
  })

  it('are refused before anything is sent', async () => {
    const refuse = async (bucket: string, path: string, type?: string) =>
      (await uploadFile(bucket, path, toFile('x', type))).error?.message
    const requests = await trackRequests(async () => {
      expect(await refuse('secrets', 'x')).toBe('Invalid bucket. Allowed: avatars, guard_cards, incidents, chat_media')
      expect(await refuse('avatars', `${ids.admin}/x.jpg`)).toContain('Access denied')
      expect(await refuse('avatars', `${ids.officer}/x.pdf`, 'application/pdf')).toContain('Invalid file type')
      expect((await deleteFile('avatars', `${ids.admin}/x.jpg`)).error?.message).toContain('Access denied')
    })
    expect(requests).toEqual([])
  })
})

describe('a batch', () => {
  it('goes on after photos that fail, and repeats what a new attempt may mend', async () => {
    const countUploads = cutUploads(2, 3, 4, 5)
    const photos = [
      photo('one'),
      photo('two'),
      'data:image/jpeg;base64,?',
      photo('four'),
      'data:text/plain;base64,eA==',
    ]
    const { paths, errors } = await uploadChatImages(photos, ids.officer, 'shift-1')
    // The second photo is cut three times, the fourth once.
    expect(countUploads()).toBe(6)
    expect(vi.mocked(wait).mock.calls.flat()).toEqual([1000, 2000, 1000, 2000, 1000])
    expect(paths.map((path) => path.replace(/\d{13}/, 'time'))).toEqual([
      `${folder}/shift-1/time_0.jpg`,
      `${folder}/shift-1/time_3.jpg`,
    ])
    expect(errors).toHaveLength(3)
    expect(errors[2]).toContain('Invalid file type: text/plain')
    expect(await listStored(`${folder}/shift-1/`)).toEqual(paths.map((name) => ({ name })))
  })

  it('does not wait for ever on a dead connection', async () => {
    const answer = holdAnswers('/object/chat_media/')
    vi.mocked(wait).mockClear()
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    const upload = uploadChatImages([photo()], ids.officer)
    await vi.advanceTimersByTimeAsync(121_000)
    expect(wait).toHaveBeenCalledExactlyOnceWith(1000)
    answer()
    expect(await upload).toEqual({ paths: [expect.any(String)], errors: [] })
  })

  it('does not replace another one of the same moment', async () => {
    const batches = await Promise.all(['one', 'other'].map((text) => uploadChatImages([photo(text)], ids.officer)))
    const files = await Promise.all(batches.map(({ paths }) => downloadFile('chat_media', paths[0] ?? '')))
    expect(await Promise.all(files.map(({ data }) => data?.text()))).toEqual(['one', 'other'])
  })

  it('sorts photos and videos, and names videos by what they are', async () => {
    const items = [
      { dataUrl: 'data:video/webm;codecs=vp8,opus;base64,eA==', type: 'video' },
      { dataUrl: photo(), type: 'photo' },
    ]
    const { videoPaths, imagePaths, errors } = await uploadChatMedia(items, ids.officer)
    expect(errors).toEqual([])
    expect(videoPaths[0]).toMatch(/\/general\/\d+_0\.mp4$/)
    expect(imagePaths[0]).toMatch(/\/general\/\d+_1\.jpg$/)

    const clips = ['clip.MOV', 'clip', 'clip.avi'].map((name) => new File(['x'], name, { type: 'video/mp4' }))
    const videos = await uploadVideoFiles(clips, ids.officer, 'clips')
    expect(videos.videoPaths.map((path) => path.split('_').at(-1))).toEqual(['v0.mov', 'v1.mp4', 'v2.mp4'])
  })
})

describe('signed addresses', () => {
  it('open a picture to its owner and to administrators of the agency alone', async () => {
    const path = await store('private.jpg', 'incidents')
    const avatar = await store('avatar.jpg', 'avatars')
    const readers = { officer: true, admin: true, otherOfficer: false, otherAdmin: false, operator: false }
    for (const [person, canRead] of Object.entries(readers)) {
      await signIn(person as DemoPerson)
      const url = await getSignedUrl('incidents', path)
      expect([person, url !== null]).toEqual([person, canRead])
      if (url) expect(await (await fetch(url)).text()).toBe('private.jpg')
      // Faces are for colleagues and the platform's operators.
      expect((await getSignedUrl('avatars', avatar)) !== null, person).toBe(!person.startsWith('other'))

      // The batch asks no question of its own: this is the backend's answer.
      expect((await getSignedUrlsBatch('incidents', [path])).size, person).toBe(canRead ? 1 : 0)
      const { error } = await (await signedInClient(person as DemoPerson)).storage.from('incidents').download(path)
      expect(error === null, person).toBe(canRead)
    }
  })

  it('are renewed ten minutes before they end, also in the list that pictures are shown from', async () => {
    const path = await store('renewed.jpg')
    const countSignings = async () => {
      const requests = await trackRequests(async () => {
        expect(await getSignedUrl('chat_media', path)).not.toBeNull()
      })
      return requests.filter((request) => request.includes('/sign/')).length
    }
    vi.useFakeTimers({ toFake: ['Date'] })
    const start = Date.now()
    expect(await countSignings()).toBe(1)
    vi.setSystemTime(start + 49 * 60_000)
    expect(await countSignings()).toBe(0)

    prefetchSecureImages('chat_media', [path])
    await expect.poll(() => readSecureImageUrl('chat_media', path)).not.toBeNull()
    vi.setSystemTime(start + 51 * 60_000)
    expect(readSecureImageUrl('chat_media', path)).toBeNull()
    expect(await countSignings()).toBe(1)
  })

  it('come in one request for each bucket, however many pictures ask at once', async () => {
    const paths = [await store('1.jpg'), await store('2.jpg'), `${folder}/missing.jpg`]
    const evidence = await store('3.jpg', 'incidents')
    const requests = await trackRequests(async () => {
      for (let round = 0; round < 10; round++) for (const path of paths) prefetchSecureImages('chat_media', [path, ''])
      prefetchSecureImages('incidents', [evidence, 'https://example.com/a.jpg'])
      await expect.poll(() => readSecureImageUrl('incidents', evidence)).not.toBeNull()
      await expect.poll(() => readSecureImageUrl('chat_media', String(paths[1]))).not.toBeNull()
      expect(await getChatImageUrls(['', ...paths])).toHaveLength(2)
    })
    expect(requests.filter((request) => /sign\/\w+$/.test(request)).sort()).toEqual([
      'POST /storage/v1/object/sign/chat_media',
      'POST /storage/v1/object/sign/incidents',
    ])
  })

  it('are not left to the next person on the device', async () => {
    const path = await store('left.jpg')
    prefetchSecureImages('chat_media', [path])
    await expect.poll(() => readSecureImageUrl('chat_media', path)).not.toBeNull()
    expect(await getSignedUrl('chat_media', path)).not.toBeNull()
    await signIn('otherOfficer')
    expect(readSecureImageUrl('chat_media', path)).toBeNull()
    expect(await getSignedUrl('chat_media', path)).toBeNull()
  })
})
