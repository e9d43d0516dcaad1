import { type AssistantClock, formatDuration } from '../_shared/assistant/clock.ts'
import { dropTag, toLine } from '../_shared/assistant/lines.ts'
import { capitalize, count } from '../_shared/scheduledReports/words.ts'

export interface ReportLog {
  timestamp: number
  type: string
  content: string
  metadata?: Record<string, unknown>
}

export interface ReportCheckpoint {
  id: string
  name: string
}

export interface ShiftFacts {
  officer: string
  site: { name: string; address: string | null } | null
  clock: AssistantClock
  logs: ReportLog[]
  checkpoints: ReportCheckpoint[]
  positionCount: number
  startTime?: number
  endTime?: number
}

interface Visit extends ReportCheckpoint {
  /** Times of its scans, oldest first. */
  scans: number[]
}

/** A complete report from the facts alone. The same shift always reads the same. */
export function writePlainReport(facts: ShiftFacts): string {
  const { clock, logs, site } = facts
  const ofType = (type: string) => logs.filter((log) => log.type === type)
  const [incidents, observations] = [ofType('INCIDENT'), ofType('OBSERVATION')]
  const visits = gatherVisits(facts.checkpoints, ofType('SCAN'))
  const sections: [title: string, lines: string[]][] = [
    ['Executive Summary', [...writeHead(facts), '', writeSummary(visits, incidents.length, observations.length)]],
    ['Patrol Compliance', writeCompliance(visits, ofType('SCAN').length, facts)],
    ['Incidents', incidents.map((log) => writeIncident(log, clock))],
    ['Observations', observations.map((log) => `- ${clock.time(log.timestamp)}: ${dropTag(log.content)}`)],
    ['Recommendations', writeRecommendations(visits, incidents, clock)],
    ['Timeline', logs.map((log) => `- **${clock.time(log.timestamp)}** ${toLine(log.content)}`)],
  ]
  return [
    `# Shift Report${site ? `: ${toLine(site.name)}` : ''}`,
    ...sections.filter(([, lines]) => lines.length > 0).map(([title, lines]) => `## ${title}\n${lines.join('\n')}`),
  ].join('\n\n')
}

function writeHead({ officer, site, clock, startTime, endTime }: ShiftFacts): string[] {
  const head = [`**Officer:** ${toLine(officer)}`]
  if (site) head.push(`**Site:** ${toLine([site.name, site.address].filter(Boolean).join(', '))}`)
  if (startTime === undefined || endTime === undefined) return head
  const period = `${clock.moment(startTime)} — ${clock.moment(endTime)}`
  return [
    ...head,
    `**Date:** ${clock.day(startTime)}`,
    `**Shift Period:** ${period} (${formatDuration(endTime - startTime)})`,
  ]
}

function writeSummary(visits: Visit[], incidentCount: number, observationCount: number): string {
  const scannedCount = visits.filter(({ scans }) => scans.length > 0).length
  const coverage =
    scannedCount === visits.length ? 'Every checkpoint' : `${scannedCount} of ${count(visits.length, 'checkpoint')}`
  const events = [count(incidentCount, 'incident'), count(observationCount, 'observation')].join(' and ')
  return [
    visits.length > 0 && `${coverage} ${scannedCount === 1 || coverage.startsWith('Every') ? 'was' : 'were'} scanned.`,
    incidentCount + observationCount > 0
      ? `The officer recorded ${events}.`
      : 'The shift passed without incidents or special observations.',
  ]
    .filter(Boolean)
    .join(' ')
}

function gatherVisits(checkpoints: ReportCheckpoint[], scans: ReportLog[]): Visit[] {
  return checkpoints.map(({ id, name }) => ({
    id,
    name,
    scans: scans.filter((scan) => isScanOf(scan, id, name)).map(({ timestamp }) => timestamp),
  }))
}

/** Scans that waited on a phone may have lost their checkpoint's id. */
function isScanOf({ content, metadata }: ReportLog, id: string, name: string): boolean {
  if (metadata?.checkpointId) return metadata.checkpointId === id
  const scanned = metadata?.checkpointName ?? content.replace(/^Verified Checkpoint:/i, '')
  return toLine(String(scanned)).toLowerCase() === toLine(name).toLowerCase()
}

/** The report's page draws a card for each "Checkpoint:", marked as missed where it was scanned "never". */
function writeCompliance(visits: Visit[], scanCount: number, { clock, positionCount }: ShiftFacts): string[] {
  const lines = [`- **Scans Completed:** ${scanCount}`]
  if (positionCount > 0) lines.push(`- **Positions Recorded:** ${positionCount}`)
  for (const { name, scans } of visits) {
    const last = scans.at(-1)
    const times = scans.length === 1 ? 'once' : `${scans.length} times`
    lines.push(
      `- **Checkpoint:** ${toLine(name)}`,
      last === undefined ? '- Last scanned: never in this shift' : `- Scanned ${times}, last at ${clock.time(last)}`,
    )
  }
  return lines
}

/** The text before the first " - " is the incident's title, by which the page finds its photos. */
function writeIncident({ timestamp, content, metadata }: ReportLog, clock: AssistantClock): string {
  const { category, severity, actionTaken } = metadata ?? {}
  const kind = typeof category === 'string' ? `${capitalize(category)} incident` : 'Incident'
  const weight = typeof severity === 'string' ? `, ${severity.toLowerCase()} severity` : ''
  const action = typeof actionTaken === 'string' && actionTaken ? ` Action taken: ${toLine(actionTaken)}` : ''
  return `- ${dropTag(content)} - ${kind}${weight}, reported at ${clock.time(timestamp)}.${action}`
}

function writeRecommendations(visits: Visit[], incidents: ReportLog[], clock: AssistantClock): string[] {
  const severe = incidents.filter(({ metadata }) => /^(high|critical)$/i.test(String(metadata?.severity)))
  const missed = visits.filter(({ scans }) => scans.length === 0).map(({ name }) => toLine(name))
  return [
    ...severe.map(({ timestamp }) => `- The incident of ${clock.time(timestamp)} must be followed up.`),
    ...(missed.length > 0 ? [`- The next patrol should begin with: ${missed.join(', ')}.`] : []),
  ]
}
