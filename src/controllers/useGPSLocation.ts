import { createLogger } from '../config/logger'
import { requestLocationPermission } from '../services/positionService'

const logger = createLogger('useGPSLocation')

export interface LocationPermission {
  granted: boolean
  /** The phone's word for it, such as "granted", "denied" or "prompt-with-rationale". */
  status: string
  /** Why not, when it is not granted. */
  message?: string
}

/** Asks for the position where the phone has not allowed it yet; a browser asks by itself at its first use. */
export async function ensureLocationPermission(): Promise<LocationPermission> {
  try {
    const status = await requestLocationPermission()
    return status === 'granted'
      ? { granted: true, status }
      : { granted: false, status, message: 'Location permission denied' }
  } catch (error) {
    logger.error('Error checking/requesting location permission:', error)
    return { granted: false, status: 'denied', message: 'Error checking permissions' }
  }
}
