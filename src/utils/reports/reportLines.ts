import { MINUTE_MS } from '../../config/constants.ts'
import type { StructuredReportData } from '../../types/structuredReport'
import { formatDuration } from '../formatDuration.ts'
import { COUNTED_ONCE } from './compliance.ts'
import { isCheckedInByHand } from './manualCheckIn.ts'
import { listMissedCheckpoints } from './patrolRounds.ts'

/** What the lines of a report's cards say: checkpoints with their details, incidents with their kind. */

export interface CheckpointGroup {
  /** Empty for a line that belongs to no checkpoint. */
  name: string
  details: string[]
  scanned: boolean
}

export type IncidentKind = 'Security' | 'Property' | 'Notice' | 'Note'

export interface IncidentLine {
  title: string
  note: string
  kind: IncidentKind
  /** The officer's own choice, where the line names it. */
  category?: string
}

/** "Fire incident, critical severity" behind the title, or "**Fire, critical severity:**" before it. */
const STATED_CATEGORY = /(?:^| - )\W*(\p{L}+)(?: incident)?, (?:low|medium|high|critical) severity/iu
const CHECKPOINT_LINE = /^checkpoint:/i
/** Measures for the agency's own eyes; the client reads the verdict. */
const INTERNAL_DETAIL = /late by|delayed by|ahead of|cadence deviation|gap in activity/i

/** Null when no line names a checkpoint. */
export function groupCheckpointLines(lines: string[]): CheckpointGroup[] | null {
  if (!lines.some((line) => /^(\*\*)?checkpoint:/i.test(line.trim()))) return null
  const groups: CheckpointGroup[] = []
  let current: CheckpointGroup | undefined
  for (const line of lines) {
    const text = removeBoldMarks(line)
    if (CHECKPOINT_LINE.test(text)) {
      const name = text.replace(CHECKPOINT_LINE, '').replace(/^[\s\-–:]+/, '')
      current = { name, details: [], scanned: true }
      groups.push(current)
    } else if (current) {
      current.details.push(line)
      if (/last\s+scanned/i.test(text) && /never/i.test(text)) current.scanned = false
    } else {
      groups.push({ name: '', details: [line], scanned: true })
    }
  }
  return groups
}

export function selectShownDetails({ details }: CheckpointGroup): string[] {
  return details.filter((detail) => !INTERNAL_DETAIL.test(detail))
}

/** "Water leak - Ceiling drips in the lobby" is a title with its note. */
export function classifyIncidentLine(line: string): IncidentLine {
  const [title = '', ...notes] = line.split(' - ').map(removeBoldMarks)
  const category = STATED_CATEGORY.exec(line)?.[1]
  return { title, note: notes.join(' - '), kind: classifyIncidentTitle((category ?? title).toLowerCase()), category }
}

export const CADENCE_MISSED = 'Some checkpoints were scanned later than the required cadence.'

const GAPS_ONLY = 'Not every checkpoint was scanned.'

const BY_HAND = 'checked in there by hand'

/** Beside the score, which counts a checkpoint once. */
export function tellLateRounds({
  longestPause,
  activityTimeline,
}: Pick<StructuredReportData, 'longestPause'> & { activityTimeline: { content: string }[] }): string {
  if (!longestPause) return ''
  const { name, ms } = longestPause
  const place = isCheckedInByHand(activityTimeline, name) ? `${name}, ${BY_HAND}` : name
  return `${CADENCE_MISSED} Longest time without a scan in this shift: ${formatDuration(ms)} (${place}).`
}

const MAX_NAMES = 5
export const NOTHING_SCANNED = 'No checkpoint was scanned.'

/** Beside a score in a list of shifts, which has little room. */
export function describeRounds(facts: StructuredReportData): string | null {
  const { activityTimeline, checkpoints, complianceScore, scannedByColleagues, visits } = facts
  const missed = listMissedCheckpoints(visits).map((name) =>
    isCheckedInByHand(activityTimeline, name) ? `${name} (${BY_HAND})` : name,
  )
  if (missed.length > 0 && checkpoints.length === 0 && !scannedByColleagues && complianceScore === undefined) {
    // Whoever begins at the wrong site sees it soon; who comes by car may stay for five minutes.
    return facts.shiftEndTime - facts.shiftStartTime < 3 * MINUTE_MS ? null : NOTHING_SCANNED
  }
  const more = missed.length > MAX_NAMES ? ` and ${missed.length - MAX_NAMES} more` : ''
  const gaps = missed.length > 0 && `Not scanned: ${missed.slice(0, MAX_NAMES).join(', ')}${more}.`
  return [gaps, tellLateRounds(facts)].filter(Boolean).join(' ') || null
}

/** The score alone doesn't tell whether the rounds were walked as often as the site asks for, which older reports don't know. */
export function describeCompliance(score: number, isCadenceKept?: boolean): string {
  if (score >= 90) {
    // The checkpoint log tells which were left out or scanned late.
    if (isCadenceKept === false) return score === 100 ? COUNTED_ONCE : GAPS_ONLY
    return `${isCadenceKept ? 'All checkpoints scanned within required cadence. ' : ''}Excellent patrol coverage.`
  }
  if (score >= 70) return 'Most checkpoints covered. Some scans may have been missed or delayed.'
  return 'Significant compliance gaps detected. Review patrol route and cadence requirements.'
}

function classifyIncidentTitle(title: string): IncidentKind {
  if (/water|leak|ceiling|property/.test(title)) return 'Property'
  if (/notice|info/.test(title)) return 'Notice'
  return /note|observation/.test(title) ? 'Note' : 'Security'
}

function removeBoldMarks(text: string): string {
  return text.replaceAll('**', '').trim()
}
