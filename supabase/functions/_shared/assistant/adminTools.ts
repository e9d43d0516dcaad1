import type { Admin } from '../caller.ts'
import { unwrap } from '../clients.ts'
import { count } from '../scheduledReports/words.ts'
import { type AssistantClock, DAY_MS, formatDuration } from './clock.ts'
import { dropTag } from './lines.ts'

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

export const ADMIN_TOOLS: AssistantTool[] = [
  {
    name: 'officers_on_patrol',
    about: /patrol|on (duty|shift|site)|where|working|active|who is|right now/i,
    run: readOfficersOnPatrol,
  },
  { name: 'recent_incidents', about: /incident|alert|alarm|happen|problem|emergenc|critical/i, run: readIncidents },
  { name: 'weekly_activity', about: /activit|trend|scan|observation|how many|incident.*week/i, run: readActivity },
  { name: 'expiring_cards', about: /card|licen[cs]e|expir|credential|certif/i, run: readExpiringCards },
  { name: 'worked_hours', about: /hours|time ?sheet|payroll|overtime|worked/i, run: readHours },
  { name: 'checkpoint_compliance', about: /complian|checkpoint|coverage|missed/i, run: readCompliance },
]

async function readOfficersOnPatrol({ client, organizationId }: Admin, clock: AssistantClock): Promise<string> {
  const rows = unwrap(
    await client
      .from('guards')
      .select('site_name, shift_start_time, updated_at, profiles:user_id(name)')
      .eq('organization_id', organizationId)
      .in('status', ['ON_PATROL', 'INCIDENT'])
      .order('shift_start_time')
      .overrideTypes<
        { site_name: string | null; shift_start_time: string | null; updated_at: string; profiles: Named | null }[],
        { merge: false }
      >(),
  )
  const lines = rows.map((row) => {
    const since = row.shift_start_time ? `since ${clock.time(row.shift_start_time)}` : 'without a start time'
    return `**${row.profiles?.name ?? 'An officer'}** at ${row.site_name ?? 'an unnamed site'}, ${since}, last heard of at ${clock.time(row.updated_at)}`
  })
  return writeSection('Officers on patrol', lines, 'Nobody is on patrol right now.')
}

async function readIncidents({ client, organizationId }: Admin, clock: AssistantClock): Promise<string> {
  const rows = unwrap(
    await client
      .from('log_entries')
      .select('content, severity, timestamp, profiles!user_id(name), shifts(site_name)')
      .eq('organization_id', organizationId)
      .eq('type', 'INCIDENT')
      .gte('timestamp', new Date(clock.now - DAY_MS).toISOString())
      .order('timestamp', { ascending: false })
      .limit(20)
      .overrideTypes<
        {
          content: string
          severity: string | null
          timestamp: string
          profiles: Named | null
          shifts: { site_name: string | null } | null
        }[],
        { merge: false }
      >(),
  )
  const lines = rows.map((row) => {
    const place = row.shifts?.site_name ? ` at ${row.shifts.site_name}` : ''
    return `**${row.severity ?? 'LOW'}** ${clock.moment(row.timestamp)}${place}: ${dropTag(row.content)} (${row.profiles?.name ?? 'unknown officer'})`
  })
  return writeSection('Incidents of the last 24 hours', lines, 'No incidents were reported in the last 24 hours.')
}

async function readActivity({ client, organizationId }: Admin, clock: AssistantClock): Promise<string> {
  const since = new Date(clock.now - 7 * DAY_MS).toISOString()
  const countRows = async (table: string, column: string, type?: string) => {
    const rows = client.from(table).select('id', { count: 'exact', head: true })
    let query = rows.eq('organization_id', organizationId).gte(column, since)
    if (type) query = query.eq('type', type)
    const { count: found, error } = await query
    if (error) throw error
    return found ?? 0
  }
  const [shifts, scans, incidents, observations] = await Promise.all([
    countRows('shift_reports', 'shift_end_time'),
    countRows('log_entries', 'timestamp', 'SCAN'),
    countRows('log_entries', 'timestamp', 'INCIDENT'),
    countRows('log_entries', 'timestamp', 'OBSERVATION'),
  ])
  return writeSection('Activity of the last 7 days', [
    `Completed shifts: ${shifts}`,
    `Checkpoint scans: ${scans}`,
    `Incidents: ${incidents}`,
    `Observations: ${observations}`,
  ])
}

