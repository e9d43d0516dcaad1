import { BACKEND_PROJECT_HOST_SUFFIX, PRODUCT_WEB_DOMAIN } from '../config/buildSettings'
import { createLogger } from '../config/logger'
import { parseUrl } from './parseUrl'

const logger = createLogger('Supabase')

/**
 * The backend's origin. A setting that points at the product's own web domain, or at another project
 * than the key belongs to, gives way to the host that the key names.
 */
export function normalizeBackendUrl(backendUrl: string, anonKey: string): string {
  const url = parseUrl(backendUrl)
  if (!url) return backendUrl
  const ref = getAnonKeyProjectRef(anonKey)
  if (!ref) return url.origin

  const host = url.hostname.toLowerCase()
  const ownHost = `${ref}.${BACKEND_PROJECT_HOST_SUFFIX}`
  const isProductHost =
    PRODUCT_WEB_DOMAIN !== '' && (host === PRODUCT_WEB_DOMAIN || host.endsWith(`.${PRODUCT_WEB_DOMAIN}`))
  if (isProductHost) {
    logger.warn('The backend URL setting points at the product domain; using the project host of the anonymous key')
    return `https://${ownHost}`
  }
  if (host.endsWith(`.${BACKEND_PROJECT_HOST_SUFFIX}`) && host !== ownHost) {
    logger.warn("The backend URL setting's project does not match the anonymous key; using the key's project host")
    return `https://${ownHost}`
  }
  return url.origin
}

/** The project that an anonymous key belongs to; null when the key names none or cannot be read. */
export function getAnonKeyProjectRef(anonKey: string): string | null {
  const payload = anonKey.split('.')[1]
  if (payload === undefined) return null
  try {
    const claims = JSON.parse(decodeBase64Url(payload)) as { ref?: string } | null
    return claims?.ref ?? null
  } catch {
    return null
  }
}

export function decodeBase64Url(text: string): string {
  const base64 = text.replaceAll('-', '+').replaceAll('_', '/')
  return atob(base64.padEnd(Math.ceil(base64.length / 4) * 4, '='))
}
