import type { Column, Content, ContentTable, TableCell, TDocumentDefinitions } from 'pdfmake/interfaces'
import type { Agency } from '../../../src/types/agency.ts'

// What all documents of an agency share: their look, their letterhead and their tables.

export const INK = '#0f172a'
export const TEXT = '#334155'
export const FAINT = '#64748b'
export const LINE = '#dbe2ea'
export const ACCENT = '#0e7490'
export const GOOD = '#047857'
export const WARNING = '#b45309'
export const BAD = '#b91c1c'

export const PAGE_MARGIN = 46
export const PAGE_WIDTH = 612 - 2 * PAGE_MARGIN
/** A longer text in a row, which may not break over pages, would keep the library busy for minutes. */
const MAX_LENGTH = 2000
/** What officers write at length may run over several pages. */
export const MAX_PROSE_LENGTH = 20_000

const LOGO = `<svg viewBox="0 0 100 100" fill="${ACCENT}" stroke="${ACCENT}" stroke-width="6" stroke-linejoin="round"><path d="M50 9 84 21v8H16v-8Z"/><path d="M16 43h26v44C26 79 16 67 16 49Z"/><path d="M84 43H58v44c16-8 26-20 26-38Z"/></svg>`

const SMALL_CAPITALS = { bold: true, characterSpacing: 0.7, color: ACCENT }

/** Everything of a document but its content. */
export function layOutPages(title: string, footerLines: string[]): Omit<TDocumentDefinitions, 'content'> {
  return {
    pageSize: 'LETTER',
    pageMargins: [PAGE_MARGIN, PAGE_MARGIN, PAGE_MARGIN, 56],
    info: { title: clean(title), creator: 'Tarvoxen Quarn' },
    defaultStyle: { font: 'Roboto', fontSize: 9.5, lineHeight: 1.3, color: TEXT },
    footer: (page, pageCount) => ({
      margin: [PAGE_MARGIN, 16, PAGE_MARGIN, 0],
      fontSize: 7.5,
      color: FAINT,
      columns: [
        { width: '*', stack: footerLines.map((line) => clean(line)) },
        {
          width: 'auto',
          alignment: 'right',
          stack: [`Page ${page} of ${pageCount}`, 'Confidential — For Authorized Recipients Only'],
        },
      ],
    }),
  }
}

/** The agency's own head, with the product beside it. The logo must be a picture that can be drawn. */
export function letterhead(
  agency: Agency | null,
  title: string,
  subtitle: string,
  date: string,
  notice: string | null = null,
): Content {
  const product: Content = {
    columnGap: 0,
    columns: [
      { width: '*', text: '' },
      { svg: LOGO, width: 12 },
      { width: 'auto', margin: [3, 2.5, 0, 0], noWrap: true, text: 'TARVOXEN QUARN', ...SMALL_CAPITALS, fontSize: 6.5 },
    ],
  }
  const agencyLines: Content[] = agency
    ? [
        { text: clean(agency.name), fontSize: 14, lineHeight: 1.15, bold: true, color: INK },
        { text: clean(agency.phone ?? ''), color: FAINT },
      ]
    : []
  return {
    stack: [
      {
        columns: [
          ...(agency?.logoUrl ? [{ width: 'auto', stack: [{ image: agency.logoUrl, fit: [110, 34] }] } as Column] : []),
          { width: '*', stack: agencyLines },
          { width: 165, stack: [product, { text: date, alignment: 'right', color: FAINT, margin: [0, 2, 0, 0] }] },
        ],
        columnGap: 10,
      },
      { text: clean(title), fontSize: 22, lineHeight: 1.1, bold: true, color: INK, margin: [0, 12, 0, 2] },
      { text: clean(subtitle), fontSize: 11, color: FAINT },
      ...(notice ? [{ text: clean(notice), bold: true, color: WARNING, margin: [0, 3, 0, 0] } as Content] : []),
    ],
    margin: [0, 0, 0, 10],
  }
}

/** The most important numbers, side by side. */
export function keyFigures(figures: [label: string, value: string, color?: string][]): Content {
  const cells = figures.map(
    ([name, value, color = INK]): TableCell => ({
      stack: [label(name), { text: value, fontSize: 17, lineHeight: 1.1, bold: true, color, margin: [0, 3, 0, 0] }],
      margin: [4, 5, 4, 5],
    }),
  )
  return {
    table: { widths: cells.map(() => '*'), body: [cells] },
    layout: { hLineColor: () => LINE, vLineColor: () => LINE, hLineWidth: () => 0.75, vLineWidth: () => 0.75 },
  }
}

