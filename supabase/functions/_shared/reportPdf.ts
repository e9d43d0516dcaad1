import type { Column, Content, TableCell, TDocumentDefinitions } from 'pdfmake/interfaces'
import type { ReportActivity, StructuredReportData } from '../../../src/types/structuredReport.ts'
import { splitIntoBatches } from '../../../src/utils/batches.ts'
import {
  ACCENT,
  BAD,
  clean,
  cleanCell,
  FAINT,
  GOOD,
  INK,
  keyFigures,
  LINE,
  label,
  layOutPages,
  letterhead,
  PAGE_WIDTH,
  RULED,
  TEXT,
  titled,
  titledTable,
  WARNING,
} from './pdfParts.ts'
import { createReportClock, type ReportClock } from './reportClock.ts'
import { parseReportMarkdown, type ReportSection, splitBoldRuns } from './reportText.ts'
import { capitalize, round } from './scheduledReports/words.ts'
import type { ReportRow } from './shiftRecord.ts'

export interface ReportPicture {
  dataUrl: string
  timestamp: number
  caption?: string
}

interface ReportPdfInput {
  report: ReportRow
  facts: StructuredReportData | null
  pictures: ReportPicture[]
  /** Media that paper cannot show or that would make the file too large. */
  omittedMedia: number
  timezone: string | null
}

const PICTURE_GAP = 10
const PICTURES_IN_ROW = 3

/** With the facts at hand, the text's own account of them would only repeat them. */
const TOLD_BY_FACTS = new Set(['compliance', 'incidents', 'timeline'])

export function layOutReport({
  report,
  facts,
  pictures,
  omittedMedia,
  timezone,
}: ReportPdfInput): TDocumentDefinitions {
  const clock = createReportClock(timezone)
  const sections = parseReportMarkdown(report.summary).filter(
    ({ type, content }) => type !== 'header' && content.length > 0 && !(facts && TOLD_BY_FACTS.has(type)),
  )
  const place = [report.site_name || 'Unknown Site', report.site_address].filter(Boolean).join(' • ')
  const isClosing = ({ type }: ReportSection) => type === 'recommendations'
  return {
    ...layOutPages(`Shift Report – ${report.guard_name ?? 'Officer'} – ${clock.date(report.date)}`, [
      `Report ID: ${report.id}`,
      `All times in ${clock.zone}`,
    ]),
    content: [
      letterhead('End of Watch Report', place, clock.date(report.date)),
      keyFigures(rateShift(report)),
      shiftFacts(report, clock),
      ...sections.filter((section) => !isClosing(section)).map(textSection),
      ...(facts ? [checkpointLog(facts, clock), incidents(facts, clock)] : []),
      ...sections.filter(isClosing).map(textSection),
      ...evidence(pictures, omittedMedia, clock),
      ...(facts ? [activity(facts.activityTimeline, clock)] : []),
    ],
  }
}

function rateShift({ duration_hours, compliance_score, verification_confidence, status }: ReportRow) {
  const isInReview = status === 'INCIDENT_REVIEW'
  const figures: Parameters<typeof keyFigures>[0] = [
    ['Duration', duration_hours === null ? 'N/A' : `${round(duration_hours)}h`],
    ['Compliance', percentage(compliance_score), gradeColor(compliance_score, 90, 70)],
    ['Trust Score', percentage(verification_confidence), gradeColor(verification_confidence, 90, 50)],
    ['Status', isInReview ? 'Review' : 'OK', isInReview ? WARNING : GOOD],
  ]
  return figures
}

function shiftFacts(report: ReportRow, clock: ReportClock): Content {
  const facts = [
    ['Officer', report.guard_name ?? 'Unknown'],
    ['Date', clock.longDate(report.date)],
    report.shift_start_time && ['Clock in', clock.dateTime(report.shift_start_time)],
    report.shift_end_time && ['Clock out', clock.dateTime(report.shift_end_time)],
    report.client_name && ['Client', report.client_name],
    ['Verification', report.vc_tier ? capitalize(report.vc_tier) : 'N/A'],
  ].filter((fact) => Array.isArray(fact))
  const cells = facts.map(
    ([name = '', value = '']): TableCell => ({
      stack: [label(name), { text: clean(value), fontSize: 10.5, color: INK, margin: [0, 1, 0, 0] }],
      margin: [0, 4, 0, 4],
    }),
  )
  if (cells.length % 2 === 1) cells.push('')
  return {
    table: { widths: ['*', '*'], body: splitIntoBatches(cells, 2) },
    layout: { ...RULED, hLineWidth: (row) => (row === 0 ? 0 : 0.5) },
    margin: [0, 4, 0, 0],
  }
}

