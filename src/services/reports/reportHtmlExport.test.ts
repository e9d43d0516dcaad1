import { expect, it, vi } from 'vitest'
import { interceptRequests, signIn } from '../../testing/backend'
import { getSignedUrl, uploadFile } from '../storageService'
import { generateReportHtml, prepareReportMedia, type ReportHtmlInput } from './reportHtmlExport'

// The document's own reader does not take the network's files.
vi.mock('../../utils/dataUrl', async (load) => ({
  ...(await load<object>()),
  encodeDataUrl: async ({ type }: Blob) => `data:${type};base64,`,
}))

async function writeReport(media: ReportHtmlInput['media']): Promise<Document> {
  const report = { guardName: 'Ann', date: 0, durationHours: 8, summary: '', reportId: 'r1', media }
  return new DOMParser().parseFromString(await generateReportHtml({ ...report, status: 'COMPLETED' }), 'text/html')
}

async function storeFile(name: string, type: string): Promise<string> {
  const { id } = await signIn('officer')
  const { path, error } = await uploadFile('chat_media', `${id}/${name}`, new Blob(['film'], { type }))
  expect(error).toBeNull()
  return (await getSignedUrl('chat_media', path)) ?? ''
}

function readEnd(link: string): number {
  return 1000 * JSON.parse(atob(new URL(link).searchParams.get('token')?.split('.')[1] ?? '')).exp
}

it('links for days to a picture that did not arrive', async () => {
  const url = await storeFile('dock.png', 'image/png')
  interceptRequests(({ method, url: { pathname } }) =>
    method === 'GET' && pathname.endsWith('/dock.png') ? 'cut' : undefined,
  )
  const [picture] = await prepareReportMedia([{ url }])
  interceptRequests(null)
  expect(readEnd(picture?.url ?? '') - Date.now()).toBeGreaterThan(6 * 24 * 3_600_000)
})

it('links to videos for days', async () => {
  const url = await storeFile('gate at night.mp4', 'video/mp4')
  const link = (await writeReport([{ url, isVideo: true }])).querySelector('a')?.href ?? ''
  expect(readEnd(link) - Date.now()).toBeGreaterThan(6 * 24 * 3_600_000)
  expect((await fetch(link)).status).toBe(200)
})

it('carries a picture whose address has lapsed', async () => {
  const url = await storeFile('gate.png', 'image/png')
  const page = await writeReport([{ url: url.replace(/token=.*/, 'token=lapsed') }])
  expect(page.querySelectorAll('figure img')).toHaveLength(1)
})

it('waits for the pictures of a slow line, and for nothing without end', async () => {
  const video = { url: await storeFile('fence.mp4', 'video/mp4'), isVideo: true }
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  const picture = new Response('film', { headers: { 'Content-Type': 'image/png' } })
  vi.stubGlobal(
    'fetch',
    (url: string) => new Promise((done) => url.endsWith('.png') && setTimeout(done, 40_000, picture)),
  )
  const writing = writeReport([{ url: 'https://x.test/gate.png' }, video])
  await vi.advanceTimersByTimeAsync(60_000)
  vi.useRealTimers()
  vi.unstubAllGlobals()
  expect((await writing).querySelectorAll('figure img, figure a')).toHaveLength(2)
})
