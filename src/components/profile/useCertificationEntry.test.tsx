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

it('finds a certificate again that was left for another tab before "Add", also one whose picture is still going up', async () => {
  let arrive = () => {}
  vi.mocked(runImageTask).mockResolvedValue(new Blob(['small'], { type: 'image/jpeg' }) as never)
  vi.mocked(uploadFile).mockImplementation(async (_bucket, path) => {
    await new Promise<void>((done) => {
      arrive = done
    })
    return { path, error: null }
  })
  const onAdd = vi.fn()
  const open = () => renderHook(() => useCertificationEntry('ann', onAdd), { wrapper: ToastProvider })
  const profile = open()
  act(() => profile.result.current.setTitle('CPR/AED'))
  act(() => profile.result.current.setExpiryDay('2028-05-01'))
  act(() => void profile.result.current.chooseImage(new File(['photo'], 'aed.jpg', { type: 'image/jpeg' })))
  await vi.waitFor(() =>
    expect(uploadFile).toHaveBeenCalledWith('guard_cards', expect.stringMatching(/aed/), expect.anything()),
  )
  profile.unmount()
  const again = open()
  await act(async () => arrive())
  expect(again.result.current).toMatchObject({
    title: 'CPR/AED',
    expiryDay: '2028-05-01',
    image: expect.stringMatching(/aed\.jpg$/),
  })
  act(() => again.result.current.add())
  expect(onAdd).toHaveBeenCalledOnce()
  expect(again.result.current).toMatchObject({ title: '', image: null, expiryDay: '' })
})