async function readExpiringCards({ client, organizationId }: Admin, clock: AssistantClock): Promise<string> {
  const rows = unwrap(
    await client
      .from('guard_cards')
      .select('expiration, profiles(name, is_active)')
      .eq('organization_id', organizationId)
      .not('expiration', 'is', null)
      .lte('expiration', new Date(clock.now + 90 * DAY_MS).toISOString())
      .order('expiration')
      .overrideTypes<{ expiration: string; profiles: Named & { is_active: boolean } }[], { merge: false }>(),
  )
  const lines = rows.flatMap(({ expiration, profiles: { name, is_active: isActive } }) => {
    const days = Math.ceil((Date.parse(expiration) - clock.now) / DAY_MS)
    const state = days < 0 ? 'has expired' : `expires in ${count(days, 'day')}`
    return isActive ? [`**${name ?? 'An officer'}**: ${state} (${expiration.slice(0, 10)})`] : []
  })
  return writeSection('Guard cards to renew', lines, 'No guard card expires in the next 90 days.')
}

async function readHours({ client, organizationId }: Admin, clock: AssistantClock): Promise<string> {
  const rows = unwrap(
    await client
      .from('time_logs')
      .select('user_id, start_time, end_time, status')
      .eq('organization_id', organizationId)
      .gte('start_time', new Date(clock.now - 7 * DAY_MS).toISOString())
      .overrideTypes<
        { user_id: string; start_time: string; end_time: string | null; status: string }[],
        { merge: false }
      >(),
  )
  // All of the agency: the ids of a large one do not fit into a request.
  const people = unwrap(await client.from('profiles').select('id, name').eq('organization_id', organizationId))
  const names = new Map<string, string | null>(people.map(({ id, name }) => [id, name]))
  const worked = new Map<string, number>()
  for (const { user_id: id, start_time: start, end_time: end } of rows) {
    worked.set(id, (worked.get(id) ?? 0) + (end ? Date.parse(end) - Date.parse(start) : 0))
  }
  const pendingCount = rows.filter(({ status }) => status === 'PENDING').length
  const lines = [...worked]
    .sort(([, one], [, other]) => other - one)
    .map(([id, workedMs]) => `**${names.get(id) ?? 'A former officer'}**: ${formatDuration(workedMs)}`)
  if (pendingCount > 0) lines.push(`Entries that wait for approval: ${pendingCount}`)
  return writeSection('Hours of the last 7 days', lines, 'No hours were recorded in the last 7 days.')
}

async function readCompliance({ client, organizationId }: Admin, clock: AssistantClock): Promise<string> {
  const rows = unwrap(
    await client
      .from('shift_reports')
      .select('site_name, compliance_score')
      .eq('organization_id', organizationId)
      .gte('shift_end_time', new Date(clock.now - 7 * DAY_MS).toISOString())
      .not('compliance_score', 'is', null)
      .overrideTypes<{ site_name: string | null; compliance_score: number }[], { merge: false }>(),
  )
  const bySite = new Map<string, number[]>()
  for (const { site_name: site, compliance_score: score } of rows) {
    const name = site ?? 'Unnamed site'
    bySite.set(name, [...(bySite.get(name) ?? []), score])
  }
  const lines = [...bySite]
    .map(([site, scores]) => ({ site, mean: scores.reduce((sum, score) => sum + score, 0) / scores.length, scores }))
    .sort((one, other) => one.mean - other.mean)
    .map(({ site, mean, scores }) => `**${site}**: ${Math.round(mean)} % over ${count(scores.length, 'shift')}`)
  return writeSection('Checkpoint compliance of the last 7 days', lines, 'No shift of the last 7 days has a score.')
}

function writeSection(title: string, lines: string[], empty = ''): string {
  return `## ${title}\n${lines.length > 0 ? lines.map((line) => `- ${line}`).join('\n') : empty}`
}
