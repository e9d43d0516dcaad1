import { HOUR_MS } from '../config/constants'
import { createLogger } from '../config/logger'
import type { ShiftReport } from '../types/shiftReport'
import { readTime } from '../utils/clock'
import { readStoredJson } from '../utils/readStoredJson'
import { requireBackendClient } from './backendClient'
import { mapShiftReportRow } from './reports/shiftReportRows'

const logger = createLogger('ReportService')

const MAX_TARGETED_NOTES = 5
const MAX_BROADCAST_NOTES = 10

/**
 * Notes that are still open for an officer who comes to the site: those for them by name, then those for everybody. Where they
 * can't be read, those that this device has read before: a cellar hides no warning.
 */
export async function getPendingHandoffs(
  incomingGuardId: string,
  siteId: string,
  windowHours = 48,
): Promise<ShiftReport[]> {
  const client = requireBackendClient()
  const oldestTime = readTime() - windowHours * HOUR_MS
  try {
    const notes = () => client.from('shift_reports').select('*').eq('site_id', siteId).not('handoff_notes', 'is', null)
    const [targeted, broadcast] = await Promise.all([
      notes()
        .eq('handoff_to_guard_id', incomingGuardId)
        .is('handoff_acknowledged_at', null)
        .order('shift_end_time', { ascending: false })
        .limit(MAX_TARGETED_NOTES),
      // Only open ones: a busy site has more notes than are read, and its newest must not hide a warning for good.
      notes()
        .is('handoff_to_guard_id', null)
        .is('handoff_acknowledged_at', null)
        .is(`handoff_acknowledged_by->>${incomingGuardId}`, null)
        .neq('guard_id', incomingGuardId)
        .or(`shift_end_time.gte.${new Date(oldestTime).toISOString()},shift_end_time.is.null`)
        .order('shift_end_time', { ascending: false, nullsFirst: false })
        .limit(MAX_BROADCAST_NOTES),
    ])
    if (targeted.error) logger.error('Error fetching targeted handoffs:', targeted.error)
    if (broadcast.error) logger.error('Error fetching broadcast handoffs:', broadcast.error)
    const read = [
      ...(targeted.data ?? []).map(mapShiftReportRow),
      ...(broadcast.data ?? []).map(mapShiftReportRow).filter((note) => (note.shiftEndTime ?? note.date) >= oldestTime),
    ]
    if (targeted.error || broadcast.error) {
      const kept = readKeptNotes(incomingGuardId, siteId)
      return [...read, ...kept.filter(({ id }) => !read.some((note) => note.id === id))]
    }
    keepNotes(incomingGuardId, siteId, read)
    return read
  } catch (error) {
    logger.error('Unexpected error in getPendingHandoffs:', error)
    return readKeptNotes(incomingGuardId, siteId)
  }
}

const keptNotesKey = (guardId: string) => `tq_handoff_notes:${guardId}`

/** Those of the last site alone. */
function keepNotes(guardId: string, siteId: string, notes: ShiftReport[]): void {
  try {
    localStorage.setItem(keptNotesKey(guardId), JSON.stringify({ siteId, notes }))
  } catch (error) {
    logger.warn('Failed to keep handoff notes locally', error)
  }
}

const readKept = (guardId: string): { siteId?: string; notes?: ShiftReport[] } =>
  readStoredJson(keptNotesKey(guardId), {})

/** What this device has read of it last. */
export function readKeptNotes(guardId: string, siteId: string): ShiftReport[] {
  const { siteId: keptSiteId, notes = [] } = readKept(guardId)
  return keptSiteId === siteId ? notes : []
}

/** True once the acknowledgement is written. */
export async function acknowledgeHandoff(reportId: string, incomingGuardId: string): Promise<boolean> {
  requireBackendClient()
  try {
    const { writeAcknowledgement } = await import('./reports/handoffAcknowledgement')
    const isWritten = await writeAcknowledgement(reportId, incomingGuardId)
    if (isWritten) {
      logger.info('Handoff acknowledged', reportId, incomingGuardId)
      const { siteId, notes = [] } = readKept(incomingGuardId)
      const open = notes.filter(({ id }) => id !== reportId)
      if (siteId) keepNotes(incomingGuardId, siteId, open)
    }
    return isWritten
  } catch (error) {
    logger.error('Unexpected error in acknowledgeHandoff:', error)
    return false
  }
}

const linkKey = (guardId: string, siteId: string) => `tq_acknowledged_handoff_link:${guardId}:${siteId}`

/** Remembers which note the officer took over, for the report of their own shift, and what it says, for the hours until then. */
export function rememberAcknowledgedHandoffLink(
  guardId: string,
  siteId: string,
  reportId: string,
  text?: string,
): void {
  try {
    const notes = [...readLinkNotes(guardId, siteId), ...(text ? [{ text, time: readTime() }] : [])]
    localStorage.setItem(linkKey(guardId, siteId), JSON.stringify({ reportId, notes }))
  } catch (error) {
    logger.warn('Failed to persist acknowledged handoff link locally', error)
  }
}

const readLinkNotes = (guardId: string, siteId: string) =>
  readStoredJson<{ notes?: { text: string; time: number }[] }>(linkKey(guardId, siteId), {}).notes ?? []

/** What the officer has acknowledged in this watch. Where the last one ended elsewhere, nothing has removed its notes. */
export function readAcknowledgedNotes(guardId: string, siteId: string, shiftStartTime: number): string[] {
  return readLinkNotes(guardId, siteId).flatMap(({ text, time }) => (time >= shiftStartTime ? text : []))
}

export function getRememberedAcknowledgedHandoffLink(guardId: string, siteId: string): string | undefined {
  try {
    const key = linkKey(guardId, siteId)
    const stored = localStorage.getItem(key)
    if (stored === null) return undefined
    const link = JSON.parse(stored) as { reportId?: unknown } | null
    const reportId = typeof link?.reportId === 'string' ? link.reportId.trim() : ''
    if (!reportId) localStorage.removeItem(key)
    return reportId || undefined
  } catch (error) {
    logger.warn('Failed to read acknowledged handoff link locally', error)
    return undefined
  }
}

export function clearRememberedAcknowledgedHandoffLink(guardId: string, siteId: string): void {
  try {
    localStorage.removeItem(linkKey(guardId, siteId))
  } catch (error) {
    logger.warn('Failed to clear acknowledged handoff link locally', error)
  }
}
