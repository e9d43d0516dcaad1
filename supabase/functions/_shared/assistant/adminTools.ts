import { DAY_MS, DEFAULT_CHECKPOINT_CADENCE_MIN, HOUR_MS, MINUTE_MS } from '../../../../src/config/constants.ts'
import { dropRenewed } from '../../../../src/utils/certificates.ts'
import { countOf } from '../../../../src/utils/countOf.ts'
import { endSentence } from '../../../../src/utils/endSentence.ts'
import { groupBy } from '../../../../src/utils/groupBy.ts'
import { COUNTED_ONCE } from '../../../../src/utils/reports/compliance.ts'
import { addLaterNotes } from '../../../../src/utils/reports/laterNotes.ts'
import { nameSitesApart } from '../../../../src/utils/siteNames.ts'
import { dropTag, toLine } from '../../../../src/utils/toLine.ts'
import type { Admin } from '../caller.ts'
import { unwrap } from '../clients.ts'
import { type AssistantClock, writeDuration } from './clock.ts'

/** A small read of the agency's data. The row rules alone would show an operator every agency. */
export interface AssistantTool {
  name: string
  /** Words of a question that this read answers. */
  about: RegExp
  /** A short Markdown section with its finding. */
  run(admin: Admin, clock: AssistantClock): Promise<string>
}

interface Named {
  name: string | null
}

const MAX_INCIDENTS = 50
const MAX_ALERTS = 50
const MAX_NOTES = 50
const LATE_MS = 5 * MINUTE_MS
const FULL_WEEK_MS = 40 * HOUR_MS
/** Whoever is as near to a full week may pass it with the next one. */
const LONG_SHIFT_MS = 8 * HOUR_MS

export const ADMIN_TOOLS: AssistantTool[] = [
  {
    name: 'officers_on_patrol',
    about: /patrol|on (duty|shift|site)|where|working|active|who is|right now/i,
    run: readOfficersOnPatrol,
  },
  {
    name: 'recent_incidents',
    about: /incident|alert|alarm|happen|problem|emergenc|critical|help(?! (me|us|with))|\bsos\b|safe/i,
    run: readIncidents,
  },
  {
    name: 'recent_alerts',
    about:
      /alert|alarm|happen|problem|emergenc|help(?! (me|us|with))|\bsos\b|silent|safe|miss|scanned|late|\brounds?\b/i,
    run: readAlerts,
  },
  { name: 'recent_notes', about: /happen|observ|notice|\bnotes?\b|\bnoted\b/i, run: readNotes },
  { name: 'weekly_activity', about: /activit|trend|scan|observation|how many|incident.*week/i, run: readActivity },
  { name: 'expiring_cards', about: /card|licen[cs]e|expir|credential|certif/i, run: readExpiringCards },
  { name: 'expiring_certificates', about: /expir|credential|certif/i, run: readExpiringCertificates },
  { name: 'worked_hours', about: /hours|time ?sheet|payroll|overtime|worked/i, run: readHours },
  { name: 'checkpoint_compliance', about: /complian|checkpoint|coverage|miss/i, run: readCompliance },
  { name: 'overdue_checkpoints', about: /checkpoint|overdue|miss|late/i, run: readOverdueCheckpoints },
]

interface PatrolRow {
  user_id: string
  site_name: string | null
  shift_start_time: string | null
  updated_at: string
  profiles: Named | null
}

async function readPatrols({ client, organizationId }: Admin): Promise<PatrolRow[]> {
  return unwrap(
    await client
      .from('guards')
      .select('user_id, site_name, shift_start_time, updated_at, profiles:user_id(name)')
      .eq('organization_id', organizationId)
      .in('status', ['ON_PATROL', 'INCIDENT'])
      .order('shift_start_time')
      .overrideTypes<PatrolRow[], { merge: false }>(),
  )
}

async function readOfficersOnPatrol(admin: Admin, clock: AssistantClock): Promise<string> {
  const [patrols, incidents] = await Promise.all([readPatrols(admin), readOpenIncidents(admin, clock)])
  const tell = (time: string) => (clock.day(time) === clock.day(clock.now) ? clock.time(time) : clock.moment(time))
  const lines = patrols.map((row) => {
    const { user_id: id, shift_start_time: start } = row
    const since = start ? `since ${tell(start)}` : 'without a start time'
    // Phones tell only that they patrol.
    const incident = incidents.find(
      ({ user_id: reporter, timestamp }) => reporter === id && Date.parse(timestamp) >= Date.parse(start ?? timestamp),
    )
    const state = incident ? `, **open ${incident.severity} incident** of ${tell(incident.timestamp)}` : ''
    return `**${row.profiles?.name ?? 'An officer'}** at ${row.site_name ?? 'an unnamed site'}, ${since}, last heard of at ${tell(row.updated_at)}${state}`
  })
  return writeSection('Officers on patrol', lines, 'Nobody is on patrol right now.')
}

