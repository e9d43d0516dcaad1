import { act, renderHook } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { generateSiteReportSummary } from '../../../services/siteReportService'
import type { Site } from '../../../types/site'
import type { SiteReportSummary } from '../../../types/siteReport'
import { useSiteReport } from './useSiteReport'

vi.mock('../../../services/siteReportService')

afterEach(() => void vi.useRealTimers())

it('drops a report when another site was chosen meanwhile', async () => {
  const sites = [{ id: 'mill' }, { id: 'pier' }] as Site[]
  const { result } = renderHook(() => useSiteReport({ isOpen: true, onClose() {}, sites }))
  const summary = { fieldEvents: [] as unknown, reports: [] as unknown } as SiteReportSummary
  vi.mocked(generateSiteReportSummary).mockResolvedValue(summary)
  await act(() => result.current.generate())
  expect(result.current.summary).toBe(summary)

  await act(async () => {
    const answer = result.current.generate()
    result.current.setSiteId('pier')
    await answer
  })
  expect(result.current).toMatchObject({ siteId: 'pier', summary: null, isGenerating: false })
})

it('names the date that is missing', async () => {
  const { result } = renderHook(() => useSiteReport({ isOpen: true, onClose() {}, sites: [{ id: 'mill' }] as Site[] }))
  act(() => result.current.setRange({ from: '2026-03-01', to: '' }))
  await act(() => result.current.generate())
  expect(result.current.error).toBe('Choose an end date.')
})

it('offers the last days anew where the page has stood open overnight', () => {
  vi.useFakeTimers({ now: new Date(2026, 2, 6, 17) })
  const sites = [{ id: 'mill' }] as Site[]
  const { result, rerender } = renderHook(({ isOpen }) => useSiteReport({ isOpen, onClose() {}, sites }), {
    initialProps: { isOpen: true },
  })
  act(() => result.current.setRange({ from: '2026-03-01', to: '2026-03-06' }))
  rerender({ isOpen: false })
  rerender({ isOpen: true })
  expect(result.current.range).toEqual({ from: '2026-03-01', to: '2026-03-06' })

  rerender({ isOpen: false })
  vi.setSystemTime(new Date(2026, 2, 9, 9))
  rerender({ isOpen: true })
  expect(result.current.range).toEqual({ from: '2026-03-02', to: '2026-03-09' })
})
