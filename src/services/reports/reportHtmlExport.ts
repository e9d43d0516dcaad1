import { createLogger } from '../../config/logger'
import type { Agency } from '../../types/agency'
import { encodeDataUrl } from '../../utils/dataUrl'
import { type ReportHtmlInput, renderReportHtml } from '../../utils/reports/reportHtml'
import { withTimeout } from '../../utils/withTimeout'
import { fetchOwnAgency } from '../organizationService'
import { getSignedUrl } from '../storageService'

export { REPORT_BRANDING, type ReportHtmlInput } from '../../utils/reports/reportHtml'

type ReportMedia = NonNullable<ReportHtmlInput['media']>[number]

const logger = createLogger('ReportHtmlExport')
/** Of the links in a file, which outlives them. */
export const FILE_LINK_LIFETIME_S = 7 * 24 * 3600
/** On a connection that has gone silent the report is saved without its media. */
const SILENCE_LIMIT_MS = 30_000
/** They all share the connection, and on a slow one each needs its time. */
const PICTURE_TIME_MS = 10_000
const MAX_WAIT_MS = 180_000

/** The printable report as one file that opens offline, under the agency's letterhead. */
export async function generateReportHtml({ media = [], agency, ...input }: ReportHtmlInput): Promise<string> {
  const [letterhead, preparedMedia] = await Promise.all([agency ?? fetchLetterhead(), prepareReportMedia(media)])
  return renderReportHtml({ ...input, agency: letterhead, media: preparedMedia })
}

/** The own agency with its logo inside the address; null where it cannot be read. */
export async function fetchLetterhead(): Promise<Agency | null> {
  const agency = await fetchOwnAgency()
  if (!agency?.logoUrl) return agency
  const [logo] = await prepareReportMedia([{ url: agency.logoUrl }])
  return { ...agency, logoUrl: logo?.url ?? null }
}

/**
 * Puts the pictures into their addresses, so that a file carries them inside. Videos would make it too large and stay
 * links, which work for a week; so do pictures for which the file has no room left.
 */
export async function prepareReportMedia<Item extends ReportMedia>(media: Item[], roomBytes = Infinity) {
  const timeoutMs = Math.min(SILENCE_LIMIT_MS + media.length * PICTURE_TIME_MS, MAX_WAIT_MS)
  const prepared = await Promise.all(media.map((item) => prepareItem(item, timeoutMs)))
  let room = roomBytes
  return Promise.all(
    prepared.map((item, index) => {
      const original = media[index]
      const size = item.url.startsWith('data:') ? item.url.length : 0
      if (!original || size <= room) {
        room -= size
        return item
      }
      return original.url.startsWith('data:') ? { ...item, url: '' } : prolongLink(original).catch(() => original)
    }),
  )
}

async function prepareItem<Item extends ReportMedia>(item: Item, timeoutMs: number): Promise<Item> {
  try {
    const work = item.isVideo ? prolongLink(item) : embedPicture(item)
    return await withTimeout(work, timeoutMs)
  } catch (error) {
    logger.warn('A picture or video could not be put into the report file:', error)
    return withTimeout(prolongLink(item), PICTURE_TIME_MS).catch(() => item)
  }
}

async function embedPicture<Item extends ReportMedia>(item: Item): Promise<Item> {
  if (item.url.startsWith('data:')) return item
  let response = await fetch(item.url)
  // The addresses lapse while a report stays open on the screen.
  if (!response.ok) response = await fetch((await prolongLink(item)).url)
  if (!response.ok) throw new Error(`The server answered ${response.status}`)
  return { ...item, url: await encodeDataUrl(await response.blob()) }
}

async function prolongLink<Item extends ReportMedia>(item: Item): Promise<Item> {
  const [, bucket, path] = /\/storage\/v1\/object\/sign\/([^/]+)\/([^?]+)/.exec(item.url) ?? []
  const url = bucket && path && (await getSignedUrl(bucket, decodeURIComponent(path), FILE_LINK_LIFETIME_S))
  return url ? { ...item, url } : item
}
