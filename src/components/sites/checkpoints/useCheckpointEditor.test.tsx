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

it('tells that no tag came, not that the server is silent', async () => {
  const inputs = { checkpoints: [], onUpdateCheckpoints: () => {}, siteName: 'Mill' }
  const { result } = renderHook(() => useCheckpointEditor(inputs), { wrapper: ToastProvider })
  act(() => result.current.program.run(createCheckpoint()))
  expect(await screen.findByText('Timed out waiting for an NFC tag to program.')).toBeDefined()
})