/** The severe ones that nobody has reviewed, the gravest first. */
async function readOpenIncidents({ client, organizationId }: Admin, clock: AssistantClock) {
  const rows = unwrap(
    await client
      .from('log_entries')
      .select('user_id, severity, timestamp, metadata')
      .eq('organization_id', organizationId)
      .eq('type', 'INCIDENT')
      .in('severity', ['CRITICAL', 'HIGH'])
      .gte('timestamp', new Date(clock.now - DAY_MS).toISOString())
      .order('severity')
      .order('timestamp', { ascending: false })
      .overrideTypes<
        { user_id: string; severity: string; timestamp: string; metadata: { reviewed?: boolean } | null }[],
        { merge: false }
      >(),
  )
  return rows.filter(({ metadata }) => !metadata?.reviewed)
}

async function readIncidents({ client, organizationId }: Admin, clock: AssistantClock): Promise<string> {
  const since = new Date(clock.now - DAY_MS).toISOString()
  const answer = await client
    .from('log_entries')
    .select(
      'id, content, severity, timestamp, created_at, metadata, later_notes, profiles!user_id(name), shifts(site_name)',
      { count: 'exact' },
    )
    .eq('organization_id', organizationId)
    .eq('type', 'INCIDENT')
    .gte('timestamp', since)
    // By the alphabet, calls for help come first, then what is grave: that must not be left out.
    .order('severity')
    .order('timestamp', { ascending: false })
    .limit(MAX_INCIDENTS)
    .overrideTypes<
      {
        id: string
        content: string
        severity: string | null
        timestamp: string
        created_at: string
        metadata: { reviewed?: boolean; actionTaken?: string } | null
        later_notes: string | null
        profiles: Named | null
        shifts: { site_name: string | null } | null
      }[],
      { merge: false }
    >()
  const rows = unwrap(answer)
  // The alert of an incident has its id.
  const answers = unwrap(
    await client
      .from('admin_alerts')
      .select('id, answered_at, answered_by_name')
      .eq('organization_id', organizationId)
      .not('metadata->incidentId', 'is', null)
      .not('answered_at', 'is', null)
      .gte('timestamp', since)
      .overrideTypes<{ id: string; answered_at: string; answered_by_name: string | null }[], { merge: false }>(),
  )
  const answerers = new Map(
    answers.map(({ id, answered_at: time, answered_by_name: name }) => [
      id,
      `${name ?? 'a colleague'}, ${clock.moment(time)}`,
    ]),
  )
  const byGravity = rows.toSorted((one, other) => rankSeverity(one.severity) - rankSeverity(other.severity))
  const lines = byGravity.map((row) => {
    const place = row.shifts?.site_name ? ` at ${row.shifts.site_name}` : ''
    const answerer = answerers.get(row.id)
    const state = (row.metadata?.reviewed ? ', reviewed' : '') + (answerer ? `, answered by ${answerer}` : '')
    const { actionTaken } = row.metadata ?? {}
    const outcome = addLaterNotes(actionTaken && `Action taken: ${endSentence(actionTaken)}`, row.later_notes)
    return `**${row.severity ?? 'LOW'}** ${clock.moment(row.timestamp)}${tellArrival(row.timestamp, row.created_at, clock)}${place}: ${dropTag(row.content)} (${row.profiles?.name ?? 'unknown officer'}${state})${outcome ? `. ${toLine(outcome)}` : ''}`
  })
  const leftOut = (answer.count ?? 0) - rows.length
  if (leftOut > 0) lines.push(`and ${leftOut} more, which the incident log shows`)
  return writeSection('Incidents of the last 24 hours', lines, 'No incidents were reported in the last 24 hours.')
}

/** Phones without a line tell late, and the office could not know before. */
function tellArrival(time: string, arrived: string, clock: AssistantClock): string {
  return Date.parse(arrived) - Date.parse(time) > LATE_MS ? ` (arrived ${clock.moment(arrived)})` : ''
}

