import type { Content, Style, TableCell, TDocumentDefinitions } from 'pdfmake/interfaces'
import type { Agency } from '../../../../src/types/agency.ts'
import type { FactRow, FactTable, Tone } from '../figures.ts'
import {
  BAD,
  clean,
  cleanForRows,
  FAINT,
  GOOD,
  INK,
  keyFigures,
  layOutPages,
  letterhead,
  titled,
  titledTable,
  WARNING,
} from '../pdfParts.ts'
import type { ReportContent } from './content.ts'

const TONE_COLORS: Record<Tone, string> = { good: GOOD, warning: WARNING, bad: BAD }

/** Of names, in points. */
const NARROWEST_COLUMN = 253
/** Of the size of its font. */
const WIDEST_LETTER = 0.9

interface Paper {
  title: string
  subtitle: string
  period: string
  agency: Agency | null
  /** Whose clocks the times are told by. */
  clocks: string
}

export function layOutScheduledReport(
  { title, subtitle, period, agency, clocks }: Paper,
  { summary, figures, tables }: ReportContent,
): TDocumentDefinitions {
  return {
    ...layOutPages(`${title} – ${period}`, [agency?.name ?? '', clocks]),
    content: [
      letterhead(agency, title, subtitle, period),
      keyFigures(figures.map(({ label, value, tone }) => [label, value, tone && TONE_COLORS[tone]])),
      { text: clean(summary), fontSize: 10.5, lineHeight: 1.45, margin: [0, 12, 0, 0] },
      ...tables.map(layOutTable),
    ],
  }
}

function layOutTable({ title, columns, rows, empty, remark }: FactTable): Content {
  if (rows.length === 0) return titled(title, [{ text: clean(empty), color: FAINT }])
  const widths = columns.map((_, i) => (i === 0 ? ('*' as const) : 75))
  const table = titledTable(title, widths, columns, rows.flatMap(layOutRow), 'right')
  return remark ? [table, { text: clean(remark), color: FAINT, margin: [0, 6, 0, 0] }] : table
}

/** Long texts go on in rows of their own. */
function layOutRow({ name, note, text, values }: FactRow): TableCell[][] {
  const title = layOutText(name, 9.5, { bold: true, color: INK })
  const [words, ...moreWords] = cleanForRows(text ?? '')
  const details = [...(note ? [layOutText(note, 8.5, { color: FAINT })] : []), ...(words ? [{ text: words }] : [])]
  const rows: TableCell[][] = [
    [
      details.length > 0 ? { stack: [title, ...details] } : title,
      ...values.map((value): TableCell => ({ text: clean(value), color: INK, alignment: 'right', noWrap: true })),
    ],
    ...moreWords.map((more): TableCell[] => [{ text: more }, ...values.map(() => ({ text: '' }))]),
  ]
  // Lines only above and below the whole.
  return rows.map((cells, i) =>
    cells.map((cell) => Object.assign(cell, { border: [false, i === 0, false, i === rows.length - 1] })),
  )
}

/** Of hundreds of rows the library takes longest to look for places to break, which short texts never need. */
function layOutText(text: string, fontSize: number, style: Style) {
  return { text: clean(text), fontSize, noWrap: text.length * fontSize * WIDEST_LETTER < NARROWEST_COLUMN, ...style }
}
