import { createLogger } from '../config/logger'
import { encodeDataUrl } from '../utils/dataUrl'
import { type ReportHtmlInput, renderReportHtml } from '../utils/reportHtml'
import { getSignedUrl } from './storageService'

export { REPORT_BRANDING, type ReportHtmlInput } from '../utils/reportHtml'

type ReportMedia = NonNullable<ReportHtmlInput['media']>[number]

const logger = createLogger('ReportHtmlExport')
const VIDEO_LINK_LIFETIME_S = 7 * 24 * 3600
/** On a connection that has gone silent the report is saved without the picture. */
const PICTURE_TIMEOUT_MS = 30_000

/**
 * The printable report as one file that opens offline: it carries its pictures inside. Videos would make it too large
 * and stay links, which work for a week.
 */
export async function generateReportHtml({ media = [], ...input }: ReportHtmlInput): Promise<string> {
  const preparedMedia = await Promise.all(media.map((item) => (item.isVideo ? prolongLink(item) : embedPicture(item))))
  return renderReportHtml({ ...input, media: preparedMedia })
}

async function embedPicture(item: ReportMedia): Promise<ReportMedia> {
  if (item.url.startsWith('data:')) return item
  try {
    const response = await fetch(item.url, { signal: AbortSignal.timeout(PICTURE_TIMEOUT_MS) })
    if (!response.ok) throw new Error(`The server answered ${response.status}`)
    return { ...item, url: await encodeDataUrl(await response.blob()) }
  } catch (error) {
    logger.warn('A picture could not be put into the report file:', error)
    return { ...item, url: '' }
  }
}

async function prolongLink(item: ReportMedia): Promise<ReportMedia> {
  const [, bucket, path] = /\/storage\/v1\/object\/sign\/([^/]+)\/([^?]+)/.exec(item.url) ?? []
  const url = bucket && path && (await getSignedUrl(bucket, decodeURIComponent(path), VIDEO_LINK_LIFETIME_S))
  return url ? { ...item, url } : item
}
