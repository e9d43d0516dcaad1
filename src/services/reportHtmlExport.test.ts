import { expect, it } from 'vitest'
import { signIn } from '../testing/backend'
import { requireBackendClient } from './backendClient'
import { generateReportHtml } from './reportHtmlExport'
import { getSignedUrl } from './storageService'

it('links to videos for days', async () => {
  const { id } = await signIn('officer')
  const path = `${id}/gate at night.mp4`
  const file = new Blob(['film'], { type: 'video/mp4' })
  const { error } = await requireBackendClient().storage.from('chat_media').upload(path, file)
  expect(error).toBeNull()
  const url = (await getSignedUrl('chat_media', path)) ?? ''
  const html = await generateReportHtml({
    guardName: 'Ann',
    date: 0,
    durationHours: 8,
    status: 'COMPLETED',
    summary: '',
    reportId: 'r1',
    media: [{ url, isVideo: true }],
  })
  const link = new DOMParser().parseFromString(html, 'text/html').querySelector('a')?.href ?? ''
  const { exp } = JSON.parse(atob(new URL(link).searchParams.get('token')?.split('.')[1] ?? ''))
  expect(exp * 1000 - Date.now()).toBeGreaterThan(6 * 24 * 3_600_000)
  expect((await fetch(link)).status).toBe(200)
})