/** Silent phones, missed rounds and the like; those of incidents stand with the incidents. */
async function readAlerts({ client, organizationId }: Admin, clock: AssistantClock): Promise<string> {
  const rows = unwrap(
    await client
      .from('admin_alerts')
      .select('type, details, timestamp, occurred_at, answered_at, answered_by_name')
      .eq('organization_id', organizationId)
      .is('metadata->incidentId', null)
      .gte('timestamp', new Date(clock.now - DAY_MS).toISOString())
      .order('timestamp', { ascending: false })
      .overrideTypes<
        {
          type: string
          details: string
          timestamp: string
          occurred_at: string | null
          answered_at: string | null
          answered_by_name: string | null
        }[],
        { merge: false }
      >(),
  )
  // One missed round brings an alert for each checkpoint: they must not push out a silent phone.
  const isRound = ({ type }: { type: string }) => type === 'MISSED_SCAN'
  const told = [...rows.filter((row) => !isRound(row)), ...rows.filter(isRound)].slice(0, MAX_ALERTS)
  const lines = told.map(({ type, details, timestamp, occurred_at: occurredAt, ...answer }) => {
    // A silence is told when it is noticed.
    const time = type === 'GUARD_UNRESPONSIVE' ? timestamp : (occurredAt ?? timestamp)
    const state = answer.answered_at ? ` (answered by ${answer.answered_by_name ?? 'a colleague'})` : ''
    return `${clock.moment(time)}${tellArrival(time, timestamp, clock)}: ${toLine(details)}${state}`
  })
  if (rows.length > told.length) lines.push(`and ${rows.length - told.length} more`)
  return writeSection('Other alerts of the last 24 hours', lines, 'There were no other alerts in the last 24 hours.')
}

/** Observations, and the words of photos and check-ins. */
async function readNotes({ client, organizationId }: Admin, clock: AssistantClock): Promise<string> {
  const answer = await client
    .from('log_entries')
    .select('content, timestamp, profiles!user_id(name), shifts(site_name)', { count: 'exact' })
    .eq('organization_id', organizationId)
    .in('type', ['OBSERVATION', 'IMAGE', 'SYSTEM'])
    .or('type.neq.SYSTEM,content.like."Manual Location Check-In*Notes: *"')
    .neq('audience', 'internal')
    .gte('timestamp', new Date(clock.now - DAY_MS).toISOString())
    .order('timestamp', { ascending: false })
    .limit(MAX_NOTES)
    .overrideTypes<
      { content: string; timestamp: string; profiles: Named | null; shifts: { site_name: string | null } | null }[],
      { merge: false }
    >()
  const rows = unwrap(answer)
  const lines = rows.map(({ content, timestamp, profiles, shifts }) => {
    const place = shifts?.site_name ? ` at ${shifts.site_name}` : ''
    return `${clock.moment(timestamp)}${place}: ${dropTag(content)} (${profiles?.name ?? 'unknown officer'})`
  })
  const leftOut = (answer.count ?? 0) - rows.length
  if (leftOut > 0) lines.push(`and ${leftOut} earlier ones, which the shifts' reports show`)
  return writeSection("Officers' notes of the last 24 hours", lines, 'Officers noted nothing in the last 24 hours.')
}

function rankSeverity(severity: string | null): number {
  return ['CRITICAL', 'HIGH', 'MEDIUM', 'LOW'].indexOf(severity ?? 'LOW')
}

const ONLY_COUNT = { count: 'exact', head: true } as const

async function countRows(rows: PromiseLike<{ count: number | null; error: unknown }>): Promise<number> {
  const { count: found, error } = await rows
  if (error) throw error
  return found ?? 0
}

/** Of the shifts that ended in these days or go on, with all that they hold. */
async function readActivity({ client, organizationId }: Admin, clock: AssistantClock): Promise<string> {
  const since = new Date(clock.now - 7 * DAY_MS).toISOString()
  const countEntries = (type: string, isCheckIn = false) => {
    const entries = client
      .from('log_entries')
      .select('id, shifts!inner()', ONLY_COUNT)
      .eq('organization_id', organizationId)
      .eq('type', type)
      // No shift lasts longer; the database need not look at those of years.
      .gte('timestamp', new Date(clock.now - 9 * DAY_MS).toISOString())
      .or(`end_time.is.null,end_time.gte."${since}"`, { referencedTable: 'shifts' })
    return countRows(isCheckIn ? entries.contains('metadata', { isManualCheckIn: true }) : entries)
  }
  const [shifts, scans, checkIns, incidents, observations] = await Promise.all([
    countRows(
      client
        .from('shift_reports')
        .select('id', ONLY_COUNT)
        .eq('organization_id', organizationId)
        .gte('shift_end_time', since),
    ),
    countEntries('SCAN'),
    countEntries('SYSTEM', true),
    countEntries('INCIDENT'),
    countEntries('OBSERVATION'),
  ])
  return writeSection('Activity of the last 7 days', [
    `Completed shifts: ${shifts}`,
    `Checkpoint scans: ${scans}`,
    `Check-ins: ${checkIns}`,
    `Incidents: ${incidents}`,
    `Observations: ${observations}`,
  ])
}

