import { HOUR_MS } from '../../../config/constants'
import { saveReportFile } from '../../../services/reports/reportDownload'
import { type TimeLog, TimeLogStatus, type User } from '../../../types/user'
import { buildCsvLines } from '../../../utils/csv'
import { formatExpiryDay } from '../../../utils/expiryDay'
import { formatReportTime, nameTimeZone } from '../../../utils/reports/reportDateTime'
import { describeUnrecordedEnd } from '../../../utils/reports/unrecordedEnd'
import { readSiteName } from '../../officer/shifts/shiftLogStats'

const NONE = 'N/A'

/** Downloads what the profile shows of one person, with the hours in `timeLogs`. */
export async function exportPersonnelCsv(user: User): Promise<void> {
  const filename = `${user.name.replace(/\s+/g, '_')}_Full_Report.csv`
  await saveReportFile({
    filename,
    mimeType: 'text/csv;charset=utf-8;',
    content: buildPersonnelCsv(user),
    encoding: 'utf8',
  })
}

export function buildPersonnelCsv({ guardCard, timeLogs = [], ...user }: User, now = new Date()): string {
  return buildCsvLines([
    ['PERSONNEL FILE EXPORT', ''],
    ['Generated', now.toLocaleString()],
    ['', ''],
    ['USER PROFILE', ''],
    ['Name', user.name],
    ['ID', user.id],
    ['Role', user.role],
    ['Email', user.email || NONE],
    ['Phone', user.phone || NONE],
    ['Guard Card', guardCard?.number || NONE],
    ['Card Type', guardCard?.type || NONE],
    ['Card Expiration', guardCard?.expiration ? formatExpiryDay(guardCard.expiration) : NONE],
    ['', ''],
    ['TIME LOGS', ''],
    [
      ...['Log ID', 'Date', 'Start Time', 'End Time', 'Time Zone', 'Duration (Hrs)', 'Status', 'Approved (Hrs)'],
      ...['Site', 'Remark'],
    ],
    ...(timeLogs.length > 0 ? timeLogs.map(toFields) : [['No logs found']]),
  ])
}

function toFields(log: TimeLog): string[] {
  const { id, date, startTime, endTime, timeZone, status, approvedMs = 0 } = log
  const formatTime = (time: number) => formatReportTime(time, { hour: 'numeric', second: '2-digit' }, timeZone)
  // Hours whose end is unknown are no negative ones.
  const formatHours = (length: number) => (endTime ? (length / HOUR_MS).toFixed(2) : NONE)
  const length = endTime - startTime
  return [
    id,
    new Date(date).toLocaleDateString(),
    formatTime(startTime),
    endTime ? formatTime(endTime) : NONE,
    nameTimeZone(timeZone),
    formatHours(length),
    status,
    formatHours(status === TimeLogStatus.PENDING ? approvedMs : length),
    readSiteName(log),
    describeUnrecordedEnd(log) ?? '',
  ]
}
