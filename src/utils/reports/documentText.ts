import type { ReportActivity } from '../../types/structuredReport'
import { dropTag } from '../toLine.ts'
import { parseReportMarkdown, type ReportSectionType } from './reportParser.ts'

/** What the measured facts of a document tell with times and photos, the text would only repeat. */
const TOLD_BY_FACTS = new Set<ReportSectionType>(['compliance', 'incidents', 'timeline'])
const TOLD_TITLE = /^activity log$/i
const TOLD_FIGURE = /^(total scans|scans completed|incidents reported|observations logged|gps pings):/i
/** Stands with the incidents, as `tellColleagueIncidents` writes it. */
const TOLD_OF_COLLEAGUES = / ?Colleagues on the same watch reported \d+ incidents?, told in their own reports\./
/** The head of every document names them. */
const TOLD_BY_HEAD = /^(officer|site|client|date|duration|shift period):/i
/** There the same words speak of something else, such as how long an alarm rang. */
const OWN_FACTS = new Set<ReportSectionType>(['incidents', 'observations', 'recommendations'])

/** The part of a report's text that its document does not tell elsewhere; mails have a shorter head. */
export function selectDocumentText(text: string | null | undefined, hasFacts: boolean, hasHead = true): string {
  const sections: { isTold: boolean; hasOwnFacts: boolean; lines: string[]; hasContent: boolean }[] = []
  const open = (isTold = false, hasOwnFacts = false) => {
    const section = { isTold, hasOwnFacts, lines: [] as string[], hasContent: false }
    sections.push(section)
    return section
  }
  const untold = hasFacts ? text?.replace(TOLD_OF_COLLEAGUES, '') : text
  for (const line of (untold ?? '').split('\n')) {
    const [read] = parseReportMarkdown(line)
    const isHeading = read?.content.length === 0
    if (isHeading && read.level < 3) {
      const isTold = hasFacts && (TOLD_BY_FACTS.has(read.type) || TOLD_TITLE.test(read.title))
      open(isTold, OWN_FACTS.has(read.type)).lines.push(line)
      continue
    }
    const section = sections.at(-1) ?? open()
    const words = (read?.content[0] ?? '').replaceAll('**', '')
    const isToldByHead = hasHead && !section.hasOwnFacts && TOLD_BY_HEAD.test(words)
    if (isToldByHead || (hasFacts && TOLD_FIGURE.test(words))) continue
    section.lines.push(line)
    if (words) section.hasContent = true
  }
  return sections.flatMap(({ isTold, hasContent, lines }) => (isTold || !hasContent ? [] : lines)).join('\n')
}

/** Scans stand in the checkpoint log, incidents for themselves, begin and end of the shift in the head. */
export function isToldElsewhere({ type, metadata }: ReportActivity): boolean {
  const isBoundary = /^PATROL_(WALK_)?(START|END)$/.test(String(metadata?.action))
  return type === 'SCAN' || type === 'INCIDENT' || isBoundary
}

/** What is left of the timeline beside the rest of a document. */
export function selectUntoldActivity(entries: ReportActivity[], text: string): ReportActivity[] {
  const [, observations = ''] = text.split(/^## observations/im)
  return entries.filter(
    (entry) => !isToldElsewhere(entry) && !(entry.type === 'OBSERVATION' && isQuoted(entry.content, observations)),
  )
}

/** Whatever became of asterisks on the way. */
const isQuoted = (words: string, text: string) => readWords(text).includes(readWords(dropTag(words)))
const readWords = (text: string) => text.replace(/[\s*\u200B]+/g, ' ').trim()