/** A heading never stands alone at the foot of a page. */
export function titled(title: string, [first = '', ...others]: Content[]): Content {
  return [{ unbreakable: true, stack: [heading(title), first] }, ...others]
}

/** On every page that the table runs over, its title and column names come first. */
export function titledTable(
  title: string,
  widths: (number | '*')[],
  names: string[],
  rows: TableCell[][],
  /** Of the names after the first: figures stand at the right. */
  alignment: 'left' | 'right' = 'left',
): Content {
  const titleRow: TableCell[] = [{ ...heading(title), colSpan: names.length }, ...names.slice(1).map(() => '')]
  const table: ContentTable['table'] = {
    widths: measureColumns(widths),
    headerRows: 2,
    keepWithHeaderRows: 1,
    dontBreakRows: true,
    body: [titleRow, names.map((name, i) => ({ ...label(name), alignment: i === 0 ? 'left' : alignment })), ...rows],
  }
  return { table, layout: { ...RULED, hLineWidth: (row) => (row < 2 ? 0 : 0.5) } }
}

/** The room of a ruled table, shared out in points: a long word would widen a column of "*" beyond the page. */
export function measureColumns(widths: (number | '*')[]): number[] {
  const paddings = 12 * widths.length - 6
  const taken = widths.reduce<number>((sum, width) => sum + (width === '*' ? 0 : width), paddings)
  const share = (PAGE_WIDTH - taken) / widths.filter((width) => width === '*').length
  return widths.map((width) => (width === '*' ? share : width))
}

export const RULED = {
  hLineColor: () => LINE,
  vLineWidth: () => 0,
  paddingLeft: (column: number) => (column === 0 ? 0 : 6),
  paddingRight: () => 6,
  paddingTop: () => 3.5,
  paddingBottom: () => 1.5,
}

export function heading(title: string) {
  return {
    text: clean(title),
    fontSize: 13,
    bold: true,
    color: INK,
    margin: [0, 14, 0, 5] as [number, number, number, number],
  }
}

export function label(text: string) {
  return { text: text.toUpperCase(), fontSize: 7, bold: true, characterSpacing: 0.7, color: FAINT }
}

/** The font knows no others: they would print as empty boxes. */
export function isPrintable(text: string): boolean {
  return !/(?![\p{scx=Latin}\p{scx=Greek}\p{scx=Cyrillic}\p{scx=Common}])\p{L}/u.test(text)
}

/**
 * The font has no emoji and few other signs, and accents only as part of their letters. Words beyond all measure get
 * places to break, because the library looks for them letter by letter.
 */
export function clean(text: string, maxLength = MAX_LENGTH): string {
  const known = (text.length > maxLength ? `${text.slice(0, maxLength)}…` : text)
    .normalize('NFC')
    // Letters of Yoruba, Arabic and Chinese names in Latin script, without their accents.
    .replace(/[\u01CD-\u01EF\u1E02-\u1E3D\u1E40-\u1E7F]/g, (letter) => letter.normalize('NFD').charAt(0))
    .replace(/[→➜➔]/g, '>')
    // The letter in Hawaiian names.
    .replaceAll('\u02BB', '‘')
    .replace(/(?![©®™])\p{Extended_Pictographic}|[←-⇿⌀-◉☀-➿]|\u{FE0F}|\u{200D}|[\u{1F3FB}-\u{1F3FF}]/gu, '')
    .replace(/\S{40}(?=\S)/g, '$&\u200B')
    .trim()
  return known || (text.trim() && '(emoji)')
}

/** What officers write, in pieces for rows that may not break over pages: of a long text, some sentences each. */
export function cleanForRows(text: string): string[] {
  const known = clean(text, MAX_PROSE_LENGTH)
  if (known.length <= MAX_LENGTH) return known ? [known] : []
  const pieces = known.match(/.{1,600}[.!?](?!\S)|.{1,600}(?!\S)|.{1,600}/gsu) ?? []
  return pieces.map((piece) => piece.trim()).filter(Boolean)
}
