import type { Content, TableCell, TDocumentDefinitions } from 'pdfmake/interfaces'
import type { Agency } from '../../../src/types/agency.ts'
import type { StructuredReportData } from '../../../src/types/structuredReport.ts'
import { selectDocumentText, selectUntoldActivity } from '../../../src/utils/reports/documentText.ts'
import { sortIncidentMedia } from '../../../src/utils/reports/incidentMedia.ts'
import { nameChangedClocks } from '../../../src/utils/reports/reportDateTime.ts'
import {
  describeCorrection,
  describeLateEntries,
  isReviewed,
  LATE_ENTRIES_TITLE,
} from '../../../src/utils/reports/reportState.ts'
import {
  ACCENT,
  BAD,
  clean,
  FAINT,
  GOOD,
  INK,
  keyFigures,
  label,
  layOutPages,
  letterhead,
  MAX_PROSE_LENGTH,
  measureColumns,
  RULED,
  TEXT,
  titled,
  WARNING,
} from './pdfParts.ts'
import { createReportClock, type ReportClock } from './reportClock.ts'
import { addMediaWords, layOutActivity, layOutCheckpointLog, layOutIncidents, layOutPhotos } from './reportPdfFacts.ts'
import { parseReportMarkdown, type ReportSection, splitBoldRuns } from './reportText.ts'
import { round } from './scheduledReports/words.ts'
import { type ReportRow, readTimes } from './shiftRecord.ts'

/** A photo or video of the shift. */
export interface PaperMedium {
  id: string
  timestamp: number
  caption?: string
  isVideo: boolean
  /** Absent where only the online report shows it, null for a broken picture. */
  dataUrl?: string | null
}

interface ReportPdfInput {
  report: ReportRow
  agency: Agency | null
  facts: StructuredReportData | null
  media: PaperMedium[]
  /** Where the media stand that paper cannot show. */
  onlineReport: { url: string; expiresAt: string } | null
}

export function layOutReport(input: ReportPdfInput): TDocumentDefinitions {
  const { report, agency, facts, media } = input
  const clock = createReportClock(report.timezone, report.shift_start_time)
  const text = selectDocumentText(report.summary, facts !== null)
  const sections = parseReportMarkdown(text).filter(({ type, content }) => type !== 'header' && content.length > 0)
  const place = [report.site_name || 'Unknown Site', report.site_address].filter(Boolean).join(' • ')
  const isClosing = ({ type }: ReportSection) => type === 'recommendations'
  const { byIncident, others } = sortIncidentMedia(facts?.incidents ?? [], media)
  const correction = describeCorrection(readTimes(report), clock.timeZone)
  return {
    ...layOutPages(`Shift Report – ${report.guard_name ?? 'Officer'} – ${clock.date(report.date)}`, [
      `Report ID: ${report.id}`,
      `All times in ${clock.zone}`,
    ]),
    content: [
      letterhead(agency, 'End of Watch Report', place, clock.longDate(report.date), correction),
      keyFigures(rateShift(report, isReviewed(facts, report.was_reviewed))),
      shiftFacts(report, clock),
      ...(facts ? [layOutIncidents(facts, byIncident, clock)] : []),
      ...sections.filter((section) => !isClosing(section)).map(textSection),
      ...(facts ? [layOutCheckpointLog(facts, clock)] : []),
      lateEntries(facts, clock),
      ...sections.filter(isClosing).map(textSection),
      layOutPhotos(others, clock),
      layOutActivity(addMediaWords(selectUntoldActivity(facts?.activityTimeline ?? [], text), others), clock),
      omission(input, clock),
    ],
  }
}

