import { act, renderHook, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { ToastProvider } from '../../../providers/ToastProvider'
import { sendSiteReportEmail } from '../../../services/resendService'
import type { ShiftReport } from '../../../types/shiftReport'
import type { SiteFieldEvent } from '../../../types/siteReport'
import { buildSiteReport } from '../../../utils/reports/siteReport'
import type { SiteReport } from './useSiteReport'
import { useSiteReportDelivery } from './useSiteReportDelivery'

vi.mock('../../../services/resendService')
// The document's own reader does not take the network's files.
vi.mock('../../../utils/dataUrl', async (load) => ({
  ...(await load<object>()),
  encodeDataUrl: async (file: Blob) => `data:image/jpeg;base64,${await file.text()}`,
}))

const day = new Date('2026-03-01T12:00')
const summary = buildSiteReport({ siteId: 's1', startDate: day, endDate: day }, [{} as ShiftReport], [])

async function openPanel(evidence: object[]) {
  vi.stubGlobal('fetch', async (url: string) => new Response(url.startsWith('https') ? 'A'.repeat(4_000_000) : 'logo'))
  const report = { summary, siteId: 's1', evidence, isLoadingMedia: false } as unknown as SiteReport
  const { result } = renderHook(() => useSiteReportDelivery(report, 'Acme'), { wrapper: ToastProvider })
  await act(async () => result.current.setRecipients('karen@client.test'))
  return result
}

it('mails at most 15 MB, with links to the pictures beyond that', async () => {
  const event = { guardName: 'Ann', content: 'Gate', type: 'IMAGE', timestamp: 0 } as SiteFieldEvent
  const evidence = [1, 2, 3, 4, 5].map((n) => ({ event, media: { id: `${n}`, url: `https://x.test/${n}.jpg` } }))
  const panel = await openPanel(evidence)
  await act(() => panel.current.shareSiteReportByEmail())

  const { htmlContent = '' } = vi.mocked(sendSiteReportEmail).mock.lastCall?.[0] ?? {}
  expect(htmlContent.length).toBeLessThanOrEqual(15_000_000)
  expect(htmlContent.match(/src="data:image\/jpeg;base64,AAA/g)).toHaveLength(3)
  expect(htmlContent.match(/href="[^"]+/g)).toEqual(['href="https://x.test/4.jpg', 'href="https://x.test/5.jpg'])
  expect(/links to photos and videos end on \w+ \d+, \d{4}/.test(htmlContent)).toBe(true)
}, 20_000)

it('saves the file for the draft when the pictures took too long for the share sheet', async () => {
  const share = vi.fn().mockRejectedValue(new DOMException('Must be handling a user gesture', 'NotAllowedError'))
  Object.assign(navigator, { share })
  const panel = await openPanel([])
  await act(() => panel.current.openSiteReportEmailDraft())
  expect(share).toHaveBeenCalledOnce()
  expect(screen.queryByText('Email Draft Ready')).not.toBeNull()
})

it('saves the report on a tablet whose shell has no second window to print it from', async () => {
  vi.stubGlobal('Capacitor', { isNativePlatform: () => true })
  const open = vi.fn(() => window)
  vi.stubGlobal('open', open)
  const panel = await openPanel([])
  await act(() => panel.current.exportSiteReport())
  expect(open).not.toHaveBeenCalled()
  vi.unstubAllGlobals()
})
