import { createLogger } from '../config/logger'
import { isNativeApp } from '../utils/deviceDetection'

const logger = createLogger('CameraPermission')

export interface CameraPermission {
  granted: boolean
  /** The person has allowed it in this very call. */
  justGranted: boolean
  /** The phone's word for it, such as "granted", "denied" or "prompt". */
  status: string
}

let isCameraGranted = false
let pendingRequest: Promise<CameraPermission> | null = null

/** Asks for the camera where the phone has not allowed it yet; a browser asks by itself at its first use. */
export async function ensureCameraPermission(): Promise<CameraPermission> {
  if (isCameraGranted || !isNativeApp()) return { granted: true, justGranted: false, status: 'granted' }
  pendingRequest ??= requestCamera()
  try {
    return await pendingRequest
  } finally {
    pendingRequest = null
  }
}

async function requestCamera(): Promise<CameraPermission> {
  try {
    const { Camera } = await import('@capacitor/camera')
    const isKnown = (await Camera.checkPermissions()).camera === 'granted'
    const status = isKnown ? 'granted' : (await Camera.requestPermissions({ permissions: ['camera'] })).camera
    isCameraGranted = status === 'granted'
    return { granted: isCameraGranted, justGranted: isCameraGranted && !isKnown, status }
  } catch (error) {
    logger.warn('Could not ask for the camera:', error)
    return { granted: false, justGranted: false, status: 'prompt' }
  }
}