function textSection({ title, type, content }: ReportSection): Content {
  const isProse = type === 'executive-summary' || type === 'text'
  const lines = content.map((line): Content => {
    const text = splitBoldRuns(clean(line)).map((run) => ({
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

function checkpointLog({ checkpoints, totalCheckpointsExpected }: StructuredReportData, clock: ReportClock): Content {
  const verified = checkpoints.filter((scan) => scan.verified).length
  const missing = totalCheckpointsExpected - verified
  const title = `Checkpoint Log (${verified} of ${totalCheckpointsExpected} verified)`
  const warning: Content = {
    text: `${missing} checkpoint(s) not scanned during this shift`,
    color: WARNING,
    bold: true,
    margin: [0, 6, 0, 0],
  }
  if (checkpoints.length === 0) {
    return titled(title, [{ text: 'No checkpoints scanned', color: FAINT }, ...(missing > 0 ? [warning] : [])])
  }
  const rows = checkpoints.map((scan): TableCell[] => [
    { text: clean(scan.name), color: INK },
    clean(scan.scanMethod),
    clock.time(scan.timestamp),
    scan.verified ? { text: 'Verified', color: GOOD, bold: true } : { text: 'Missed', color: WARNING, bold: true },
  ])
  return [
    titledTable(title, ['*', 60, 70, 60], ['Checkpoint', 'Type', 'Time', 'Status'], rows),
    missing > 0 ? warning : '',
  ]
}

function incidents({ incidents: reported }: StructuredReportData, clock: ReportClock): Content {
  if (reported.length === 0) {
    return titled('Incidents', [{ text: 'No incidents reported during this shift', color: GOOD }])
  }
  const cards = reported.map((incident): Content => {
    const color = severityColor(incident.severity)
    return {
      table: {
        widths: ['*'],
        dontBreakRows: true,
        body: [
          [
            {
              margin: [6, 5, 6, 6],
              stack: [
                {
                  columns: [
                    {
                      width: '*',
                      text: [
                        { text: clean(incident.category), bold: true, color: INK },
                        { text: `   ${clean(incident.severity)}`, bold: true, color },
                      ],
                    },
                    { width: 'auto', text: clock.time(incident.timestamp), color: FAINT },
                  ],
                },
                { text: cleanCell(incident.description), margin: [0, 3, 0, 0] },
                ...(incident.actionTaken
                  ? [
                      { ...label('Action Taken'), margin: [0, 6, 0, 1] as [number, number, number, number] },
                      { text: cleanCell(incident.actionTaken) },
                    ]
                  : []),
              ],
            },
          ],
        ],
      },
      layout: { hLineColor: () => LINE, vLineColor: () => LINE, hLineWidth: () => 0.75, vLineWidth: () => 0.75 },
      margin: [0, 0, 0, 7],
    }
  })
  return titled(`Incidents (${reported.length})`, cards)
}

function evidence(pictures: ReportPicture[], omittedMedia: number, clock: ReportClock): Content[] {
  if (pictures.length + omittedMedia === 0) return []
  const width = (PAGE_WIDTH - PICTURE_GAP * (PICTURES_IN_ROW - 1)) / PICTURES_IN_ROW
  const cells = pictures.map(
    ({ dataUrl, caption, timestamp }): Column => ({
      width,
      stack: [
        { image: dataUrl, fit: [width, width * 0.8] },
        { text: clean(shorten(caption ?? '', 140)), fontSize: 8, color: INK, margin: [0, 4, 0, 0] },
        { text: clock.dateTime(timestamp), fontSize: 7.5, color: FAINT },
      ],
    }),
  )
  const rows = splitIntoBatches(cells, PICTURES_IN_ROW).map(
    (columns): Content => ({
      columns,
      columnGap: PICTURE_GAP,
      unbreakable: true,
      margin: [0, 0, 0, 12],
    }),
  )
  const omitted: Content = {
    text: `${omittedMedia} more ${omittedMedia === 1 ? 'item' : 'items'} (videos and further pictures) can be seen in the online report.`,
    color: FAINT,
  }
  return [titled('Evidence & Documentation', omittedMedia > 0 ? [...rows, omitted] : rows)]
}

function activity(entries: ReportActivity[], clock: ReportClock): Content {
  const rows = entries.map(({ timestamp, type, content }): TableCell[] => [
    clock.time(timestamp),
    { text: capitalize(type.replaceAll('_', ' ')), bold: true, color: type === 'INCIDENT' ? BAD : INK },
    cleanCell(content),
  ])
  return titledTable(`Patrol Activity (${entries.length})`, [56, 70, '*'], ['Time', 'Entry', 'Details'], rows)
}

function gradeColor(score: number | null, good: number, fair: number): string {
  if (score === null) return FAINT
  return score >= good ? GOOD : score >= fair ? WARNING : BAD
}

function severityColor(severity: string): string {
  if (severity === 'CRITICAL' || severity === 'HIGH') return BAD
  return severity === 'MEDIUM' ? WARNING : GOOD
}

function percentage(score: number | null): string {
  return score === null ? 'N/A' : `${round(score)}%`
}

function shorten(text: string, length: number): string {
  return text.length > length ? `${text.slice(0, length - 1)}…` : text
}
