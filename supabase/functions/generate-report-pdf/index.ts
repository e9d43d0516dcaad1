import type { SupabaseClient } from '@supabase/supabase-js'
import { encodeBase64 } from '../../../src/utils/base64.ts'
import { readLetterhead } from '../_shared/agency.ts'
import { answerPost, Refusal, requireId } from '../_shared/answers.ts'
import { requireCaller } from '../_shared/caller.ts'
import { createFittedPdf, isDrawable } from '../_shared/pdf.ts'
import { isPrintable } from '../_shared/pdfParts.ts'
import { layOutReport, type PaperMedium } from '../_shared/reportPdf.ts'
import { createShareLink, mayShareReport } from '../_shared/shareLinks.ts'
import { gatherReportFacts } from '../_shared/shiftFacts.ts'
import { collectShiftMedia, type StoredMedium } from '../_shared/shiftMedia.ts'
import { findReport, readShiftRecord } from '../_shared/shiftRecord.ts'

/** What a function can hold in memory, and a client receive by mail. */
const MAX_PICTURES = 36
const MAX_PICTURE_BYTES = 5_000_000
const MAX_PNG_POINTS = 8_000_000

// A failure answers its status: the app then makes a printable page of its own.
Deno.serve(
  answerPost(async (body, request) => {
    const caller = await requireCaller(request)
    const report = await findReport(caller.client, requireId(body, 'reportId'))
    if (!report) throw new Refusal(404, 'This report was not found.')
    const record = await readShiftRecord(caller.client, report.shift_id)
    const facts = gatherReportFacts(report, record)
    const [agency, media] = await Promise.all([
      readLetterhead(report.organization_id),
      loadPictures(caller.client, collectShiftMedia(report, record.entries)),
    ])
    if (!isPrintable(JSON.stringify([report, facts, agency?.name]))) {
      throw new Refusal(422, 'The PDF has no letters for the script of this report.')
    }
    const needsMore = media.some(({ dataUrl }) => dataUrl === undefined)
    const onlineReport = needsMore && mayShareReport(report, caller) ? await createShareLink(report, caller) : null

    const layOut = (shownMedia: PaperMedium[], letterhead = agency) =>
      createFittedPdf(() => layOutReport({ report, agency: letterhead, facts, media: shownMedia, onlineReport }))
    const pdf = await layOut(media).catch(async () => {
      const logoUrl = agency?.logoUrl && (await isDrawable(agency.logoUrl)) ? agency.logoUrl : null
      return layOut(await Promise.all(media.map(dropBrokenPicture)), agency && { ...agency, logoUrl })
    })
    // Older clients read any other type as text.
    return new Response(pdf, { headers: { 'content-type': 'application/octet-stream' } })
  }),
)

/** Where there are too many, those of incidents come first. */
async function loadPictures(client: SupabaseClient, media: StoredMedium[]): Promise<PaperMedium[]> {
  const photos = media.filter(({ type }) => type !== 'video')
  const isOfIncident = ({ type }: StoredMedium) => type === 'incident'
  const chosen = new Set(
    [...photos.filter(isOfIncident), ...photos.filter((photo) => !isOfIncident(photo))].slice(0, MAX_PICTURES),
  )
  return Promise.all(
    media.map(async (medium) => {
      const { id, timestamp, caption, type } = medium
      const dataUrl = chosen.has(medium) ? await loadPicture(client, medium) : undefined
      return { id, timestamp, caption, isVideo: type === 'video', dataUrl }
    }),
  )
}

async function loadPicture(client: SupabaseClient, { source }: StoredMedium): Promise<string | undefined> {
  const dataUrl = 'dataUrl' in source ? source.dataUrl : await downloadPicture(client, source)
  return dataUrl && /^data:image\/(jpeg|png);/i.test(dataUrl) && !isHugePng(dataUrl) ? dataUrl : undefined
}

async function dropBrokenPicture(medium: PaperMedium): Promise<PaperMedium> {
  return medium.dataUrl && !(await isDrawable(medium.dataUrl)) ? { ...medium, dataUrl: null } : medium
}

async function downloadPicture(
  client: SupabaseClient,
  source: { bucket: string; path: string },
): Promise<string | null> {
  const { data } = await client.storage.from(source.bucket).download(source.path)
  if (!data || data.size > MAX_PICTURE_BYTES) return null
  return `data:${data.type};base64,${encodeBase64(new Uint8Array(await data.arrayBuffer()))}`
}

/** These are unpacked point by point, and a few kilobytes can hold millions. Phones take JPEGs, which are set as they are. */
function isHugePng(dataUrl: string): boolean {
  const head = dataUrl.match(/^data:image\/png;base64,(.{32})/i)?.[1]
  if (!head) return false
  const size = new DataView(Uint8Array.from(atob(head), (sign) => sign.charCodeAt(0)).buffer, 16)
  return size.getUint32(0) * size.getUint32(4) > MAX_PNG_POINTS
}
