import { FREQUENCY_LABELS, REPORT_TYPE_LABELS } from '../../../../src/types/scheduledReport.ts'
import { encodeBase64, encodeBase64Utf8 } from '../../../../src/utils/base64.ts'
import { buildCsv } from '../../../../src/utils/csv.ts'
import { findReplyAddress, readLetterhead } from '../agency.ts'
import type { BarChart, FactTable } from '../figures.ts'
import type { Mail } from '../mail.ts'
import { renderMail } from '../mailTemplate.ts'
import { createPdf, isDrawable } from '../pdf.ts'
import { isPrintable } from '../pdfParts.ts'
import type { ReportContent } from './content.ts'
import { layOutScheduledReport } from './pdf.ts'
import type { ReportPeriod } from './period.ts'
import type { ScheduleRow } from './schedule.ts'
import { writeNumber } from './words.ts'

/** Mail clients cut long mails off. */
const MAX_ROWS_IN_MAIL = 40
/** The platform stops functions that compute for longer than two seconds. */
const MAX_ROWS_ON_PAPER = 1000

interface Part {
  table: FactTable
  /** How many of its rows the report has, or the mail that comes without one. */
  told: number
}

/** Whoever reads this has no app to look things up: what mail and report have no room for comes as a list of its own. */
export async function buildReportMail(
  schedule: ScheduleRow,
  period: ReportPeriod,
  content: ReportContent,
): Promise<Omit<Mail, 'to'>> {
  const { name, frequency, include_pdf: hasReport } = schedule
  const head = await readLetterhead(schedule.organization_id)
  const type = REPORT_TYPE_LABELS[schedule.report_type]
  const clocks = describeClocks(content.timeZones)
  const isPage = hasReport && !isPrintable(JSON.stringify([name, head?.name, content]))
  const parts =
    hasReport && !isPage
      ? shareRoom(content.tables)
      : content.tables.map((table) => ({ table, told: isPage ? table.rows.length : MAX_ROWS_IN_MAIL }))
  const lists = parts.filter(({ table, told }) => table.rows.length > told)
  const shorten = ({ table, told }: Part, maxRows = told): FactTable => {
    const rest = table.rows.length - maxRows
    if (rest <= 0) return table
    const file = table.rows.length > told ? `table "${table.title}"` : 'report'
    const more = `${writeNumber(rest)} more. The attached ${file} lists them all.`
    return { ...table, rows: table.rows.slice(0, maxRows), remark: [more, table.remark].filter(Boolean).join(' ') }
  }

  const sender = head?.name || 'Your security agency'
  const former = schedule.former_client
  // A new company of the same people goes on getting the regular ones.
  const last = former?.is_deleted
    ? 'The regular reports on this site end here.'
    : `This is about the last shifts at this site for ${former?.client_name}.`
  const ending = former
    ? `${last} ${sender} writes again if something is added.`
    : `${sender} sends this report ${FREQUENCY_LABELS[frequency].toLowerCase()}; they can change or stop it for you.`

  const mail = {
    agency: head,
    heading: name,
    subtitle: `${type}, ${period.label}`,
    paragraphs: [content.summary],
    figures: content.figures,
    charts: schedule.include_charts && isTelling(content.chart) ? [content.chart] : [],
    footnote: `${ending} ${clocks}`.trim(),
  }
  const createReport = async () => {
    if (isPage) {
      const page = encodeBase64Utf8(renderMail({ ...mail, tables: content.tables }).html)
      return { filename: toFileName(name, period, 'html'), content: page }
    }
    const logoUrl = head?.logoUrl && (await isDrawable(head.logoUrl)) ? head.logoUrl : null
    const paper = { title: name, subtitle: type, period: period.label, clocks, agency: head && { ...head, logoUrl } }
    const tables = parts.map((part) => shorten(part))
    const pdf = await createPdf(layOutScheduledReport(paper, { ...content, tables }))
    return { filename: toFileName(name, period, 'pdf'), content: encodeBase64(pdf) }
  }
  const files = [
    ...(hasReport ? [await createReport()] : []),
    ...lists.map(({ table }) => ({
      filename: toFileName(`${name} ${table.title}`, period, 'csv'),
      content: encodeBase64Utf8(writeList(table)),
    })),
  ]
  return {
    subject: `${name}: ${period.label}`,
    replyTo: await findReplyAddress(schedule.organization_id, schedule.created_by),
    ...renderMail({ ...mail, tables: parts.map((part) => shorten(part, MAX_ROWS_IN_MAIL)) }),
    attachments: files.length > 0 ? files : undefined,
  }
}

/** Of a PDF: sums are never cut, and lists share what they leave. */
function shareRoom(tables: FactTable[]): Part[] {
  let room = MAX_ROWS_ON_PAPER
  for (const { isSum, rows } of tables) if (isSum) room -= rows.length
  return tables.map((table) => {
    if (table.isSum) return { table, told: table.rows.length }
    const told = Math.max(room, MAX_ROWS_IN_MAIL)
    room -= table.rows.length
    return { table, told }
  })
}

/** For spreadsheets, which take the text for an older encoding without the mark at its beginning. */
function writeList({ columns, rows }: FactTable): string {
  const lines = rows.map(({ name, note, text, values }) => [name, ...values, [note, text].filter(Boolean).join('\n')])
  return `\uFEFF${buildCsv([...columns, 'Details'], lines)}`
}

/** A single bar compares nothing. */
function isTelling({ bars }: BarChart): boolean {
  return bars.length > 1 && bars.some(({ value }) => value > 0)
}

function describeClocks([first, ...others]: string[] = []): string {
  if (!first) return ''
  return others.length > 0 ? 'All times are those of the site.' : `All times in ${first.replaceAll('_', ' ')}.`
}

function toFileName(name: string, { days }: ReportPeriod, extension: string): string {
  const safeName = name
    .replace(/[^\p{L}\p{N}]+/gu, '_')
    .replace(/^_|_$/g, '')
    .slice(0, 80)
  return `${safeName || 'Report'}_${days[0]}.${extension}`
}
