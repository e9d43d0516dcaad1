/** The light Markdown of report texts: headings, lists, bold runs and plain lines. */
// The backend's functions read this file too, and their runtime wants the ending.
import { escapeHtml } from '../escapeHtml.ts'

export type ReportSectionType =
  | 'header'
  | 'subheader'
  | 'executive-summary'
  | 'compliance'
  | 'incidents'
  | 'observations'
  | 'recommendations'
  | 'timeline'
  | 'text'

export interface ReportSection {
  type: ReportSectionType
  title: string
  /** Lines without their bullets and numbers. */
  content: string[]
  level: 1 | 2 | 3
}

export type RecommendationPriority = 'high' | 'medium' | 'low'

// The first hit decides: a "Patrol Summary" is a summary.
const TYPE_WORDS: [RegExp, ReportSectionType][] = [
  [/executive|summary/, 'executive-summary'],
  [/compliance|patrol/, 'compliance'],
  [/incident/, 'incidents'],
  [/observation/, 'observations'],
  [/recommendation/, 'recommendations'],
  [/timeline|shift/, 'timeline'],
]
const HEADING = /^(#{1,3}) (.*)$/
const LIST_ITEM = /^(?:[-*] \s*|\d+\.\s+)(.*)$/
/** Reports often set their headings in capitals. */
const CAPITALS_HEADING = /^[A-Z][A-Z\s()]{3,}$/

export function parseReportMarkdown(text: string | null | undefined): ReportSection[] {
  const sections: ReportSection[] = []
  const addLine = (line: string) => {
    if (sections.length === 0) sections.push(openSection('Report Details', 2, 'executive-summary'))
    sections.at(-1)?.content.push(line)
  }
  for (const line of (text ?? '').split('\n').map((raw) => raw.trim())) {
    const heading = HEADING.exec(line)
    const item = LIST_ITEM.exec(line)
    if (heading) sections.push(openSection(heading[2] ?? '', (heading[1] ?? '').length))
    else if (item) addLine(item[1] ?? '')
    else if (line === '' || line === '---') continue
    else if (CAPITALS_HEADING.test(line)) sections.push(openSection(line.charAt(0) + line.slice(1).toLowerCase(), 2))
    else addLine(line)
  }
  return sections
}

export function findSection(sections: ReportSection[], type: ReportSectionType): ReportSection | undefined {
  return sections.find((section) => section.type === type)
}

function openSection(title: string, level: number, type = typeFor(title, level)): ReportSection {
  return { type, title, content: [], level: level as ReportSection['level'] }
}

function typeFor(title: string, level: number): ReportSectionType {
  if (level === 1) return 'header'
  return level === 3 ? 'subheader' : classifySectionType(title)
}

function classifySectionType(title: string): ReportSectionType {
  return TYPE_WORDS.find(([words]) => words.test(title.toLowerCase()))?.[1] ?? 'text'
}

/** Cuts a line into plain and emphasised runs. */
export function splitBoldRuns(line: string): { text: string; isBold: boolean }[] {
  return line
    .split(/(\*\*[^*]+\*\*)/)
    .filter((run) => run !== '')
    .map((run) => {
      const isBold = /^\*\*[^*]+\*\*$/.test(run)
      return { text: isBold ? run.slice(2, -2) : run, isBold }
    })
}

export function classifyRecommendationPriority(line: string): RecommendationPriority {
  const text = line.toLowerCase()
  if (/immediately|critical|urgent|must/.test(text)) return 'high'
  return /should|consider|recommend/.test(text) ? 'medium' : 'low'
}

export function isKeyTakeaway(line: string): boolean {
  return /key takeaway|overall|in summary|conclusion/.test(line.toLowerCase())
}

// The fragment travels inside a document of its own, so every element carries its style.
const STYLES = {
  h3: 'font-size:11px;font-weight:800;color:#06b6d4;text-transform:uppercase;letter-spacing:0.12em;border-left:3px solid #06b6d4;padding-left:12px;margin:20px 0 10px',
  h2: 'display:block;font-size:10px;font-weight:800;color:#ffffff;background:#0f172a;text-transform:uppercase;letter-spacing:0.14em;border-left:4px solid #06b6d4;padding:10px 40px;margin:28px -40px 14px',
  strong: 'font-weight:700;color:#0f172a',
  bullet: 'font-size:13px;color:#334155;border-left:2px solid #06b6d4;padding-left:14px;margin-bottom:6px',
  paragraph: 'font-size:13px;color:#334155;line-height:1.7;margin:0 0 10px',
}
const BULLET = `<div style="${STYLES.bullet}">$1</div>`
/** Takes each run of blanks in one piece, with or without a bullet behind it: looked at from every line, many would take minutes. */
const BLANKS_AND_BULLET = /^\s*(- .*$)?/gm

/** An HTML fragment for the printable report. The text is escaped first, so it can add no markup of its own. */
export function reportMarkdownToHtml(text: string | null | undefined): string {
  if (!text) return ''
  return escapeHtml(text)
    .replace(/^### (.*)$/gm, `<h3 style="${STYLES.h3}">$1</h3>`)
    .replace(/^## (.*)$/gm, `<h2 style="${STYLES.h2}">$1</h2>`)
    .replace(/^# .*$/gm, '')
    .replace(/\*\*(.+?)\*\*/g, `<strong style="${STYLES.strong}">$1</strong>`)
    .replace(BLANKS_AND_BULLET, (run, bullet?: string) => bullet?.replace(/^- (.*)$/, BULLET) ?? run)
    .replace(/^\d+\.\s(.*)$/gm, BULLET)
    .replaceAll('\n\n', `</p><p style="${STYLES.paragraph}">`)
    .replaceAll('\n', '<br>')
}
