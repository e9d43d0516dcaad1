import { HOUR_MS } from '../../../src/config/constants.ts'
import type { ReportIncident, StructuredReportData } from '../../../src/types/structuredReport.ts'
import { countOf } from '../../../src/utils/countOf.ts'
import { readShownLength } from '../../../src/utils/formatDuration.ts'
import { tellColleagueIncidents, tellColleagueScans } from '../../../src/utils/reports/compliance.ts'
import { listMissedCheckpoints } from '../../../src/utils/reports/patrolRounds.ts'
import { nameChangedClocks, nameDoubledClock } from '../../../src/utils/reports/reportDateTime.ts'
import { QUIET, QUIET_SO_FAR, UNFINISHED } from '../../../src/utils/reports/reportState.ts'
import { dropTag, toLine } from '../../../src/utils/toLine.ts'
import { type AssistantClock, writeDuration } from '../_shared/assistant/clock.ts'
import { toWord } from '../_shared/toWord.ts'

/** So long nobody who walks rounds has to record anything; after that, a quiet phone proves no quiet night. */
const SILENCE_MS = 3 * HOUR_MS

export interface ReportLog {
  timestamp: number
  type: string
  content: string
  metadata?: Record<string, unknown>
}

export interface ReportMatter {
  officer: string
  site: { name: string; address: string | null } | null
  clock: AssistantClock
  /** What happened, as far as there is room for it. */
  logs: ReportLog[]
  /** Earlier ones, nearly all of them scans. */
  omittedCount?: number
  /** What the report counts. */
  facts: Omit<StructuredReportData, 'activityTimeline'>
  isUnfinished?: boolean
}

/** A complete report from the facts alone. The same shift always reads the same. */
export function writePlainReport(given: ReportMatter): string {
  const matter = { ...given, clock: tellDays(given) }
  const { clock, logs, site, facts } = matter
  const observations = logs.filter(({ type }) => type === 'OBSERVATION')
  const sections: [title: string, lines: string[]][] = [
    ['Executive Summary', [...writeHead(matter), '', writeSummary(matter)]],
    ['Incidents', facts.incidents.map((incident) => writeIncident(incident, clock))],
    ['Observations', observations.map((log) => `- ${clock.time(log.timestamp)}: ${dropTag(log.content)}`)],
    ['Patrol Compliance', writeCompliance(matter)],
    ['Recommendations', writeRecommendations(matter)],
    ['Timeline', writeTimeline(matter)],
  ]
  return [
    `# Shift Report${site ? `: ${toLine(site.name)}` : ''}`,
    ...sections.filter(([, lines]) => lines.length > 0).map(([title, lines]) => `## ${title}\n${lines.join('\n')}`),
  ].join('\n\n')
}

/** What no report may leave out. */
export function summarizeShift(matter: ReportMatter): string {
  return writeSummary({ ...matter, clock: tellDays(matter) })
}

/** After midnight, a time alone would be taken for one of the day before. */
function tellDays({ clock, facts }: ReportMatter): AssistantClock {
  const shiftDay = clock.day(facts.shiftStartTime)
  const nameClock = (value: number | string) => nameDoubledClock(value, clock.timeZone)
  return {
    ...clock,
    time: (value) => (clock.day(value) === shiftDay ? clock.time(value) : clock.moment(value)) + nameClock(value),
    moment: (value) => clock.moment(value) + nameClock(value),
  }
}

function writeTimeline({ clock, logs, omittedCount = 0 }: ReportMatter): string[] {
  return [
    ...(omittedCount > 0 ? [`- ${countOf(omittedCount, 'earlier scan')} left out here; all of them count above.`] : []),
    ...logs.map((log) => `- **${clock.time(log.timestamp)}** ${toLine(log.content)}`),
  ]
}

function writeHead({ officer, site, clock, facts }: ReportMatter): string[] {
  const { shiftStartTime, shiftEndTime } = facts
  const [before, after] = nameChangedClocks(shiftStartTime, shiftEndTime, clock.timeZone)
  const period = `${clock.moment(shiftStartTime)}${before} — ${clock.moment(shiftEndTime)}${after}`
  return [
    `**Officer:** ${toLine(officer)}`,
    ...(site ? [`**Site:** ${toLine([site.name, site.address].filter(Boolean).join(', '))}`] : []),
    `**Date:** ${clock.day(shiftStartTime)}`,
    `**Shift Period:** ${period} (${writeDuration(readShownLength(shiftStartTime, shiftEndTime))})`,
  ]
}