function rateShift(
  { duration_hours, compliance_score, verification_confidence, status }: ReportRow,
  isReviewDone: boolean,
) {
  const isInReview = status === 'INCIDENT_REVIEW' && !isReviewDone
  const figures: Parameters<typeof keyFigures>[0] = [
    ['Duration', duration_hours === null ? 'N/A' : `${round(duration_hours)}h`],
    ['Compliance', percentage(compliance_score), gradeColor(compliance_score, 90, 70)],
    ['Trust Score', percentage(verification_confidence), gradeColor(verification_confidence, 90, 50)],
    ['Status', isInReview ? 'Review' : isReviewDone ? 'Reviewed' : 'OK', isInReview ? WARNING : GOOD],
  ]
  return figures
}

function shiftFacts(report: ReportRow, clock: ReportClock): Content {
  const { shift_start_time: start, shift_end_time: end } = report
  const [before, after] =
    start && end ? nameChangedClocks(Date.parse(start), Date.parse(end), clock.timeZone) : ['', '']
  const facts = [
    ['Officer', report.guard_name ?? 'Unknown'],
    report.client_name && ['Client', report.client_name],
    start && ['Clock in', clock.dateTime(start) + before],
    end && ['Clock out', clock.dateTime(end) + after],
  ].filter((fact) => Array.isArray(fact))
  const cells = facts.map(
    ([name = '', value = '']): TableCell => ({
      stack: [label(name), { text: clean(value), fontSize: 10.5, color: INK, margin: [0, 1, 0, 0] }],
      margin: [0, 4, 0, 4],
    }),
  )
  return {
    table: { widths: measureColumns(cells.map(() => '*')), body: [cells] },
    layout: { ...RULED, hLineWidth: (row) => (row === 0 ? 0 : 0.5) },
    margin: [0, 4, 0, 0],
  }
}

function textSection({ title, type, content }: ReportSection): Content {
  const isProse = type === 'executive-summary' || type === 'text'
  const lines = content.map((line): Content => {
    const text = splitBoldRuns(clean(line, MAX_PROSE_LENGTH)).map((run) => ({
      text: run.text,
      bold: run.isBold,
      color: run.isBold ? INK : TEXT,
    }))
    if (isProse) return { text, fontSize: 10.5, lineHeight: 1.45, margin: [0, 0, 0, 5] }
    return {
      columns: [
        { width: 12, text: '•', color: ACCENT },
        { width: '*', text },
      ],
      margin: [0, 0, 0, 4],
    }
  })
  return titled(title || 'Details', lines)
}

function omission({ media, onlineReport }: ReportPdfInput, clock: ReportClock): Content {
  const broken = media.filter(({ dataUrl }) => dataUrl === null).length
  const count = media.filter(({ dataUrl }) => dataUrl === undefined).length
  const margin: [number, number, number, number] = [0, 14, 0, 0]
  const loss: Content = broken
    ? { text: `${broken} ${broken === 1 ? 'picture' : 'pictures'} could not be loaded.`, color: FAINT, margin }
    : []
  if (count === 0) return loss
  const items = `${count} more ${count === 1 ? 'item' : 'items'} (videos and further pictures) can be seen in the online report`
  if (!onlineReport) return [loss, { text: `${items}.`, color: FAINT, margin }]
  const { url, expiresAt } = onlineReport
  const link: Content = { text: url, link: url, color: ACCENT }
  const place = { text: `${items} until ${clock.dateTime(expiresAt)}:`, color: FAINT }
  return [loss, { unbreakable: true, stack: [place, link], margin }]
}

function lateEntries(facts: StructuredReportData | null, clock: ReportClock): Content {
  const lines = describeLateEntries(facts?.lateEntries, clock.timeZone)
  return lines.length > 0
    ? titled(
        LATE_ENTRIES_TITLE,
        lines.map((line) => ({ text: clean(line), color: WARNING })),
      )
    : []
}

function gradeColor(score: number | null, good: number, fair: number): string {
  if (score === null) return FAINT
  return score >= good ? GOOD : score >= fair ? WARNING : BAD
}

function percentage(score: number | null): string {
  return score === null ? 'N/A' : `${round(score)}%`
}
