import { act, renderHook } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { generateSiteReportSummary } from '../../../services/siteReportService'
import type { Site } from '../../../types/site'
import type { SiteReportSummary } from '../../../types/siteReport'
import { useSiteReport } from './useSiteReport'

vi.mock('../../../services/siteReportService')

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
