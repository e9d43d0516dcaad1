import type { SupabaseClient } from '@supabase/supabase-js'
import type { ReportMediaItem } from '../../../src/types/reportMedia.ts'
import { calculateDistance } from '../../../src/utils/distance.ts'
import { readLetterhead } from '../_shared/agency.ts'
import { answerPost, Refusal } from '../_shared/answers.ts'
import { createServiceClient, unwrap } from '../_shared/clients.ts'
import { isTimeZone } from '../_shared/reportClock.ts'
import { hashShareToken } from '../_shared/shareLinks.ts'
import { gatherReportFacts } from '../_shared/shiftFacts.ts'
import { collectShiftMedia, type StoredMedium } from '../_shared/shiftMedia.ts'
import { findReport, type ReportRow, readShiftRecord, readTimes, type ShiftRecord } from '../_shared/shiftRecord.ts'

const SURROUNDINGS_M = 1000

interface Place {
  lat: number
  lng: number
}

interface LinkRow {
  report_id: string
  expires_at: string
  organizations: { is_suspended: boolean; name: string; phone: string | null }
}

// People with a link have no account, so everything is read past the row rules: only this one shift, and of it only
// what a report shows.
Deno.serve(
  answerPost(async ({ token }) => {
    const service = createServiceClient()
    const link = await findLink(service, token)
    const report = link && (await findReport(service, link.report_id))
    if (!report) throw new Refusal(404, `This report link is not valid.${describeSender(link)}`)
    if (Date.parse(link.expires_at) <= Date.now()) {
      throw new Refusal(410, `This report link has expired.${describeSender(link)}`)
    }
    // For the time of a suspension, which is none of the reader's business.
    if (link.organizations.is_suspended) {
      throw new Refusal(503, 'This report cannot be opened at the moment. Please try again later.')
    }

    const record = await readShiftRecord(service, report.shift_id)
    const [agency, reachM, media] = await Promise.all([
      readLetterhead(report.organization_id),
      findReach(service, report.site_id),
      signMedia(service, collectShiftMedia(report, record.entries), Date.parse(link.expires_at)),
    ])
    const site = toPublicSite(report, record.shift)
    return {
      agency,
      report: toPublicReport(report, site.location, reachM),
      site,
      pathPoints: record.path
        .map((point) => ({
          lat: point.location_lat,
          lng: point.location_lng,
          timestamp: Date.parse(point.timestamp),
        }))
        .filter((point) => isAround(site.location, point, reachM)),
      media,
      structuredData: gatherReportFacts(report, record, media) ?? undefined,
      expiresAt: link.expires_at,
    }
  }),
)

async function findLink(service: SupabaseClient, token: unknown): Promise<LinkRow | null> {
  if (typeof token !== 'string' || !token) return null
  const links = service
    .from('report_share_links')
    .select('report_id, expires_at, organizations(is_suspended, name, phone)')
  return unwrap(await links.eq('token_hash', await hashShareToken(token)).maybeSingle<LinkRow>())
}

/** Whom to ask for another one. */
function describeSender(link: LinkRow | null): string {
  if (!link) return ''
  const { name, phone } = link.organizations
  return ` Please ask ${name} for a new one${phone ? `: ${phone}` : '.'}`
}

/** The page may stay open on a phone for days: pictures and videos work as long as the link. */
async function signMedia(service: SupabaseClient, media: StoredMedium[], until: number): Promise<ReportMediaItem[]> {
  const lifetimeS = Math.ceil((until - Date.now()) / 1000)
  const addresses = new Map<string, string>()
  for (const bucket of ['chat_media', 'incidents'] as const) {
    const paths = media.flatMap(({ source }) => ('path' in source && source.bucket === bucket ? [source.path] : []))
    if (paths.length === 0) continue
    const { data, error } = await service.storage.from(bucket).createSignedUrls(paths, lifetimeS)
    // A report without its pictures is better than none.
    if (error) console.error('Signing report media failed:', error)
    for (const { path, signedUrl } of data ?? []) if (signedUrl) addresses.set(`${bucket}/${path}`, signedUrl)
  }
  return media.flatMap(({ source, ...item }) => {
    const url = 'dataUrl' in source ? source.dataUrl : addresses.get(`${source.bucket}/${source.path}`)
    return url ? [{ ...item, url, isVideo: item.type === 'video' || undefined }] : []
  })
}

/** The handoff note stays among the officers, who are told so: gates and alarms have codes. */
function toPublicReport(report: ReportRow, site: Place | undefined, reachM: number): object {
  const { end_location_lat: lat, end_location_lng: lng } = report
  const end = lat === null || lng === null ? undefined : { lat, lng }
  return {
    id: report.id,
    guardName: report.guard_name ?? 'Unknown',
    siteName: report.site_name ?? undefined,
    siteAddress: report.site_address ?? undefined,
    clientName: report.client_name ?? undefined,
    status: report.status,
    wasReviewed: report.was_reviewed ?? undefined,
    ...readTimes(report),
    // Noon is on the same day in nearly every zone.
    date: Date.parse(`${report.date}T12:00:00Z`),
    durationHours: report.duration_hours ?? undefined,
    complianceScore: report.compliance_score,
    summary: report.summary,
    vcBreakdown: report.vc_breakdown,
    vcTier: report.vc_tier,
    endLocation: end && isAround(site, end, reachM) ? end : undefined,
  }
}

function toPublicSite(report: ReportRow, shift: ShiftRecord['shift']) {
  return {
    id: report.site_id ?? undefined,
    name: report.site_name ?? undefined,
    address: report.site_address ?? undefined,
    timezone: isTimeZone(report.timezone) ? report.timezone : undefined,
    location: toPoint({ location_lat: shift.site_location_lat, location_lng: shift.site_location_lng }),
    checkpoints: shift.checkpoints.map((checkpoint) => ({
      id: checkpoint.id,
      name: checkpoint.name,
      type: checkpoint.type,
      location: toPoint(checkpoint),
    })),
  }
}

/** Many end their watch at home. Clients read where the officer was around the site, not the way to that door. */
function isAround(site: Place | undefined, place: Place, reachM: number): boolean {
  return !site || calculateDistance(site.lat, site.lng, place.lat, place.lng) <= reachM
}

/** A port or campus may reach further than the surroundings of most sites. */
async function findReach(service: SupabaseClient, siteId: string | null): Promise<number> {
  if (!siteId) return SURROUNDINGS_M
  const sites = service.from('sites').select('geofence_radius').eq('id', siteId)
  const site = unwrap(await sites.maybeSingle<{ geofence_radius: number }>())
  return Math.max(SURROUNDINGS_M, site?.geofence_radius ?? 0)
}

/** The app writes 0 and 0 where it knows no position. */
function toPoint({
  location_lat: lat,
  location_lng: lng,
}: {
  location_lat: number | null
  location_lng: number | null
}) {
  return lat && lng ? { lat, lng } : undefined
}