interface CardRow {
  expiration: string
  validation_status: string | null
  profiles: Named & { is_active: boolean }
}

const UNUSABLE_CARDS: Record<string, string> = {
  rejected: 'was rejected, no patrol can start',
  pending_review: 'waits for your approval, no patrol can start',
}

async function readExpiringCards({ client, organizationId }: Admin, clock: AssistantClock): Promise<string> {
  const rows = unwrap(
    await client
      .from('guard_cards')
      .select('expiration, validation_status, profiles(name, is_active)')
      .eq('organization_id', organizationId)
      .or(
        `expiration.lte."${new Date(clock.now + 90 * DAY_MS).toISOString()}",validation_status.in.(${Object.keys(UNUSABLE_CARDS)})`,
      )
      .order('expiration')
      .overrideTypes<CardRow[], { merge: false }>(),
  )
  const lines = rows.flatMap(({ expiration, validation_status, profiles: { name, is_active: isActive } }) =>
    isActive
      ? [`**${name ?? 'An officer'}**: ${UNUSABLE_CARDS[validation_status ?? ''] ?? describeExpiry(expiration, clock)}`]
      : [],
  )
  return writeSection('Guard cards to renew', lines, 'No guard card expires in the next 90 days.')
}

async function readExpiringCertificates({ client, organizationId }: Admin, clock: AssistantClock): Promise<string> {
  const rows = unwrap(
    await client
      .from('certifications')
      .select('user_id, title, expiration, profiles!inner(name)')
      .eq('profiles.organization_id', organizationId)
      .eq('profiles.is_active', true)
      .not('expiration', 'is', null)
      .order('expiration', { ascending: false })
      .overrideTypes<{ user_id: string; title: string; expiration: string; profiles: Named }[], { merge: false }>(),
  )
  const lines = dropRenewed(rows.toReversed())
    .filter(({ expiration }) => Date.parse(expiration) <= clock.now + 90 * DAY_MS)
    .map(
      ({ title, expiration, profiles: { name } }) =>
        `**${name ?? 'An officer'}**, ${toLine(title)}: ${describeExpiry(expiration, clock)}`,
    )
  return writeSection('Certificates to renew', lines, 'No certificate expires in the next 90 days.')
}

export function describeExpiry(expiration: string, clock: AssistantClock): string {
  // A day without a zone, which ends by the clock of those who ask.
  const lastDay = expiration.slice(0, 10)
  const days = Math.round((Date.parse(lastDay) - Date.parse(`${clock.day(clock.now)} UTC`)) / DAY_MS)
  return `${days < 0 ? 'has expired' : `expires in ${countOf(days, 'day')}`} (${lastDay})`
}

async function readHours(admin: Admin, clock: AssistantClock): Promise<string> {
  const { client, organizationId } = admin
  const rows = unwrap(
    await client
      .from('time_logs')
      .select('user_id, start_time, end_time')
      .eq('organization_id', organizationId)
      .gte('end_time', new Date(clock.now - 7 * DAY_MS).toISOString())
      .overrideTypes<{ user_id: string; start_time: string; end_time: string }[], { merge: false }>(),
  )
  // All of the agency: the ids of a large one do not fit into a request.
  const people = unwrap(await client.from('profiles').select('id, name').eq('organization_id', organizationId))
  const names = new Map<string, string | null>(people.map(({ id, name }) => [id, name]))
  const worked = new Map<string, number>()
  for (const { user_id: id, start_time: start, end_time: end } of rows) {
    worked.set(id, (worked.get(id) ?? 0) + Date.parse(end) - Date.parse(start))
  }
  const running = new Map<string, number>()
  for (const { user_id: id, shift_start_time: start } of await readPatrols(admin)) {
    if (!start) continue
    running.set(id, clock.now - Date.parse(start))
    worked.set(id, (worked.get(id) ?? 0) + clock.now - Date.parse(start))
  }
  // However old: the forgotten ones, above all.
  const pendingCount = await countRows(
    client.from('time_logs').select('id', ONLY_COUNT).eq('organization_id', organizationId).eq('status', 'PENDING'),
  )
  const lines = [...worked]
    .sort(([, one], [, other]) => other - one)
    .map(([id, workedMs]) => {
      const runningMs = running.get(id)
      const part = runningMs === undefined ? '' : `, ${writeDuration(runningMs)} of them on the running watch`
      return `**${names.get(id) ?? 'A former officer'}**: ${writeDuration(workedMs)}${part}${describeOvertime(workedMs)}`
    })
  if (pendingCount > 0) lines.push(`Entries that wait for approval: ${pendingCount}`)
  return writeSection('Hours of the last 7 days', lines, 'No hours were recorded in the last 7 days.')
}

