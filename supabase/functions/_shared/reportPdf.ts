import type { Column, Content, ContentTable, TableCell, TDocumentDefinitions } from 'pdfmake/interfaces'
import type { ReportActivity, StructuredReportData } from '../../../src/types/structuredReport.ts'
import { createReportClock, type ReportClock } from './reportClock.ts'
import { parseReportMarkdown, type ReportSection, splitBoldRuns } from './reportText.ts'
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

const INK = '#0f172a'
const TEXT = '#334155'
const FAINT = '#64748b'
const LINE = '#dbe2ea'
const ACCENT = '#0e7490'
const GOOD = '#047857'
const WARNING = '#b45309'
const BAD = '#b91c1c'

const PAGE_MARGIN = 46
const PAGE_WIDTH = 612 - 2 * PAGE_MARGIN
const PICTURE_GAP = 10
const PICTURES_IN_ROW = 3

const LOGO = `<svg viewBox="0 0 100 100" fill="${ACCENT}" stroke="${ACCENT}" stroke-width="6" stroke-linejoin="round"><path d="M50 9 84 21v8H16v-8Z"/><path d="M16 43h26v44C26 79 16 67 16 49Z"/><path d="M84 43H58v44c16-8 26-20 26-38Z"/></svg>`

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
  const isClosing = ({ type }: ReportSection) => type === 'recommendations'
  return {
    pageSize: 'LETTER',
    pageMargins: [PAGE_MARGIN, PAGE_MARGIN, PAGE_MARGIN, 60],
    info: {
      title: clean(`Shift Report – ${report.guard_name ?? 'Officer'} – ${clock.date(report.date)}`),
      creator: 'Tarvoxen Quarn',
    },
    defaultStyle: { font: 'Roboto', fontSize: 9.5, lineHeight: 1.3, color: TEXT },
    content: [
      letterhead(report, clock),
      keyFigures(report),
      shiftFacts(report, clock),
      ...sections.filter((section) => !isClosing(section)).map(textSection),
      ...(facts ? [checkpointLog(facts, clock), incidents(facts, clock)] : []),
      ...sections.filter(isClosing).map(textSection),
      ...evidence(pictures, omittedMedia, clock),
      ...(facts ? [activity(facts.activityTimeline, clock)] : []),
    ],
    footer: (page, pageCount) => footer(report, clock, page, pageCount),
  }
}

function letterhead(report: ReportRow, clock: ReportClock): Content {
  const place = [report.site_name || 'Unknown Site', report.site_address].filter(Boolean).join(' • ')
  return {
    stack: [
      {
        columns: [
          { svg: LOGO, width: 30 },
          {
            width: '*',
            margin: [4, 9, 0, 0],
            text: 'TARVOXEN QUARN',
            fontSize: 8.5,
            bold: true,
            characterSpacing: 1.6,
            color: ACCENT,
          },
          { width: 'auto', margin: [0, 9, 0, 0], text: clock.date(report.date), alignment: 'right', color: FAINT },
        ],
      },
      { text: 'End of Watch Report', fontSize: 25, lineHeight: 1.1, bold: true, color: INK, margin: [0, 18, 0, 3] },
      { text: clean(place), fontSize: 11, color: FAINT },
    ],
    margin: [0, 0, 0, 16],
  }
}

