import { act, renderHook, screen } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { ToastProvider } from '../../../providers/ToastProvider'
import { NfcError } from '../../../services/nfcService'
import { createCheckpoint } from './checkpointDraft'
import { useCheckpointEditor } from './useCheckpointEditor'

vi.mock(import('../../../services/nfcService'), async (importOriginal) => ({
  ...(await importOriginal()),
  isNfcPlatform: () => true,
  getNfcAvailability: async () => 'ready',
  writeCheckpointTag: () => Promise.reject(new NfcError('WRITE_TIMEOUT')),
}))

const startEditing = () => {
  const inputs = { checkpoints: [], onUpdateCheckpoints: () => {}, siteName: 'Mill' }
  return renderHook(() => useCheckpointEditor(inputs), { wrapper: ToastProvider }).result
}

it('tells that no tag came, not that the server is silent', async () => {
  const result = startEditing()
  act(() => void result.current.program.run(createCheckpoint()))
  expect(await screen.findByText('Timed out waiting for an NFC tag to program.')).toBeDefined()
})

it('leaves a checkpoint alone that is opened while the place of another one is looked up', async () => {
  const getCurrentPosition = vi.fn<Geolocation['getCurrentPosition']>()
  vi.stubGlobal('navigator', { geolocation: { getCurrentPosition } })
  const result = startEditing()
  const [gate, roof] = [createCheckpoint(), createCheckpoint()]
  act(() => result.current.select(gate))
  act(() => void result.current.capture.run(gate))
  act(() => result.current.select(roof))
  const coords = { latitude: 37.8, longitude: -122.3, accuracy: 10 }
  await vi.waitFor(() => expect(getCurrentPosition).toHaveBeenCalled())
  await act(async () => getCurrentPosition.mock.lastCall?.[0]({ coords, timestamp: 0 } as GeolocationPosition))
  expect(result.current.capture.isBusy).toBe(false)
  expect(result.current.edited).toEqual(roof)
})
