import 'fake-indexeddb/auto'
import { cleanup, configure, fireEvent, render, renderHook, screen, waitFor } from '@testing-library/react'
import { afterAll, afterEach, expect, it, vi } from 'vitest'
import { signIn } from '../../testing/backend'
import { Phone } from '../../testing/phone'
import { findPerson } from '../../testing/rows'
import type { AuthContextValue } from '../../types/auth'

configure({ asyncUtilTimeout: 15_000 })

const PHOTO = `data:image/jpeg;base64,${btoa('a photo')}`
const officer = await findPerson('officer')
const phone = new Phone()

afterEach(cleanup)
afterAll(() => phone.leave())

/** The app as it begins on this phone: nothing of an earlier run is left but what lies on disk. */
async function startApp() {
  cleanup()
  vi.resetModules()
  await signIn('officer')
  const [{ AuthContext }, { ThemeProvider }, { ToastProvider }, { usePatrolSheets }, sheets] = await Promise.all([
    import('../../providers/AuthProvider'),
    import('../../providers/ThemeProvider'),
    import('../../providers/ToastProvider'),
    import('../../controllers/patrol/usePatrolSheets'),
    Promise.all([import('./IncidentModal'), import('./CameraModal')]),
  ])
  const [{ IncidentModal }, { CameraModal }] = sheets
  const { result } = renderHook(() => usePatrolSheets(officer.id))
  const take = async () => {}
  const open = (sheet: 'incident' | 'camera') =>
    render(
      <ThemeProvider>
        <ToastProvider>
          <AuthContext value={{ currentUser: officer } as unknown as AuthContextValue}>
            {sheet === 'incident' ? (
              <IncidentModal isOpen onClose={() => {}} onSubmit={take} userId={officer.id} />
            ) : (
              <CameraModal isOpen onClose={() => {}} onAnalysis={take} onMultiImageAnalysis={take} />
            )}
          </AuthContext>
        </ToastProvider>
      </ThemeProvider>,
    )
  return { shown: result, open }
}

it.each(['incident', 'camera'] as const)(
  'takes a video that was filmed before the %s sheet was opened',
  async (sheet) => {
    const { open } = await startApp()
    open(sheet)
    const chooseFiles = vi.spyOn(HTMLInputElement.prototype, 'click').mockImplementation(() => {})
    fireEvent.click(screen.getAllByRole('button', { name: 'Add' })[0] as HTMLElement)
    fireEvent.click(screen.getByText('Upload Video'))
    const [input] = chooseFiles.mock.contexts as HTMLInputElement[]
    expect(input?.accept).toContain('video/')
    expect(input?.hasAttribute('capture')).toBe(false)
    chooseFiles.mockRestore()
  },
)

it.each([
  ['incident', 'Add', 'Describe the incident details...', 'showIncidentModal', '1/5'],
  ['camera', 'Add', "Describe what you're documenting...", 'showCameraModal', '1/10'],
] as const)('brings a photo back to the %s sheet after the phone has ended the app', async (...given) => {
  const [sheet, add, placeholder, flag, count] = given
  phone.answer('Camera.checkPermissions', { camera: 'granted' })
  phone.answer('Camera.getPhoto', () => new Promise(() => {}))
  const first = await startApp()
  first.open(sheet)
  fireEvent.change(screen.getByPlaceholderText(placeholder), { target: { value: 'Back door' } })
  fireEvent.click(screen.getAllByRole('button', { name: add })[0] as HTMLElement)
  const earlierCalls = phone.listCalls('Camera.getPhoto').length
  fireEvent.click(screen.getByText('Take Photo'))
  await waitFor(() => expect(phone.listCalls('Camera.getPhoto')).toHaveLength(earlierCalls + 1))

  const second = await startApp()
  await waitFor(() => expect(phone.listHeardEvents()).toContain('appRestoredResult'))
  phone.emit('appRestoredResult', {
    pluginId: 'Camera',
    methodName: 'getPhoto',
    success: true,
    data: { dataUrl: PHOTO },
  })
  await waitFor(() => expect(second.shown.current[flag]).toBe(true))
  second.open(sheet)
  await screen.findByText(count)
  expect(screen.getByPlaceholderText(placeholder)).toHaveProperty('value', 'Back door')
})
