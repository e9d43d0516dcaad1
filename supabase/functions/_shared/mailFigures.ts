import { escapeHtml } from '../../../src/utils/escapeHtml.ts'
import type { BarChart, FactRow, FactTable, KeyFigure, Tone } from './figures.ts'

const TONE_COLORS: Record<Tone, string> = { good: '#047857', warning: '#b45309', bad: '#b91c1c' }
const FIGURES_IN_ROW = 2

/** Two in a row, so that they fit on a phone. */
export function renderFigures(figures: KeyFigure[]): string {
  const rows: string[] = []
  for (let i = 0; i < figures.length; i += FIGURES_IN_ROW) {
    rows.push(
      `<tr>${figures
        .slice(i, i + FIGURES_IN_ROW)
        .map(renderFigure)
        .join('')}</tr>`,
    )
  }
  return `<table role="presentation" width="100%" cellpadding="0" cellspacing="0" style="margin: 8px 0 0;">${rows.join('')}</table>`
}

function renderFigure({ label, value, tone }: KeyFigure): string {
  const color = tone ? TONE_COLORS[tone] : '#0f172a'
  return `<td class="line" width="50%" style="padding: 12px 8px 12px 0; border-top: 1px solid #e2e8f0; vertical-align: top;">
<span class="faint" style="color: #475569; font-size: 13px;">${escapeHtml(label)}</span><br>
<span class="${tone ?? 'strong'}" style="color: ${color}; font-size: 26px; font-weight: 700; line-height: 1.3;">${escapeHtml(value)}</span></td>`
}

/** Bars of table cells, which every mail client draws. */
export function renderChart({ title, bars }: BarChart): string {
  const longest = Math.max(...bars.map(({ value }) => value), 0)
  const rows = bars.map(({ label, value, text }) => {
    const share = longest > 0 ? Math.round((100 * value) / longest) : 0
    const bar =
      share > 0
        ? `<table role="presentation" width="${share}%" cellpadding="0" cellspacing="0"><tr><td class="bar" height="10" style="height: 10px; background: #0e7490; border-radius: 2px; font-size: 0; line-height: 0;">&nbsp;</td></tr></table>`
        : ''
    return `<tr>
<td class="text" width="32%" style="padding: 5px 12px 5px 0; color: #334155; font-size: 13px;">${escapeHtml(label)}</td>
<td style="padding: 5px 0;">${bar}</td>
<td class="strong" width="16%" align="right" style="padding: 5px 0 5px 12px; color: #0f172a; font-size: 13px; white-space: nowrap;">${escapeHtml(text)}</td>
</tr>`
  })
  return `${renderTitle(title)}
<table role="presentation" width="100%" cellpadding="0" cellspacing="0" style="table-layout: fixed;">${rows.join('')}</table>`
}

export function renderTable({ title, columns, rows, empty, remark }: FactTable): string {
  const headings = columns.map(
    (column, i) =>
      `<th class="faint" align="${i === 0 ? 'left' : 'right'}" style="padding: 0 0 6px ${i === 0 ? 0 : 14}px; color: #475569; font-size: 12px; font-weight: 600; white-space: nowrap;">${escapeHtml(column)}</th>`,
  )
  const table =
    rows.length > 0
      ? `<table width="100%" cellpadding="0" cellspacing="0"><tr>${headings.join('')}</tr>${rows.map(renderRow).join('')}</table>`
      : renderRemark(empty)
  return `${renderTitle(title)}\n${table}${remark ? renderRemark(remark) : ''}`
}

function renderRow({ name, note, text, values }: FactRow): string {
  const cells = values.map(
    (value) =>
      `<td class="strong line" align="right" style="padding: 10px 0 10px 14px; border-top: 1px solid #e2e8f0; color: #0f172a; font-size: 14px; line-height: 1.5; vertical-align: top; white-space: nowrap;">${escapeHtml(value)}</td>`,
  )
  const details = [
    note && `<br><span class="faint" style="color: #475569; font-size: 13px;">${escapeHtml(note)}</span>`,
    text && `<br><span class="text" style="color: #334155;">${escapeHtml(text).replaceAll('\n', '<br>')}</span>`,
  ]
  return `<tr>
<td class="strong line" style="padding: 10px 0; border-top: 1px solid #e2e8f0; color: #0f172a; font-size: 14px; line-height: 1.5;">${escapeHtml(name)}${details.filter(Boolean).join('')}</td>
${cells.join('')}
</tr>`
}

function renderTitle(title: string): string {
  return `<h2 class="strong" style="margin: 28px 0 10px; color: #0f172a; font-size: 16px; line-height: 1.4;">${escapeHtml(title)}</h2>`
}

function renderRemark(text: string): string {
  return `<p class="faint" style="margin: 10px 0 0; color: #475569; font-size: 14px; line-height: 1.5;">${escapeHtml(text)}</p>`
}

export function writeFigures(figures: KeyFigure[]): string {
  return figures.map(({ label, value }) => `${label}: ${value}`).join('\n')
}

export function writeTable({ title, columns, rows, empty, remark }: FactTable): string {
  const lines = rows.map(({ name, note, text, values }) => {
    const facts = values.map((value, i) => `${columns[i + 1]} ${value}`).join(', ')
    return [facts ? `- ${name}: ${facts}` : `- ${name}`, note, text].filter(Boolean).join('\n').replaceAll('\n', '\n  ')
  })
  return [title, ...(lines.length > 0 ? lines : [empty]), remark].filter(Boolean).join('\n')
}
