import { type AssistantClock, formatDuration } from '../_shared/assistant/clock.ts'

export interface ReportLog {
  timestamp: number
  type: string
  content: string
  metadata?: Record<string, unknown>
}

export interface ReportCheckpoint {
  id: string
  name: string
  requiredCadenceMin?: number
  lastScanned?: number | null
}

export interface ShiftFacts {
  officer: string
  clock: AssistantClock
  logs: ReportLog[]
  checkpoints: ReportCheckpoint[]
  startTime?: number
  endTime?: number
}

const SEVERE = ['HIGH', 'CRITICAL']

/** A complete report from the facts alone. The same shift always reads the same. */
export function writePlainReport(facts: ShiftFacts): string {
  const { clock, logs } = facts
  const incidents = logs.filter(({ type }) => type === 'INCIDENT')
  const observations = logs.filter(({ type }) => type === 'OBSERVATION')
  const scans = readScans(facts)
  return [
    '# Shift Report',
    writeSection('Executive Summary', writeSummary(facts, incidents.length, observations.length, scans)),
    writeSection('Patrol Compliance', writeCompliance(facts, scans)),
    writeSection(
      'Incidents',
      incidents.map((log) => writeIncident(log, clock)),
    ),
    writeSection(
      'Observations',
      observations.map((log) => `- ${clock.time(log.timestamp)}: ${toLine(log.content)}`),
    ),
    writeSection('Recommendations', writeRecommendations(facts, incidents, scans)),
    writeSection(
      'Timeline',
      logs.map((log) => `- ${clock.time(log.timestamp)} ${toLine(log.content)}`),
    ),
  ]
    .filter(Boolean)
    .join('\n\n')
}

function writeSection(title: string, lines: string[]): string {
  return lines.length > 0 ? `## ${title}\n${lines.join('\n')}` : ''
}

function writeSummary(
  { officer, clock, startTime, endTime, checkpoints }: ShiftFacts,
  incidentCount: number,
  observationCount: number,
  scans: Map<string, number>,
): string[] {
  const hasTimes = startTime !== undefined && endTime !== undefined
  const period = hasTimes ? `${clock.moment(startTime)} — ${clock.moment(endTime)}` : 'not recorded'
  const length = hasTimes ? ` of ${formatDuration(endTime - startTime)}` : ''
  const coverage = checkpoints.length > 0 ? ` ${scans.size} of ${checkpoints.length} checkpoints were scanned.` : ''
  return [
    `**Officer:** ${officer}`,
    `**Date:** ${startTime === undefined ? 'not recorded' : clock.day(startTime)}`,
    `**Shift Period:** ${period}`,
    '',
    `The officer completed a shift${length}.${coverage} ${countOf(incidentCount, 'incident')} and ${countOf(observationCount, 'observation').toLowerCase()} were recorded.`,
  ]
}

/** Scans by checkpoint id. */
function readScans({ logs, checkpoints }: ShiftFacts): Map<string, number> {
  const scans = new Map<string, number>()
  for (const { type, metadata, content } of logs) {
    if (type !== 'SCAN') continue
    const named = checkpoints.find(({ name }) => content.toLowerCase().includes(name.toLowerCase()))
    const id = typeof metadata?.checkpointId === 'string' ? metadata.checkpointId : named?.id
    if (id) scans.set(id, (scans.get(id) ?? 0) + 1)
  }
  return scans
}

function writeCompliance({ checkpoints }: ShiftFacts, scans: Map<string, number>): string[] {
  return checkpoints.map(({ id, name }) => {
    const count = scans.get(id) ?? 0
    return `- ${name}: ${count > 0 ? `scanned ${count === 1 ? 'once' : `${count} times`}` : 'not scanned'}`
  })
}

function writeIncident({ timestamp, content, metadata }: ReportLog, clock: AssistantClock): string {
  const severity = typeof metadata?.severity === 'string' ? ` Severity: ${metadata.severity.toLowerCase()}.` : ''
  const action = typeof metadata?.actionTaken === 'string' ? ` Action taken: ${toLine(metadata.actionTaken)}` : ''
  return `- ${toLine(content)} - Reported at ${clock.time(timestamp)}.${severity}${action}`
}

function writeRecommendations(
  { checkpoints }: ShiftFacts,
  incidents: ReportLog[],
  scans: Map<string, number>,
): string[] {
  const missed = checkpoints.filter(({ id }) => !scans.has(id)).map(({ name }) => name)
  const severeCount = incidents.filter(({ metadata }) => SEVERE.includes(String(metadata?.severity))).length
  return [
    ...(severeCount > 0 ? [`- ${countOf(severeCount, 'severe incident')} must be followed up with the client.`] : []),
    ...(missed.length > 0 ? [`- The next patrol should begin with: ${missed.join(', ')}.`] : []),
  ]
}

function countOf(count: number, noun: string): string {
  if (count === 0) return `No ${noun}s`
  return `${count === 1 ? 'One' : count} ${noun}${count === 1 ? '' : 's'}`
}

/** One entry is one line: a line break inside would begin a section of its own. */
function toLine(text: string): string {
  return text.replace(/\s+/g, ' ').trim()
}