function writeSummary({ clock, logs, facts, isUnfinished }: ReportMatter): string {
  const { totalCheckpointsVisited: visited, totalCheckpointsExpected: expected, incidents } = facts
  const { shiftStartTime, shiftEndTime, checkpoints, lastColleagueScanAt = 0 } = facts
  const shared = visited - checkpoints.length
  const coverage = visited === expected ? 'Every checkpoint' : `${visited} of ${countOf(expected, 'checkpoint')}`
  const isOne = visited === expected || [visited, expected].includes(1)
  const countLogs = (type: string) => logs.filter((log) => log.type === type).length
  const events = [
    [incidents.length, 'incident'] as const,
    [countLogs('OBSERVATION'), 'observation'] as const,
    [countLogs('IMAGE'), 'photo note'] as const,
    [logs.filter(({ type, metadata }) => type === 'SYSTEM' && metadata?.notes).length, 'check-in note'] as const,
  ].flatMap(([number, noun]) => (number > 0 ? [countOf(number, noun)] : []))
  const signs = logs.filter(({ metadata }) => metadata?.action !== 'PATROL_END').map(({ timestamp }) => timestamp)
  const lastSign = Math.max(shiftStartTime, ...signs)
  const isSilent = expected > 0 && shiftEndTime - lastSign > SILENCE_MS
  // Of two officers, one may stay at the gate, or have walked the first half of the night.
  const lastRecord = Math.max(lastSign, lastColleagueScanAt)
  const calm = isSilent || isUnfinished ? QUIET_SO_FAR : QUIET
  const others = tellColleagueIncidents(facts.colleagueIncidentCount)
  return [
    expected > 0 && `${coverage} ${isOne ? 'was' : 'were'} scanned${shared ? `, ${shared} by a colleague alone` : ''}.`,
    events.length > 0 ? `The officer recorded ${new Intl.ListFormat('en-GB').format(events)}.` : !others && calm,
    others,
    isSilent && shiftEndTime - lastRecord > SILENCE_MS && `Nothing was recorded after ${clock.time(lastRecord)}.`,
    isUnfinished && UNFINISHED,
  ]
    .filter(Boolean)
    .join(' ')
}

/** The report's page draws a card for each "Checkpoint:", marked as missed where it was scanned "never". */
function writeCompliance({ clock, facts: { visits, scannedByColleagues } }: ReportMatter): string[] {
  const scanCount = visits.flatMap(({ rounds }) => rounds.flat()).length
  const lines = [`- **Scans Completed:** ${scanCount}`]
  for (const { name, rounds } of visits) {
    const scans = rounds.flat()
    const last = scans.at(-1)
    const times = scans.length === 1 ? 'once' : `${scans.length} times`
    const doubts = [...new Set(scans.flatMap(({ doubt }) => doubt ?? []))]
    lines.push(
      `- **Checkpoint:** ${toLine(name)}`,
      last
        ? `- Scanned ${times}, last at ${clock.time(last.timestamp)}${doubts.length > 0 ? ` (unverified: ${doubts.join(', ')})` : ''}`
        : '- Last scanned: never in this shift',
    )
  }
  if (scannedByColleagues) lines.push(`- ${tellColleagueScans(scannedByColleagues.map(toLine))}`)
  return lines
}

/** The text before the first " - " is the incident's title, by which the page finds its photos. */
function writeIncident(incident: ReportIncident, clock: AssistantClock): string {
  const { timestamp, category, severity, description, actionTaken } = incident
  const action = actionTaken ? ` Action taken: ${toLine(actionTaken)}` : ''
  return `- ${dropTag(description)} - ${toWord(category)} incident, ${severity.toLowerCase()} severity, reported at ${clock.time(timestamp)}.${action}`
}

function writeRecommendations({ clock, facts: { incidents, visits } }: ReportMatter): string[] {
  const severe = incidents.filter(({ severity }) => /^(high|critical)$/i.test(severity))
  const missed = listMissedCheckpoints(visits).map(toLine)
  return [
    ...severe.map(({ timestamp }) => `- The incident of ${clock.time(timestamp)} must be followed up.`),
    ...(missed.length > 0 ? [`- The next patrol should begin with: ${missed.join(', ')}.`] : []),
  ]
}
