import { wait } from '../../utils/wait'
import { ensureCameraPermission } from '../cameraPermissionService'

/** Phones that have just allowed the camera may not have it ready yet. */
const RETRY_AFTER_MS = 350

/** Without a wish cameras give 640 × 480, in which a printed code is a blur. */
const REAR_CAMERA: MediaStreamConstraints = {
  video: { facingMode: 'environment', width: { ideal: 1920 }, height: { ideal: 1080 } },
}

export class CameraRefusedError extends Error {}

export async function openRearCamera(): Promise<MediaStream> {
  const { granted, justGranted } = await ensureCameraPermission()
  if (!granted) throw new CameraRefusedError('The camera is not allowed')
  try {
    return await navigator.mediaDevices.getUserMedia(REAR_CAMERA)
  } catch (error) {
    if (!justGranted) throw error
    await wait(RETRY_AFTER_MS)
    return navigator.mediaDevices.getUserMedia(REAR_CAMERA)
  }
}

export function closeCamera(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop()
}

/** The type library does not know it. */
interface TorchState {
  torch?: boolean
}

export function hasTorch(stream: MediaStream): boolean {
  try {
    const capabilities = stream.getVideoTracks()[0]?.getCapabilities() as TorchState | undefined
    return capabilities?.torch === true
  } catch {
    return false
  }
}

export async function switchTorch(stream: MediaStream, isOn: boolean): Promise<void> {
  const wish: TorchState = { torch: isOn }
  await stream.getVideoTracks()[0]?.applyConstraints({ advanced: [wish as MediaTrackConstraintSet] })
}
