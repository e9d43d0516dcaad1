import { afterEach, beforeEach, expect, it, vi } from 'vitest'
import { Phone } from '../testing/phone'

let phone: Phone
let ensureCameraPermission: typeof import('./cameraPermissionService').ensureCameraPermission

beforeEach(async () => {
  phone = new Phone()
  phone.answer('Camera.checkPermissions', { camera: 'prompt' })
  vi.resetModules()
  ensureCameraPermission = (await import('./cameraPermissionService')).ensureCameraPermission
})

afterEach(() => phone.leave())

it('asks once for everybody who wants the camera, and remembers the consent', async () => {
  phone.answer('Camera.requestPermissions', { camera: 'granted' })
  const both = await Promise.all([ensureCameraPermission(), ensureCameraPermission()])
  const consent = { granted: true, justGranted: true, status: 'granted' }
  expect(both).toEqual([consent, consent])
  expect(await ensureCameraPermission()).toEqual({ ...consent, justGranted: false })
  expect(phone.calls).toEqual([
    ['Camera.checkPermissions', undefined],
    ['Camera.requestPermissions', { permissions: ['camera'] }],
  ])
})

it.each(['denied', 'prompt'])('asks again after the answer "%s"', async (status) => {
  phone.answer('Camera.requestPermissions', { camera: status })
  expect(await ensureCameraPermission()).toEqual({ granted: false, justGranted: false, status })
  await ensureCameraPermission()
  expect(phone.listCalls('Camera.requestPermissions')).toHaveLength(2)
})

it('shows no dialog for a camera that is allowed already, and none in a browser', async () => {
  const known = { granted: true, justGranted: false, status: 'granted' }
  phone.leave()
  expect(await ensureCameraPermission()).toEqual(known)
  expect(phone.calls).toEqual([])

  phone = new Phone()
  phone.answer('Camera.checkPermissions', { camera: 'granted' })
  expect(await ensureCameraPermission()).toEqual(known)
  expect(phone.calls).toEqual([['Camera.checkPermissions', undefined]])
})

it('counts a failing camera as not allowed', async () => {
  vi.spyOn(console, 'warn').mockReturnValue()
  phone.answer('Camera.checkPermissions', new Error('The plugin is missing'))
  expect(await ensureCameraPermission()).toEqual({ granted: false, justGranted: false, status: 'prompt' })
})
