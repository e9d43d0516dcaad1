import { BUILD_SETTINGS } from '../config/buildSettings'
import { isNativeApp } from './deviceDetection'

/**
 * The app's public web address, for links that others open. Null when it is unknown: the phone shell's own address
 * leads nowhere on another device.
 */
export function getWebAppUrl(): string | null {
  const setting = BUILD_SETTINGS.VITE_WEB_APP_BASE_URL.replace(/\/+$/, '')
  if (setting) return setting
  return isNativeApp() || typeof window === 'undefined' ? null : window.location.origin
}

export function buildIncidentActionUrl(incidentId?: string): string | undefined {
  const base = getWebAppUrl()
  return incidentId && base ? `${base}/dashboard?incident=${encodeURIComponent(incidentId)}#/incidents` : undefined
}
