import { countOf } from '../../../../src/utils/countOf.ts'
import { PENDING_FILES } from '../../../../src/utils/reports/incidentMedia.ts'
import type { FactTable, KeyFigure, Tone } from '../figures.ts'
import { toWord } from '../toWord.ts'
import type { ReportContent, ReportContext } from './content.ts'
import type { OpenShift } from './openShifts.ts'
import type { Incident } from './records.ts'
import {
  countCorrections,
  createClock,
  describeMoved,
  describeUnfinished,
  explainScores,
  listCorrections,
  listShifts,
  listTimeZones,
  NO_SHIFTS,
  sortBySite,
} from './words.ts'

const SEVERITIES = ['CRITICAL', 'HIGH', 'MEDIUM', 'LOW']
const MAX_NAMED_SITES = 5
/** Without it, an earlier mail that calls the night quiet would seem to be right. */
const LATE = 'Came in after an earlier report had told this shift without it.'

export async function composeIncidents({ source, period }: ReportContext): Promise<ReportContent> {
  const [incidents, openShifts, shifts, corrections, sites] = await Promise.all([
    source.readIncidents(),
    source.readOpenShifts(),
    source.readShifts(),
    source.readCorrections(),
    source.readQuietSites([]),
  ])
  const quietSites = shifts.length > 0 ? await source.readQuietSites(shifts) : []
  const tally = (severity: string) => incidents.filter((incident) => incident.severity === severity).length
  const open = incidents.filter(({ isReviewed }) => !isReviewed).length
  const timeZones = listTimeZones([...incidents, ...shifts, ...openShifts, ...corrections])
  const soFar = tellIncidentsSoFar(openShifts, timeZones)
  const watches = { ...listShifts('Shifts', sortBySite(shifts), timeZones, openShifts), remark: explainScores(shifts) }
  return {
    summary: [
      countCorrections(corrections),
      describeIncidents(incidents, openShifts),
      describeMoved(shifts.filter(({ day }) => day < period.days[0])).trim(),
      describeUnfinished(shifts),
      open > 0 && `${countOf(open, 'incident')} still ${open === 1 ? 'waits' : 'wait'} for a review.`,
      // "No incidents" is not said of others.
      sites.length > 0 && sites.length <= MAX_NAMED_SITES && `Sites in this report: ${sites.join(', ')}.`,
      shifts.length === 0 && NO_SHIFTS,
    ]
      .filter(Boolean)
      .join(' '),
    figures: [
      { label: 'Incidents', value: String(incidents.length) },
      ...soFar.figures,
      { label: 'Critical', value: String(tally('CRITICAL')), tone: tally('CRITICAL') > 0 ? 'bad' : undefined },
      { label: 'High', value: String(tally('HIGH')), tone: tally('HIGH') > 0 ? 'bad' : undefined },
      { label: 'Not Reviewed', value: String(open), tone: open > 0 ? 'warning' : undefined },
    ],
    chart: {
      title: 'Incidents by severity',
      bars: SEVERITIES.map((severity) => {
        const value = tally(severity)
        return { label: toWord(severity), value, text: String(value) }
      }),
    },
    tables: [
      ...soFar.tables,
      listIncidents(incidents, timeZones),
      ...listCorrections(corrections, timeZones),
      // A night without incidents is not called quiet where nobody was.
      {
        ...watches,
        rows: [
          ...watches.rows,
          ...quietSites
            .filter((name) => !openShifts.some(({ site }) => site === name))
            .map((name) => ({ name: 'No finished shift', note: name, values: ['0', 'N/A'] })),
        ],
      },
    ],
    timeZones,
    metrics: {
      incidents: incidents.length,
      ...Object.fromEntries(SEVERITIES.map((severity) => [severity.toLowerCase(), tally(severity)])),
      not_reviewed: open,
    },
  }
}

