import type { SupabaseClient } from '@supabase/supabase-js'
import { encodeBase64 } from '../../../src/utils/base64.ts'
import { answerPost, Refusal, requireId } from '../_shared/answers.ts'
import { requireCaller } from '../_shared/caller.ts'
import { createPdf, isDrawable } from '../_shared/pdf.ts'
import { layOutReport, type ReportPicture } from '../_shared/reportPdf.ts'
import { gatherShiftFacts } from '../_shared/shiftFacts.ts'
import { collectShiftMedia, type StoredMedium } from '../_shared/shiftMedia.ts'
import { findReport, readShiftRecord } from '../_shared/shiftRecord.ts'

/** What a function can hold in memory, and a client receive by mail. */
const MAX_PICTURES = 36
const MAX_PICTURE_BYTES = 5_000_000
const MAX_PNG_POINTS = 8_000_000

// A failure answers its status: the app then makes a printable page of its own.
Deno.serve(
  answerPost(async (body, request) => {
    const { client } = await requireCaller(request)
    const report = await findReport(client, requireId(body, 'reportId'))
    if (!report) throw new Refusal(404, 'This report was not found.')
    const record = await readShiftRecord(client, report)

    const media = collectShiftMedia(record)
    const pictures = await loadPictures(client, media)
    const layOut = (shown: ReportPicture[]) =>
      createPdf(
        layOutReport({
          report,
          facts: gatherShiftFacts(record),
          pictures: shown,
          omittedMedia: media.length - shown.length,
          timezone: record.site?.timezone ?? null,
        }),
      )
    const pdf = await layOut(pictures).catch(async (error) => {
      const areDrawable = await Promise.all(pictures.map(({ dataUrl }) => isDrawable(dataUrl)))
      if (areDrawable.every(Boolean)) throw error
      return layOut(pictures.filter((_, i) => areDrawable[i]))
    })
    // Older clients read any other type as text.
    return new Response(pdf, { headers: { 'content-type': 'application/octet-stream' } })
  }),
)

async function loadPictures(client: SupabaseClient, media: StoredMedium[]): Promise<ReportPicture[]> {
  const photos = media.filter(({ type }) => type !== 'video').slice(0, MAX_PICTURES)
  const loaded = await Promise.all(
    photos.map(async ({ source, caption, timestamp }) => {
      const dataUrl = 'dataUrl' in source ? source.dataUrl : await downloadPicture(client, source)
      return dataUrl && /^data:image\/(jpeg|png);/i.test(dataUrl) && !isHugePng(dataUrl)
        ? [{ dataUrl, caption, timestamp }]
        : []
    }),
  )
  return loaded.flat()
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
