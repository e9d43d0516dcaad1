import { createLogger } from '../../config/logger'
import { readTime } from '../../utils/clock'
import { isMissingColumn } from '../backend/backendAnswers'
import { requireBackendClient } from '../backendClient'

const logger = createLogger('ReportService')

interface HandoffRow {
  handoff_to_guard_id: string | null
  handoff_acknowledged_by?: Record<string, string> | null
}

export async function writeAcknowledgement(reportId: string, guardId: string): Promise<boolean> {
  const report = await readHandoff(reportId)
  if (!report) return false
  return report.handoff_to_guard_id
    ? acknowledgeTargeted(reportId, guardId)
    : acknowledgeBroadcast(reportId, guardId, report.handoff_acknowledged_by ?? {})
}

async function readHandoff(reportId: string): Promise<HandoffRow | null> {
  const read = (columns: string) =>
    requireBackendClient().from('shift_reports').select(columns).eq('id', reportId).maybeSingle<HandoffRow>()
  let answer = await read('handoff_to_guard_id, handoff_acknowledged_by')
  if (isMissingColumn(answer.error)) answer = await read('handoff_to_guard_id')
  if (answer.error) logger.error('Error fetching report for acknowledgment:', answer.error)
  else if (!answer.data) logger.error('Report not found for acknowledgment:', reportId)
  return answer.data
}

/** Only the officer whom the note names can acknowledge it. */
async function acknowledgeTargeted(reportId: string, guardId: string): Promise<boolean> {
  const { error, count } = await requireBackendClient()
    .from('shift_reports')
    .update({ handoff_acknowledged_at: new Date(readTime()).toISOString() }, { count: 'exact' })
    .eq('id', reportId)
    .eq('handoff_to_guard_id', guardId)
  if (error) logger.error('Error acknowledging targeted handoff:', error)
  return !error && count === 1
}

async function acknowledgeBroadcast(
  reportId: string,
  guardId: string,
  acknowledgedBy: Record<string, string>,
): Promise<boolean> {
  const now = new Date(readTime()).toISOString()
  const write = (changes: object) =>
    requireBackendClient().from('shift_reports').update(changes, { count: 'exact' }).eq('id', reportId)

  // The backend merges the map with the stored one, so two officers at the same moment both stay in it.
  const { error, count } = await write({ handoff_acknowledged_by: { ...acknowledgedBy, [guardId]: now } })
  if (!isMissingColumn(error)) {
    if (error) logger.error('Error acknowledging broadcast handoff:', error)
    return !error && count === 1
  }
  logger.warn('handoff_acknowledged_by column not found, falling back to single ack')
  const fallback = await write({ handoff_acknowledged_at: now })
  if (fallback.error) logger.error('Fallback acknowledge also failed:', fallback.error)
  return !fallback.error && fallback.count === 1
}
