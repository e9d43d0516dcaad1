import { beforeAll, expect, test, vi } from 'vitest'
import { interceptRequests, signIn, trackRequests } from '../testing/backend'
import { readRow } from '../testing/rows'
import { createReportShareLink, fetchPublicShiftReport } from './reportShareService'

const DEAD_SESSION = () => new Response('{}', { status: 401 })
let reportId: string

beforeAll(async () => {
  const { id } = await signIn('officer')
  reportId = (await readRow<{ id: string }>('select id from shift_reports where guard_id = $1', [id])).id
})

test('a link made with a session that had to be refreshed first opens the report', async () => {
  let calls = 0
  interceptRequests(({ url }) => {
    return url.pathname.endsWith('create-report-share-link') && ++calls === 1 ? DEAD_SESSION() : undefined
  })
  const link = await createReportShareLink(reportId)
  expect(calls).toBe(2)
  expect(link).toMatchObject({ reportId, shareUrl: expect.stringContaining(`/report/share/${link.token}`) })
  expect((await fetchPublicShiftReport(link.token))?.report.id).toBe(reportId)
})

test('a report keeps its day on the other side of the earth', async () => {
  vi.stubEnv('TZ', 'Pacific/Auckland')
  interceptRequests(() => Response.json({ report: { date: Date.UTC(2026, 2, 2, 12) } }))
  const day = new Date((await fetchPublicShiftReport('x'))?.report.date ?? 0).getDate()
  vi.unstubAllEnvs()
  expect(day).toBe(2)
})

test('a refusal reaches the caller, and a dead session is refreshed only once', async () => {
  await expect(createReportShareLink(crypto.randomUUID())).rejects.toThrow('This report was not found.')
  interceptRequests(({ url }) => (url.pathname.startsWith('/functions') ? DEAD_SESSION() : undefined))
  const requests = await trackRequests(() => expect(createReportShareLink(reportId)).rejects.toThrow())
  expect(requests.filter((request) => request.includes('/functions/'))).toHaveLength(2)
})

test('a link without an address gets that of this app', async () => {
  interceptRequests(() => Response.json({ token: 'abc', expiresAt: '', reportId }))
  expect((await createReportShareLink(reportId)).shareUrl).toBe(`${window.location.origin}/report/share/abc`)
})

test.each([
  [new Response('{"error": "Gone"}', { status: 410 }), 'Gone'],
  [new Response('{"error": 5}', { status: 500 }), 'Failed to load shared report'],
  [new Response('<html>', { status: 502 }), 'Failed to load shared report'],
])('a failed read says why', async (answer, message) => {
  interceptRequests(() => answer)
  await expect(fetchPublicShiftReport('x')).rejects.toThrow(message)
})
