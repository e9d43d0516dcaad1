import { act, renderHook, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { ToastProvider } from '../../../providers/ToastProvider'
import { saveReportFile } from '../../../services/reports/reportDownload'
import { createCheckpoint } from './checkpointDraft'
import { useCheckpointLabels } from './useCheckpointLabels'

vi.mock('../../../utils/deviceDetection', async (load) => ({ ...(await load<object>()), isNativeApp: () => true }))
vi.mock('../../../services/reports/reportDownload')
vi.mock('./checkpointCode', () => ({ buildScanLink: () => '', drawQrCode: () => 'data:image/png;base64,QQ==' }))
afterEach(() => vi.unstubAllGlobals())

it('keeps the app open when a code is printed in the phone shell, which has no second window', async () => {
  vi.mocked(saveReportFile).mockResolvedValue({ mode: 'native', locationLabel: 'Documents/Reports' })
  vi.stubGlobal('open', () => window)
  const inputs = { siteId: 's1', siteName: 'Mill', findCheckpoint: () => undefined }
  const { result } = renderHook(() => useCheckpointLabels(inputs), { wrapper: ToastProvider })
  const { body } = document
  await act(() => result.current.print({ ...createCheckpoint(), name: 'Main Gate' }))
  expect(document.body).toBe(body)
  expect(vi.mocked(saveReportFile).mock.lastCall?.[0]).toMatchObject({ filename: 'QR-Main-Gate.png' })
  expect(screen.queryByText(/Documents\/Reports/)).not.toBeNull()
})