/** The gravest first. */
function listIncidents(incidents: Incident[], timeZones: string[]): FactTable {
  const clock = createClock(timeZones)
  return {
    title: 'Incidents',
    columns: ['Incident', 'Severity'],
    rows: incidents
      .toSorted((one, other) => SEVERITIES.indexOf(one.severity) - SEVERITIES.indexOf(other.severity))
      .map((incident) => ({
        name: `${toWord(incident.category)} at ${incident.site}`,
        note: `${clock.moment(incident.time, incident.timeZone)}, ${incident.officer}${incident.isReviewed ? ', reviewed' : ''}`,
        text: [
          incident.description,
          incident.actionTaken && `Action taken: ${incident.actionTaken}`,
          incident.laterNotes && `Later notes: ${incident.laterNotes}`,
          describeMedia(incident),
          incident.isLate && LATE,
        ]
          .filter(Boolean)
          .join('\n'),
        values: [toWord(incident.severity)],
      })),
    empty: 'None in this report.',
  }
}

function describeMedia({ mediaCount, isUploadPending }: Incident): string {
  const told = [mediaCount > 0 && `Photos and videos: ${mediaCount}.`, isUploadPending && PENDING_FILES].filter(Boolean)
  return told.length > 0 ? `${told.join(' ')} Ask for the report's link to see them.` : ''
}

/** Perhaps the readers of hours and scores get no other report. */
export function tellIncidents(incidents: Incident[], openShifts: OpenShift[], timeZones: string[]) {
  const { figures, tables } = tellIncidentsSoFar(openShifts, timeZones)
  return { figures, tables: incidents.length > 0 ? [...tables, listIncidents(incidents, timeZones)] : tables }
}

/** Where officers change at the hour of the mail, the whole night would be told a day late. */
function tellIncidentsSoFar(
  openShifts: OpenShift[],
  timeZones: string[],
): { figures: KeyFigure[]; tables: FactTable[] } {
  const incidents = openShifts.flatMap((shift) => shift.incidents)
  if (incidents.length === 0) return { figures: [], tables: [] }
  const title = 'In unfinished shifts'
  const remark = 'A later report tells these incidents again, with their whole shifts.'
  return {
    figures: [{ label: title, value: String(incidents.length), tone: rateIncidents(incidents) }],
    tables: [{ ...listIncidents(incidents, timeZones), title, remark }],
  }
}

export function rateIncidents(incidents: Incident[]): Tone | undefined {
  if (incidents.some(({ severity }) => severity === 'CRITICAL' || severity === 'HIGH')) return 'bad'
  return incidents.length > 0 ? 'warning' : undefined
}

/** A shift tells its incidents with its report. */
export function describeIncidents(incidents: Incident[], openShifts: OpenShift[]): string {
  const verb = incidents.length === 1 ? 'was' : 'were'
  const told =
    incidents.length === 0
      ? `No incidents were reported${openShifts.length > 0 ? ' in finished shifts' : ''}.`
      : `${countOf(incidents.length, 'incident')} ${verb} reported${describeSevere(incidents)}.${describeLate(incidents)}`
  const open = describeOpenShifts(openShifts)
  const hasMore = openShifts.some((shift) => shift.incidents.length > 0)
  return (hasMore ? [open, told] : [told, open]).filter(Boolean).join(' ')
}

function describeLate(incidents: Incident[]): string {
  const late = incidents.filter(({ isLate }) => isLate).length
  return late > 0 ? ` This includes ${late} of earlier shifts that the last report did not tell.` : ''
}

function describeSevere(incidents: Pick<Incident, 'severity'>[]): string {
  const severe = incidents.filter(({ severity }) => severity === 'CRITICAL' || severity === 'HIGH').length
  return severe > 0 ? `, ${incidents.length > 1 ? `${severe} ` : ''}of high or critical severity` : ''
}

export function describeOpenShifts(shifts: OpenShift[], describe = describeSoFar): string {
  const running = shifts.filter(({ hasEnded }) => !hasEnded)
  const ended = shifts.filter(({ hasEnded }) => hasEnded)
  return [
    running.length > 0 &&
      `${countOf(running.length, 'shift')} ${running.length === 1 ? 'was' : 'were'} still under way${describe(running)} and will be in a later mail.`,
    ended.length > 0 &&
      `${countOf(ended.length, 'shift')} had no report yet${describe(ended)} and will be in a later mail.`,
  ]
    .filter(Boolean)
    .join(' ')
}

/** Whoever reads only mails must not take a bad night for a quiet one. */
function describeSoFar(shifts: OpenShift[]): string {
  const incidents = shifts.flatMap((shift) => shift.incidents)
  return incidents.length > 0
    ? `, with ${countOf(incidents.length, 'incident')} so far${describeSevere(incidents)},`
    : ''
}
