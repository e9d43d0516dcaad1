import { afterEach, beforeEach, expect, it, vi } from 'vitest'

const dialog = vi.hoisted(() => ({ checkPermissions: vi.fn(), requestPermissions: vi.fn() }))
vi.mock('@capacitor/camera', () => ({ Camera: dialog }))

let ensureCameraPermission: typeof import('./cameraPermissionService').ensureCameraPermission

beforeEach(async () => {
  vi.stubGlobal('Capacitor', { isNativePlatform: () => true })
  vi.resetModules()
  ensureCameraPermission = (await import('./cameraPermissionService')).ensureCameraPermission
  dialog.checkPermissions.mockReset().mockResolvedValue({ camera: 'prompt' })
  dialog.requestPermissions.mockReset()
})

afterEach(() => vi.unstubAllGlobals())

it('asks once for everybody who wants the camera, and remembers the consent', async () => {
  dialog.requestPermissions.mockResolvedValue({ camera: 'granted' })
  const both = await Promise.all([ensureCameraPermission(), ensureCameraPermission()])
  const consent = { granted: true, justGranted: true, status: 'granted' }
  expect(both).toEqual([consent, consent])
  expect(await ensureCameraPermission()).toEqual({ ...consent, justGranted: false })
  expect(dialog.requestPermissions.mock.calls).toEqual([[{ permissions: ['camera'] }]])
  expect(dialog.checkPermissions).toHaveBeenCalledTimes(1)
})

it.each(['denied', 'prompt'])('asks again after the answer "%s"', async (status) => {
  dialog.requestPermissions.mockResolvedValue({ camera: status })
  expect(await ensureCameraPermission()).toEqual({ granted: false, justGranted: false, status })
  await ensureCameraPermission()
  expect(dialog.requestPermissions).toHaveBeenCalledTimes(2)
})

it('shows no dialog for a camera that is allowed already, and none in a browser', async () => {
  const known = { granted: true, justGranted: false, status: 'granted' }
  vi.stubGlobal('Capacitor', undefined)
  expect(await ensureCameraPermission()).toEqual(known)
  expect(dialog.checkPermissions).not.toHaveBeenCalled()

  vi.stubGlobal('Capacitor', { isNativePlatform: () => true })
  dialog.checkPermissions.mockResolvedValue({ camera: 'granted' })
  expect(await ensureCameraPermission()).toEqual(known)
  expect(dialog.requestPermissions).not.toHaveBeenCalled()
})

it('counts a failing camera as not allowed', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  dialog.checkPermissions.mockRejectedValue(new Error('The plugin is missing'))
  expect(await ensureCameraPermission()).toEqual({ granted: false, justGranted: false, status: 'prompt' })
})