function describeOvertime(workedMs: number): string {
  if (workedMs > FULL_WEEK_MS) return ', over 40 hours'
  return workedMs > FULL_WEEK_MS - LONG_SHIFT_MS ? ', near 40 hours' : ''
}

async function readCompliance({ client, organizationId }: Admin, clock: AssistantClock): Promise<string> {
  const rows = unwrap(
    await client
      .from('shift_reports')
      .select('site_id, site_name, client_name, compliance_score')
      .eq('organization_id', organizationId)
      .gte('shift_end_time', new Date(clock.now - 7 * DAY_MS).toISOString())
      .not('compliance_score', 'is', null)
      .order('shift_end_time')
      .overrideTypes<
        { site_id: string | null; site_name: string | null; client_name: string | null; compliance_score: number }[],
        { merge: false }
      >(),
  )
  const sites = [...groupBy(rows, ({ site_id: id, site_name: name }) => id ?? name).values()].map((own) => {
    const { site_name: name, client_name: clientName } = own.at(-1) ?? {}
    const mean = own.reduce((sum, { compliance_score: score }) => sum + score, 0) / own.length
    return { name: name ?? 'Unnamed site', clientName: clientName ?? 'no client', mean, shiftCount: own.length }
  })
  const lines = nameSitesApart(sites)
    .sort((one, other) => one.mean - other.mean)
    .map(({ name, mean, shiftCount }) => `**${name}**: ${Math.round(mean)} % over ${countOf(shiftCount, 'shift')}`)
  if (lines.length > 0) lines.push(COUNTED_ONCE)
  return writeSection('Checkpoint compliance of the last 7 days', lines, 'No shift of the last 7 days has a score.')
}

/** As the phones count: since the last scan, or else since the patrol began or the checkpoint was added. */
async function readOverdueCheckpoints({ client, organizationId }: Admin, clock: AssistantClock): Promise<string> {
  interface Patrol {
    shift_start_time: string
    updated_at: string
    sites: Named & {
      id: string
      checkpoints: {
        name: string
        last_scanned: string | null
        required_cadence_min: number | null
        created_at: string
      }[]
    }
  }
  const patrols = unwrap(
    await client
      .from('guards')
      .select(
        'shift_start_time, updated_at, sites!site_id!inner(id, name, checkpoints(name, last_scanned, required_cadence_min, created_at))',
      )
      .eq('organization_id', organizationId)
      .in('status', ['ON_PATROL', 'INCIDENT'])
      .not('shift_start_time', 'is', null)
      .order('shift_start_time')
      .overrideTypes<Patrol[], { merge: false }>(),
  )
  // Of several officers at one site, the first has to have walked for longest.
  const bySite = new Map(patrols.toReversed().map((patrol) => [patrol.sites.id, patrol]))
  const overdue = [...bySite.values()].flatMap(({ shift_start_time: start, sites: site }) => {
    const heardAt = Math.min(
      ...patrols.filter(({ sites: { id } }) => id === site.id).map(({ updated_at: heard }) => Date.parse(heard)),
    )
    return site.checkpoints.map(({ name, last_scanned: scanned, required_cadence_min: cadence, created_at: added }) => {
      // Whoever has just begun is not late for the rounds of the night before.
      const since = Math.max(Date.parse(start), Date.parse(scanned ?? start), Date.parse(added))
      const dueMs = (cadence || DEFAULT_CHECKPOINT_CADENCE_MIN) * MINUTE_MS
      // Without a line, a phone tells hours later of the rounds that were walked.
      const doubt =
        heardAt < since + dueMs
          ? `, unless a phone without a line, last heard of at ${clock.time(heardAt)}, still brings a scan`
          : ''
      return { place: `**${toLine(name)}** at ${site.name}`, lateMs: clock.now - since - dueMs, doubt }
    })
  })
  const lines = overdue
    .filter(({ lateMs }) => lateMs >= MINUTE_MS)
    .sort((one, other) => other.lateMs - one.lateMs)
    .map(({ place, lateMs, doubt }) => `${place}: overdue by ${writeDuration(lateMs)}${doubt}`)
  return writeSection('Overdue checkpoints', lines, 'No checkpoint is overdue where officers are on patrol.')
}

function writeSection(title: string, lines: string[], empty = ''): string {
  return `## ${title}\n${lines.length > 0 ? lines.map((line) => `- ${line}`).join('\n') : empty}`
}
