/** What the labels and tags of checkpoints say. Printed ones hang for years: whatever was read once is read for good. */
import { createLogger } from '../config/logger'
import { parseUrl } from './parseUrl'

const logger = createLogger('ScannerModal')

/** Each takes the whole text; its group is the checkpoint's id. */
export const CHECKPOINT_ID_PATTERNS = [
  /^tq:\/\/checkpoint\/([\w-]+)$/,
  /^([\da-f]{8}-[\da-f]{4}-[\da-f]{4}-[\da-f]{4}-[\da-f]{12})$/i,
  /^([A-Z\d]{6,12})$/,
  /^(checkpoint-[A-Za-z\d-]+)$/,
  /^(CP-[A-Z\d]+)$/,
]

export interface QrParseResult {
  isValid: boolean
  checkpointId?: string
  /** A link's host, or the kind of text. */
  domain?: string
  /** Why it is refused, or what is odd about it. */
  reason?: string
}

export function parseCheckpointQr(code: string | null | undefined): QrParseResult {
  const text = code?.trim()
  if (!text) return { isValid: false, reason: 'Empty QR code data' }
  if (isScript(text)) {
    logger.error('Malicious QR code detected:', text.slice(0, 20))
    return { isValid: false, reason: 'Invalid QR code format' }
  }
  if (isLink(text)) {
    const link = readLink(text)
    if (link?.id) return { isValid: true, checkpointId: link.id, domain: link.host }
    logger.warn('Unrecognized QR code URL format:', text.slice(0, 80))
    return { isValid: false, reason: 'QR code URL does not contain checkpoint data' }
  }
  const checkpointId = matchId(text)
  if (checkpointId) return { isValid: true, checkpointId, domain: nameKind(text) }
  // Labels of other makers hold the bare id. It still has to be one of the site's.
  logger.info('Unverified QR format, allowing for compatibility:', text.slice(0, 30))
  const reason = 'Unverified QR code format - please update checkpoint codes'
  return { isValid: true, checkpointId: text, domain: 'unverified', reason }
}

/** The id in the text of a tag, which must be of a known form. */
export function extractCheckpointId(tagText: string): string | null {
  const text = tagText.trim()
  if (!text || isScript(text)) return null
  return isLink(text) ? (readLink(text)?.id ?? null) : matchId(text)
}

function isScript(text: string): boolean {
  return text.startsWith('javascript:') || text.startsWith('data:')
}

function isLink(text: string): boolean {
  return text.startsWith('http://') || text.startsWith('https://')
}

/** Any host will do: agencies move to other addresses, their labels stay. */
function readLink(text: string): { id: string | null; host: string } | null {
  const url = parseUrl(text)
  if (!url) return null
  const { searchParams, pathname, hostname } = url
  const inPath = /\/(?:checkpoint|scan)\/([\w-]+)/.exec(pathname)?.[1]
  return { id: searchParams.get('cp') || inPath || null, host: hostname }
}

function matchId(text: string): string | null {
  for (const pattern of CHECKPOINT_ID_PATTERNS) {
    const id = pattern.exec(text)?.[1]
    if (id) return id
  }
  return null
}

function nameKind(text: string): string {
  if (text.startsWith('tq://')) return 'tarvoxen-quarn'
  return /^[\da-f-]{36}$/i.test(text) ? 'legacy-uuid' : 'internal'
}
