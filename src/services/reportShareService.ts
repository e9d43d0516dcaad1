import type { Agency } from '../types/agency'
import type { ReportMediaItem } from '../types/reportMedia'
import type { ShiftReport } from '../types/shiftReport'
import type { GeoPoint, Site } from '../types/site'
import type { StructuredReportData } from '../types/structuredReport'
import { parseDateKey } from '../utils/reports/reportDateTime'
import { readAnswer, retryChange } from './backend/backendAnswers'
import { invokeFunction, postToFunction } from './backend/functionCalls'
import { BACKEND_ANON_KEY, BACKEND_URL, requireBackendClient } from './backendClient'

export interface ReportShareLink {
  token: string
  shareUrl: string
  /** ISO time. */
  expiresAt: string
  reportId: string
}

/** What a reader without an account gets to see. */
export interface PublicShiftReportPayload {
  /** Its logo is a whole picture, so that reading tells nobody of the reader. */
  agency?: Agency | null
  report: Pick<ShiftReport, 'id' | 'guardName' | 'date' | 'summary' | 'status' | 'complianceScore'> &
    Partial<ShiftReport>
  /** As it was when the shift began. */
  site?: Partial<Pick<Site, 'id' | 'name' | 'address' | 'timezone' | 'location' | 'checkpoints'>>
  pathPoints: GeoPoint[]
  media: ReportMediaItem[]
  structuredData?: StructuredReportData
  expiresAt?: string
}

/** A link by which anybody can read the report until it expires. */
export async function createReportShareLink(reportId: string): Promise<ReportShareLink> {
  const link = await invokeFunction<ReportShareLink>('create-report-share-link', { reportId })
  return { ...link, shareUrl: link.shareUrl ?? `${window.location.origin}/report/share/${link.token}` }
}

/** Whether a link to the report still opens; false for people who may not share it. */
export async function isReportShared(reportId: string): Promise<boolean> {
  const links = requireBackendClient().from('report_share_links').select('id').eq('report_id', reportId)
  return (await readAnswer<object[]>(links.limit(1))).length > 0
}

/** Ends all links to the report at once, whoever made them. */
export async function stopSharingReport(reportId: string): Promise<void> {
  await retryChange(() => readAnswer(requireBackendClient().rpc('stop_sharing_report', { p_report_id: reportId })))
}

/** Reads a shared report without any user. */
export async function fetchPublicShiftReport(token: string): Promise<PublicShiftReportPayload | null> {
  if (!BACKEND_URL) throw new Error('The backend URL is not configured')
  const response = await postToFunction('get-public-shift-report', { token }, BACKEND_ANON_KEY)
  const answer = await response.json().catch(() => null)
  if (!response.ok) {
    throw new Error(typeof answer?.error === 'string' ? answer.error : 'Failed to load shared report')
  }
  if (!answer) return null
  // Days come as noon UTC, which is the next day in New Zealand.
  const day = parseDateKey(new Date(answer.report.date).toISOString().slice(0, 10))
  return { ...answer, report: { ...answer.report, date: day.getTime() } }
}