function keyFigures({ duration_hours, compliance_score, verification_confidence, status }: ReportRow): Content {
  const isInReview = status === 'INCIDENT_REVIEW'
  const figures: [label: string, value: string, color: string][] = [
    ['Duration', duration_hours === null ? 'N/A' : `${round(duration_hours)}h`, INK],
    ['Compliance', percentage(compliance_score), gradeColor(compliance_score, 90, 70)],
    ['Trust Score', percentage(verification_confidence), gradeColor(verification_confidence, 90, 50)],
    ['Status', isInReview ? 'Review' : 'OK', isInReview ? WARNING : GOOD],
  ]
  const cell = ([name, value, color]: (typeof figures)[number]): TableCell => ({
    stack: [label(name), { text: value, fontSize: 17, lineHeight: 1.1, bold: true, color, margin: [0, 3, 0, 0] }],
    margin: [4, 5, 4, 5],
  })
  return {
    table: { widths: ['*', '*', '*', '*'], body: [figures.map(cell)] },
    layout: { hLineColor: () => LINE, vLineColor: () => LINE, hLineWidth: () => 0.75, vLineWidth: () => 0.75 },
  }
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
      margin: [4, 4, 4, 4],
    }),
  )
  if (cells.length % 2 === 1) cells.push('')
  return {
    table: { widths: ['*', '*'], body: chunk(cells, 2) },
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
                { text: clean(incident.description), margin: [0, 3, 0, 0] },
                ...(incident.actionTaken
                  ? [
                      { ...label('Action Taken'), margin: [0, 6, 0, 1] as [number, number, number, number] },
                      { text: clean(incident.actionTaken) },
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
  const rows = chunk(cells, PICTURES_IN_ROW).map(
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
    clean(content),
  ])
  return titledTable(`Patrol Activity (${entries.length})`, [56, 70, '*'], ['Time', 'Entry', 'Details'], rows)
}

function footer(report: ReportRow, clock: ReportClock, page: number, pageCount: number): Content {
  return {
    margin: [PAGE_MARGIN, 18, PAGE_MARGIN, 0],
    fontSize: 7.5,
    color: FAINT,
    columns: [
      { width: '*', stack: [`Report ID: ${report.id}`, `All times in ${clock.zone}`] },
      {
        width: 'auto',
        alignment: 'right',
        stack: [`Page ${page} of ${pageCount}`, 'Confidential — For Authorized Recipients Only'],
      },
    ],
  }
}

/** A heading never stands alone at the foot of a page. */
function titled(title: string, [first = '', ...others]: Content[]): Content {
  return [{ unbreakable: true, stack: [heading(title), first] }, ...others]
}

/** On every page that the table runs over, its title and column names come first. */
function titledTable(title: string, widths: (number | '*')[], names: string[], rows: TableCell[][]): Content {
  const titleRow: TableCell[] = [{ ...heading(title), colSpan: names.length }, ...names.slice(1).map(() => '')]
  const table: ContentTable['table'] = {
    widths,
    headerRows: 2,
    keepWithHeaderRows: 1,
    dontBreakRows: true,
    body: [titleRow, names.map((name) => label(name)), ...rows],
  }
  return { table, layout: { ...RULED, hLineWidth: (row) => (row < 2 ? 0 : 0.5) } }
}

const RULED = {
  hLineColor: () => LINE,
  vLineWidth: () => 0,
  paddingLeft: (column: number) => (column === 0 ? 0 : 6),
  paddingRight: () => 6,
  paddingTop: () => 3.5,
  paddingBottom: () => 1.5,
}

function heading(title: string) {
  return {
    text: clean(title),
    fontSize: 13,
    bold: true,
    color: INK,
    margin: [0, 18, 0, 6] as [number, number, number, number],
  }
}

function label(text: string) {
  return { text: text.toUpperCase(), fontSize: 7, bold: true, characterSpacing: 0.7, color: FAINT }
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

function round(value: number): number {
  return Math.round(value * 10) / 10
}

/**
 * The font has letters of many scripts but no emoji, which would print as empty boxes. Words beyond all measure get
 * places to break, because the library looks for them letter by letter.
 */
function clean(text: string): string {
  return text
    .replace(/(?![©®™])\p{Extended_Pictographic}|\u{FE0F}|\u{200D}|[\u{1F3FB}-\u{1F3FF}]/gu, '')
    .replace(/\S{40}(?=\S)/g, '$&\u200B')
    .trim()
}

function shorten(text: string, length: number): string {
  return text.length > length ? `${text.slice(0, length - 1)}…` : text
}

function capitalize(text: string): string {
  return text.charAt(0).toUpperCase() + text.slice(1).toLowerCase()
}

function chunk<T>(items: T[], size: number): T[][] {
  return Array.from({ length: Math.ceil(items.length / size) }, (_, i) => items.slice(i * size, (i + 1) * size))
}
