import { LOGO_PATH } from '../../config/constants'
import { createLogger } from '../../config/logger'
import { encodeDataUrl } from '../../utils/dataUrl'
import { renderSiteReportHtml, type SiteReportHtmlInput } from '../../utils/reports/siteReportHtml'
import { FILE_LINK_LIFETIME_S, fetchLetterhead, prepareReportMedia } from '../reports/reportHtmlExport'

const logger = createLogger('SiteReportModal')
const ICON_PATH = '/pwa-180x180.png'

let logo: Promise<string> | undefined

/** The page with its pictures by their addresses. */
export async function buildSiteReportHtml(input: SiteReportHtmlInput): Promise<string> {
  const [productLogo, agency] = await Promise.all([loadReportLogoDataUrl(), input.agency ?? fetchLetterhead()])
  return renderSiteReportHtml({ ...input, agency }, productLogo)
}

/** The page as a file that carries its pictures inside, as far as they fit. */
export async function buildSiteReportFile(report: SiteReportHtmlInput, maxBytes = Infinity): Promise<string> {
  const input = { ...report, linksEndAt: Date.now() + FILE_LINK_LIFETIME_S * 1000 }
  const plainPage = await buildSiteReportHtml(input)
  const media = await prepareReportMedia(
    input.evidence.map((item) => item.media),
    maxBytes - new Blob([plainPage]).size,
  )
  const evidence = input.evidence.map((item, index) => ({ ...item, media: media[index] ?? item.media }))
  return buildSiteReportHtml({ ...input, evidence })
}

/** Read once until the app is loaded again. */
export function loadReportLogoDataUrl(): Promise<string> {
  logo ??= readLogo().catch((error) => {
    logger.warn('Falling back to hosted logo asset for site report export', error)
    return LOGO_PATH
  })
  return logo
}

async function readLogo(): Promise<string> {
  const response = await fetch(ICON_PATH, { cache: 'force-cache' })
  if (!response.ok) throw new Error(`Unexpected logo response: ${response.status}`)
  return encodeDataUrl(await response.blob())
}
