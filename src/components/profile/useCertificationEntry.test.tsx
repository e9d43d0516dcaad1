import { act, renderHook } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { ToastProvider } from '../../providers/ToastProvider'
import { uploadFile } from '../../services/storageService'
import { runImageTask } from '../../utils/runImageTask'
import { validateStoredFile } from '../../utils/storageRules'
import { useCertificationEntry } from './useCertificationEntry'

vi.mock('../../utils/runImageTask')
vi.mock('../../services/storageService')

it('stores a certificate that was photographed with a phone of fifty megapixels', async () => {
  vi.mocked(runImageTask).mockResolvedValue(new Blob(['small'], { type: 'image/jpeg' }) as never)
  vi.mocked(uploadFile).mockImplementation(async (_bucket, path, file) => {
    const message = validateStoredFile('guard_cards', file)
    return message ? { path: '', error: { message } } : { path, error: null }
  })
  const { result } = renderHook(() => useCertificationEntry('ann', () => {}), { wrapper: ToastProvider })
  const photo = new File([new Uint8Array(14_000_000)], 'cpr.jpg', { type: 'image/jpeg' })
  await act(async () => void (await result.current.chooseImage(photo)))
  expect(result.current.image).toMatch(/cpr\.jpg$/)
})
