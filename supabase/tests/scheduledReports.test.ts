// @vitest-environment node
import type { SupabaseClient } from '@supabase/supabase-js'
import { beforeAll, beforeEach, describe, expect, it, vi } from 'vitest'
import { backend, interceptRequests, signedInClient } from '../../src/testing/backend'
import { postFunction, readMails } from '../../src/testing/functions'
import { addShift, addSite, findPerson, readRow } from '../../src/testing/rows'
import { groupBy } from '../../src/utils/groupBy'
import { deliverScheduledReport } from '../functions/_shared/scheduledReports/delivery.ts'
import { findReportPeriod, findRequestedStart, writeDay } from '../functions/_shared/scheduledReports/period.ts'
import { findToldSite } from '../functions/_shared/scheduledReports/schedule.ts'

const SAMUEL = 'b0000000-0000-4000-8000-000000000004'
const LAKESIDE_TOWER = 'c0000000-0000-4000-8000-000000000002'
const FOUNDRY_SQUARE = 'c0000000-0000-4000-8000-000000000003'
const HILLCREST = 'c0000000-0000-4000-8000-000000000004'
const LOS_ANGELES = 'America/Los_Angeles'
const HOURLY_ROUNDS = '[{"id": "gate", "name": "Gate", "required_cadence_min": 60}]'
const HOSTILE = `<script>hacked()</script><img src="https://elsewhere.test/x.png">"'>`

let admin: SupabaseClient
let organizationId: string

beforeAll(async () => {
  admin = await signedInClient('admin')
  ;({ organizationId } = await findPerson('admin'))
})

// An agency may have 50.
beforeEach(async () => {
  await backend.sql('delete from scheduled_reports')
  await backend.sql('delete from app.ended_reports')
})

/** A weekly schedule of the demo agency; resolves to its id. */
async function addSchedule(values: Record<string, unknown> = {}): Promise<string> {
  const schedule = {
    name: 'Monday report',
    report_type: 'shift_summary',
    frequency: 'weekly',
    // On request it tells the 7 days before.
    day_of_week: new Date(`${writeDay(Date.now(), LOS_ANGELES)}T00:00Z`).getUTCDay(),
    recipients: ['client@mill.test'],
    organization_id: organizationId,
    ...values,
  }
  const { data, error } = await admin.from('scheduled_reports').insert(schedule).select('id').single()
  if (error) throw error
  return data.id
}

async function send(scheduledReportId: unknown, caller = admin) {
  return (await postFunction('send-scheduled-report', { scheduledReportId }, caller)).body
}

const readLog = (id: string) =>
  readRow('select * from scheduled_report_logs where scheduled_report_id = $1 order by sent_at desc limit 1', [id])

it('A due report goes out once, and leaves its log', async () => {
  const id = await addSchedule({ recipients: ['One@mill.test ', 'two@mill.test', 'one@mill.test', ''] })
  await backend.sql("update scheduled_reports set next_scheduled_at = now() - interval '1 minute' where id = $1", [id])
  const runJobs = async () => (await postFunction('run-jobs', {}, backend.serviceKey)).body.sent_reports
  expect([await runJobs(), await runJobs()]).toEqual([1, 0])

  const [second, first] = await readMails()
  expect([first?.to, second?.to]).toEqual([['one@mill.test'], ['two@mill.test']])
  expect(second).toMatchObject({
    subject: expect.stringMatching(/^Monday report: \w+ \d+ – /),
    attachments: [
      {
        filename: expect.stringMatching(/^Monday_report_\d{4}-\d\d-\d\d\.pdf$/),
        content: expect.stringMatching(/^JVBERi/),
      },
    ],
    html: expect.stringContaining('Hours by day'),
    text: expect.stringContaining('Shifts: '),
  })
  expect(await readLog(id)).toMatchObject({
    status: 'success',
    recipients_sent: ['one@mill.test', 'two@mill.test'],
    recipients_failed: [],
    error_message: null,
  })
  const { send_count, last_sent_at, is_ahead } = await readRow(
    'select send_count, last_sent_at, next_scheduled_at > now() as is_ahead from scheduled_reports where id = $1',
    [id],
  )
  expect([send_count, last_sent_at !== null, is_ahead]).toEqual([1, true, true])
})

it('A report that breaks its call does not hold up those of other agencies', async () => {
  for (const recipients of [[null], ['client@mill.test']]) await addSchedule({ recipients, name: 'Due' })
  await backend.sql(
    `update scheduled_reports set next_scheduled_at = now() - cardinality(array_positions(recipients, null)) * interval '1 hour'
     where name = 'Due'`,
  )
  const { status, body } = await postFunction('run-jobs', {}, backend.serviceKey)
  expect([status, body.sent_reports]).toEqual([200, 1])
})

const SHIFTS = { shifts: 4, hours: 32, compliance: 96 }
it.each([
  ['shift_summary', { guard_ids: [SAMUEL] }, { ...SHIFTS, officers: 1, sites: 3, incidents: 3 }],
  [
    'compliance_report',
    { guard_ids: [SAMUEL] },
    { shifts: 4, compliance: 96, trust: 95, complete_shifts: 3, weak_shifts: 1 },
  ],
  [
    'incident_report',
    { guard_ids: [SAMUEL] },
    { incidents: 3, critical: 1, high: 1, medium: 0, low: 1, not_reviewed: 1 },
  ],
  ['performance_report', { guard_ids: [SAMUEL], site_ids: [] }, { ...SHIFTS, officers: 1, trust: 95, incidents: 3 }],
  ['payroll_report', { site_ids: [LAKESIDE_TOWER] }, { officers: 3, shifts: 3, hours: 24, pending_hours: 16 }],
  ['payroll_report', { guard_ids: [SAMUEL] }, { officers: 1, shifts: 4, hours: 32, pending_hours: expect.any(Number) }],
])('The %s counts what its sites and officers did', async (type, filter, metrics) => {
  // Before six in the morning the report also tells of the night shift that was under way when the last one was due.
  await backend.sql("update shift_reports set created_at = created_at - interval '1 day'")
  await backend.sql("update time_logs set created_at = created_at - interval '1 day'")
  const id = await addSchedule({ report_type: type, ...filter })
  expect(await send(id)).toEqual({ success: true, message: 'Report sent to client@mill.test.' })
  expect((await readLog(id)).metrics_snapshot).toEqual(metrics)
  // What happened, not only how often.
  const [mail] = await readMails()
  if (type.startsWith('shift') || type.startsWith('incident'))
    expect(mail?.text).toMatch(/Action taken: .*Photos and videos: 1\. Ask for/s)
})

it('What mail and PDF have no room for comes as a list, but the PDF itself names every officer', async () => {
  const agency = await readRow<{ id: string }>("insert into organizations (name) values ('Large Agency') returning id")
  await backend.sql('alter table time_logs disable trigger user')
  await backend.sql(
    `insert into time_logs (user_id, organization_id, date, first_date, start_time, end_time)
     select gen_random_uuid(), $1, current_date - 2, current_date - 2, now() - interval '56 hours', now() - interval '48 hours'
     from generate_series(1, 600)`,
    [agency.id],
  )
  await backend.sql('alter table time_logs enable trigger user')
  const deliver = async (include_pdf: boolean) => {
    const { id } = await readRow(
      `insert into scheduled_reports (organization_id, name, report_type, frequency, recipients, include_pdf, next_scheduled_at)
       values ($1, 'Hours', 'payroll_report', 'weekly', '{pay@mill.test}', $2, now()) returning id`,
      [agency.id, include_pdf],
    )
    await backend.sql('update scheduled_reports set next_scheduled_at = now() where id = $1', [id])
    await postFunction('run-jobs', {}, backend.serviceKey)
    const [{ text, attachments } = { text: '' }] = await readMails()
    const files = attachments?.map(({ filename, content }) => [
      filename.replace(/_2.*\./, '.'),
      filename.endsWith('csv') && Buffer.from(content, 'base64').toString().split('\n').length,
    ])
    return { remarks: text?.match(/^\d+ more\..*/gm), files }
  }
  expect(await deliver(true)).toEqual({
    remarks: [
      '560 more. The attached report lists them all.',
      '560 more. The attached table "Worked times" lists them all.',
    ],
    files: [
      ['Hours.pdf', false],
      ['Hours_Worked_times.csv', 601],
    ],
  })
  expect((await deliver(false)).files).toEqual([
    ['Hours_Officers.csv', 601],
    ['Hours_Worked_times.csv', 601],
  ])
})

it('A report without PDF and data still tells its result, and draws no empty chart', async () => {
  const site = await addSite(organizationId, 'New')
  // Somebody began at the wrong site, and saw it.
  await backend.sql(
    `insert into shift_reports (guard_id, organization_id, site_id, site_name, status, date, shift_start_time, shift_end_time)
     select gen_random_uuid(), $1, $2, 'New', 'COMPLETED', start at time zone 'America/Los_Angeles', start, start + interval '2 seconds'
     from (select now() - interval '30 hours' as start) s`,
    [organizationId, site],
  )
  await send(await addSchedule({ include_pdf: false, site_ids: [site] }))
  const [mail] = await readMails()
  expect(mail).not.toHaveProperty('attachments')
  expect(mail?.html).not.toContain('Hours by day')
  expect(mail?.text).toContain('There are no finished shifts in this report. No incidents were reported.')
})

it('An incident report says of which sites it tells nothing', async () => {
  const site_ids = [await addSite(organizationId, 'Quay'), await addSite(organizationId, 'Mole')]
  await send(await addSchedule({ report_type: 'incident_report', site_ids }))
  expect((await readMails())[0]?.text).toContain('No incidents were reported. Sites in this report: Mole, Quay.')
})

it('Clients read the clocks of each site, corrected times as such, and every site that they pay for', async () => {
  const { id: quietSite } = await readRow(
    "insert into sites (organization_id, name, client_name) values ($1, 'New Mill', 'Merritt Property Group') returning id",
    [organizationId],
  )
  const site_ids = [LAKESIDE_TOWER, FOUNDRY_SQUARE, quietSite]
  await send(await addSchedule({ site_ids, created_by: SAMUEL }))
  const [mail] = await readMails()
  expect(mail?.text).toMatch(/^- New Mill: Shifts 0, Hours 0$/m)
  expect(mail?.text).toContain('All times in America/Los Angeles.')
  expect(mail?.replyTo).toBe('admin@demo.test')

  await backend.sql(
    `with silent as (update shifts set is_unheard = true where original_site_id = $1)
     update shift_reports set timezone = 'America/New_York', is_plain = true where site_id = $1`,
    [LAKESIDE_TOWER],
  )
  await backend.sql(
    `update shift_reports set corrected_at = now(), original_shift_start_time = shift_start_time,
       original_shift_end_time = shift_end_time + interval '2 hours' where site_id = $1`,
    [FOUNDRY_SQUARE],
  )
  await send(await addSchedule({ site_ids, include_charts: false, report_type: 'incident_report' }))
  expect((await readMails())[0]?.text).toMatch(/\d+ shifts? may still lack entries from the officer's phone\./)
  await send(await addSchedule({ site_ids, include_charts: false }))
  const [{ text, html } = { text: '', html: '' }] = await readMails()
  expect(html).not.toContain('Hours by day')
  expect(text).toContain('All times are those of the site.')
  expect(text).toMatch(/^.* reported.* \d+ shifts? may still lack entries/m)
  expect(text).toMatch(/ – .* EST, Lakeside Tower\n {2}The officer's phone may not have sent everything yet/)
  const correction = / PST, Foundry Square Shops\n {2}Corrected .*; before: \d+ [AP]M to \d+ [AP]M/
  expect(text).toMatch(correction)
  await send(await addSchedule({ site_ids, report_type: 'performance_report' }))
  expect((await readMails())[0]?.text).toMatch(correction)

  // Where the office has ended the watch, it corrects the hours, too.
  await backend.sql('update shift_reports set corrected_at = now() where site_id = $1', [LAKESIDE_TOWER])
  await send(await addSchedule({ site_ids }))
  expect((await readMails())[0]?.text).toMatch(/Lakeside Tower\n {2}Corrected .*\n.*may still change/)
})

it('says of how many shifts an average speaks', async () => {
  await backend.sql(
    `update shift_reports set compliance_score = null where guard_id = $1 and id <>
       (select id from shift_reports where guard_id = $1 and compliance_score > 0 order by shift_start_time desc limit 1)`,
    [SAMUEL],
  )
  await send(await addSchedule({ report_type: 'performance_report', guard_ids: [SAMUEL], site_ids: [] }))
  expect((await readMails())[0]?.text).toMatch(/\d shifts \(1 with a compliance score\), \d+ incident/)
})

it('A guarded post without checkpoints is told as guarded in the compliance report', async () => {
  const noScore =
    "update shift_reports set compliance_score = null, rounds_remark = 'Not scanned: Roof.' where site_id = $1"
  await backend.sql(noScore, [LAKESIDE_TOWER])
  const tell = async (site_ids: string[]) => {
    await send(await addSchedule({ report_type: 'compliance_report', site_ids }))
    return (await readMails())[0]?.text
  }
  expect(await tell([LAKESIDE_TOWER, FOUNDRY_SQUARE])).toMatch(/^- Lakeside Tower: Shifts [1-9]\d*, Compliance N\/A$/m)
  const alone = await tell([LAKESIDE_TOWER])
  expect(alone).toMatch(/Without a score: \d+ shifts?\./)
  expect(alone).toContain('\n  Not scanned: Roof.')

  // Nor may the average hide short visits without a scan, and late rounds.
  await backend.sql('update shifts set is_unheard = false where original_site_id = $1', [LAKESIDE_TOWER])
  for (const remark of [
    'No checkpoint was scanned.',
    'Some checkpoints were scanned later than the required cadence.',
  ]) {
    await backend.sql('update shift_reports set rounds_remark = $2 where site_id = $1', [LAKESIDE_TOWER, remark])
    const told = `In \\d+ shifts?, ${remark[0]?.toLowerCase()}${remark.slice(1)}`
    expect(await tell([LAKESIDE_TOWER, FOUNDRY_SQUARE])).toMatch(new RegExp(told))
  }
})

it('Two clients’ sites of one name are told apart', async () => {
  const { id } = await readRow(
    "insert into sites (organization_id, name, client_name) values ($1, 'Lakeside Tower', 'Mill') returning id",
    [organizationId],
  )
  await send(await addSchedule({ site_ids: [LAKESIDE_TOWER, id] }))
  const text = (await readMails())[0]?.text
  expect(text).toMatch(/^- Lakeside Tower, Merritt Property Group: Shifts/m)
  expect(text).toMatch(/^- Lakeside Tower, Mill: Shifts 0/m)
  expect(text).not.toMatch(/Lakeside Tower(?!, Merritt|, Mill)/)
  await backend.sql('delete from sites where id = $1', [id])
})

it('A renamed site goes by its newest name, beside which stands the one that its shifts tell', async () => {
  await backend.sql(
    `update shift_reports set site_name = 'Old Tower'
     where site_id = $1 and date < (select max(date) from shift_reports where site_id = $1)`,
    [LAKESIDE_TOWER],
  )
  await send(await addSchedule({ site_ids: [LAKESIDE_TOWER] }))
  const text = (await readMails())[0]?.text
  expect(text).toContain(', Old Tower')
  expect(text?.match(/^- .*Tower.*: Shifts/gm)).toEqual(['- Lakeside Tower (before: Old Tower): Shifts'])
})

it('Whoever pays by the mails knows officers of one name apart, and extra copies from regular reports', async () => {
  const { name, email } = await readRow(
    'update profiles p set name = o.name from profiles o where p.id = $1 and o.id = $2 returning p.name, p.email',
    [SAMUEL, (await findPerson('officer')).id],
  )
  const id = await addSchedule({ report_type: 'payroll_report', guard_ids: [SAMUEL] })
  await send(id)
  await backend.sql('update scheduled_reports set next_scheduled_at = now() where id = $1', [id])
  await postFunction('run-jobs', {}, backend.serviceKey)
  const [regular, extra] = (await readMails()).map(({ text }) => text)
  expect(regular).toContain(`\n- ${name} (${email}): Shifts `)
  expect([regular, extra].map((text) => text?.match(/sent on request|begin with this one/)?.[0])).toEqual([
    'begin with this one',
    'sent on request',
  ])
  expect(extra).toMatch(/ask for this one again then, before \w+, \w+ \d+, 12:00 AM\./)
})

it('What the PDF has no letters for comes as a page', async () => {
  await send(await addSchedule({ name: 'تقرير' }))
  const [attachment] = (await readMails())[0]?.attachments ?? []
  expect(attachment?.filename).toMatch(/^تقرير_.*\.html$/)
  expect(Buffer.from(attachment?.content ?? '', 'base64').toString()).toContain('تقرير</h1>')
})

it.each(['shift_summary', 'incident_report'])('Hostile names stay text in the %s', async (type) => {
  await backend.sql(`update shift_reports set guard_name = $1, site_name = $1 where guard_id = $2`, [HOSTILE, SAMUEL])
  await backend.sql(
    `update log_entries set metadata = metadata || jsonb_build_object('description', $1::text, 'category', $1::text)
     where type = 'INCIDENT' and user_id = $2`,
    [HOSTILE, SAMUEL],
  )
  await send(await addSchedule({ report_type: type, guard_ids: [SAMUEL], name: `${HOSTILE}\r\nBcc: all@mill.test` }))
  const [mail] = await readMails()
  expect(mail?.subject).toMatch(/^<script>.* Bcc: all@mill\.test: /)
  expect(mail?.html).toContain('&lt;script&gt;hacked()')
  expect(mail?.html).not.toMatch(/<script|<img/i)
  const pdf = Buffer.from(mail?.attachments?.[0]?.content ?? '', 'base64').toString('latin1')
  expect(pdf.match(/\/(URI|JavaScript|JS|Launch|OpenAction|Annot|EmbeddedFile)\b/g)).toBeNull()
})

describe('Recipients', () => {
  it('that cannot be reached do not stop the others', async () => {
    const id = await addSchedule({ recipients: ['client@mill', 'client@mill.test'] })
    expect(await send(id)).toEqual({
      success: true,
      message: 'Report sent to 1 of 2 recipients. It did not reach client@mill.',
    })
    expect(await readLog(id)).toMatchObject({
      status: 'partial',
      recipients_sent: ['client@mill.test'],
      recipients_failed: ['client@mill'],
    })
  })

  it.each([
    ['none', [' '], 'This report has no recipients.'],
    ['a crowd', Array.from({ length: 51 }, (_, i) => `${i}@mill.test`), 'A report can go to at most 50 recipients.'],
  ])('are refused: %s', async (_, recipients, error) => {
    const mails = (await readMails()).length
    const id = await addSchedule({ recipients })
    expect(await send(id)).toEqual({ error })
    expect(await readLog(id)).toMatchObject({ status: 'failed', error_message: error })
    expect(await readRow('select send_count from scheduled_reports where id = $1', [id])).toEqual({ send_count: 0 })
    expect(await readMails()).toHaveLength(mails)
  })
})

it('Only administrators send, and only schedules of their agency', async () => {
  const id = await addSchedule()
  expect(await send(id, await signedInClient('otherAdmin'))).toEqual({
    error: 'This scheduled report was not found.',
  })
  expect(await send(id, await signedInClient('officer'))).toEqual({ error: 'Only administrators may do this.' })
  expect(await backend.sql('select from scheduled_report_logs where scheduled_report_id = $1', [id])).toEqual([])
})

describe('The delivery', () => {
  const settings: Record<string, string> = {}
  beforeEach(() => {
    Object.assign(settings, { SUPABASE_URL: backend.url, SUPABASE_SERVICE_ROLE_KEY: backend.serviceKey })
    vi.stubGlobal('Deno', { env: { get: (name: string) => settings[name] } })
  })

  const readSchedule = async (id: string) =>
    (await readRow('select *, told_day::text, told_since::text from scheduled_reports where id = $1', [id])) as never

  it('tells every shift with its incidents once, wherever midnight falls and however late the phone reports', async () => {
    // Who has changed to another agency by now.
    const [guard, administrator] = [await findPerson('otherOfficer'), await findPerson('admin')]
    const atSite = (time: string) => `2020-03-${time} ${LOS_ANGELES}`
    const shifts = [
      ['01 08:00', '01 16:00', '01 16:00'],
      ['01 16:00', '02 00:00', '02 00:01'],
      ['01 22:00', '02 06:00', '02 06:00'],
      ['01 08:30', '01 12:30', '03 09:00'],
    ]
    for (const [start, end, recorded] of shifts) {
      const values = [guard.id, organizationId, ...[start, end, recorded].map((time) => atSite(time ?? ''))]
      await backend.sql(
        `insert into time_logs (user_id, organization_id, date, start_time, end_time, created_at)
         values ($1, $2, '2020-03-01', $3, $4, $5)`,
        values,
      )
      await backend.sql(
        `insert into shift_reports (
           guard_id, organization_id, status, date, shift_start_time, shift_end_time, created_at
         ) values ($1, $2, 'COMPLETED', '2020-03-01', $3, $4, $5)`,
        values,
      )
    }
    // After midnight, internal, and one that waited on the phone for longer than its shift's report.
    for (const [audience, time, recorded] of [
      ['both', '02 00:30', '02 00:30'],
      ['internal', '02 00:30', '02 00:30'],
      ['both', '01 10:00', '04 12:00'],
    ]) {
      await backend.sql(
        `insert into log_entries (user_id, organization_id, type, content, audience, "timestamp", created_at)
         values ($1, $2, 'INCIDENT', 'Fire', $3, $4, $5)`,
        [guard.id, organizationId, audience, atSite(time ?? ''), atSite(recorded ?? '')],
      )
    }
    const deliverDaily = async (report_type: string) => {
      const id = await addSchedule({ report_type, frequency: 'daily', guard_ids: [guard.id] })
      const metrics: unknown[] = []
      for (const day of [2, 3, 4, 5]) {
        await deliverScheduledReport(await readSchedule(id), null, Date.parse(`2020-03-0${day}T08:00Z`))
        const { metrics_snapshot } = await readLog(id)
        metrics.push(metrics_snapshot)
        if (report_type === 'payroll_report') continue
        // A client who has lost the mail asks for it again.
        await deliverScheduledReport(await readSchedule(id), administrator.id, Date.parse(`2020-03-0${day}T08:00:30Z`))
        expect((await readLog(id)).metrics_snapshot).toEqual(metrics_snapshot)
      }
      return metrics
    }
    const summaries = [
      { shifts: 1, incidents: 0 },
      { shifts: 2, incidents: 1 },
      { shifts: 1, incidents: 0 },
      { shifts: 0, incidents: 1 },
    ]
    expect(await deliverDaily('shift_summary')).toMatchObject(summaries)
    expect(await deliverDaily('performance_report')).toMatchObject(summaries)
    expect(await deliverDaily('payroll_report')).toMatchObject([
      { hours: 8 },
      { hours: 16 },
      { hours: 4 },
      { hours: 0 },
    ])
    const text = (await readMails())[1]?.text
    expect(text).toContain('This includes 4 hours of earlier days that the last report did not tell.')
    expect(text).toContain('8:30 AM – 12:30 PM')
    expect(text).not.toContain('Former Officer')
  })

  it('goes on at each site where it stopped, also where it was away by a slip or all were chosen, and of a new one tells the last week', async () => {
    const guard = await findPerson('otherOfficer')
    const sites: string[] = []
    for (const name of ['Gate', 'Mill', 'Elm Court']) {
      const site = await readRow<{ id: string }>(
        "insert into sites (organization_id, name, created_at) values ($1, $2, '2017-01-01') returning id",
        [organizationId, name],
      )
      sites.push(site.id)
      await backend.sql(
        `insert into shift_reports (guard_id, organization_id, site_id, site_name, status, date, shift_start_time, shift_end_time, created_at)
         select $1, $2, $3, $4, 'COMPLETED', start::date, start, start + interval '1 hour',
           start + case when $4 = 'Gate' and start::date = '2018-03-04' then interval '22 hours' else interval '1 hour' end
         from generate_series(timestamptz '2018-03-01T17:00Z', '2018-03-06', '1 day') day
         cross join lateral (select day + make_interval(hours => $5)) shift (start)`,
        [guard.id, organizationId, site.id, name, sites.length],
      )
    }
    const [gate, mill, elm] = sites
    const id = await addSchedule({ frequency: 'daily', site_ids: [gate, mill] })
    const told: string[][] = []
    for (const [day, ids] of [
      [2, [gate, mill]],
      [3, [gate]],
      [4, [gate, mill, elm]],
      [5, null],
      [6, [gate, elm]],
    ] as const) {
      await backend.sql('update scheduled_reports set site_ids = $2 where id = $1', [id, ids])
      await deliverScheduledReport(await readSchedule(id), null, Date.parse(`2018-03-0${day}T14:00Z`))
      const [mail] = await readMails()
      told.push(
        [...(mail?.text ?? '').replace(/.* no report yet.*/g, '').matchAll(/Mar (\d), .*, (.+)$/gm)].map(
          ([, date, site]) => `${site} ${date}`,
        ),
      )
    }
    expect(told).toEqual([
      ['Gate 1', 'Mill 1'],
      ['Gate 2'],
      ['Elm Court 1', 'Mill 2', 'Elm Court 2', 'Gate 3', 'Mill 3', 'Elm Court 3'],
      ['Mill 4', 'Elm Court 4'],
      ['Gate 4', 'Gate 5', 'Elm Court 5'],
    ])
    await backend.sql('delete from sites where id = any ($1)', [sites])
  })

  it('tells of a new building from its first night, also where it was out of the first mail by a slip, and at first of the last week', async () => {
    const id = await addSchedule({ site_ids: [HILLCREST] })
    await deliverScheduledReport(await readSchedule(id), null, Date.now())
    const site = await addSite(organizationId, 'Gate Lodge')
    await backend.sql("update sites set created_at = now() - interval '10 days' where id = $1", [site])
    await backend.sql(
      `insert into shift_reports (guard_id, organization_id, site_id, site_name, status, date, shift_start_time, shift_end_time, created_at)
       select $1, $2, $3, 'Gate Lodge', 'COMPLETED', start, start, start + interval '1 hour', start + interval '1 hour'
       from (select now() - interval '9 days') night (start)`,
      [SAMUEL, organizationId, site],
    )
    await backend.sql('update scheduled_reports set site_ids = $2 where id = $1', [id, [HILLCREST, site]])
    await deliverScheduledReport(await readSchedule(id), null, Date.now() + 7 * 86_400_000)
    expect((await readMails())[0]?.text).toContain('Gate Lodge: Shifts 1, Hours 1')
    // Its own report is set up some days after what has happened there.
    for (const [days, shifts] of [
      [6, 1],
      [9, 0],
    ]) {
      await backend.sql('update shift_reports set first_date = current_date - $2::integer where site_id = $1', [
        site,
        days,
      ])
      const first = await addSchedule({ frequency: 'daily', site_ids: [site], recipients: ['insurer@mill.test'] })
      await deliverScheduledReport(await readSchedule(first), null, Date.now())
      expect((await readLog(first)).metrics_snapshot).toMatchObject({ shifts })
    }
    await backend.sql('delete from sites where id = $1', [site])
  })

  it('tells the right client what earlier mails have left out for one who was entered by mistake, and nothing twice', async () => {
    const site = await addSite(organizationId, 'Fish Market')
    await backend.sql("update sites set created_at = '2017-01-01' where id = $1", [site])
    for (const [days, client_name] of [
      [12, 'A Slip'],
      [5, 'Mill'],
    ] as const) {
      await admin.from('sites').update({ client_name }).eq('id', site).throwOnError()
      const shift = await addShift(await findPerson('officer'), Date.now() - days * 86_400_000, site)
      await backend.sql(
        `insert into shift_reports (guard_id, organization_id, shift_id, site_id, status, date, shift_start_time, shift_end_time)
         select user_id, organization_id, id, site_id, 'COMPLETED', start_time, start_time, start_time + interval '1 hour'
         from shifts where id = $1`,
        [shift],
      )
    }
    const tell = async (id: string, day: number) => {
      await deliverScheduledReport(await readSchedule(id), null, Date.now() + day * 86_400_000)
      return (await readLog(id)).metrics_snapshot
    }
    const schedule = { frequency: 'daily', site_ids: [site], recipients: ['client@mill.test'] }
    const own = await addSchedule(schedule)
    // It was there in another season, too.
    const told_sites = { [site]: { since: '2025-01-01', day: '2025-02-01', at: '2025-02-02T15:00Z' } }
    const joined = await addSchedule({
      ...schedule,
      site_ids: [HILLCREST],
      recipients: ['owner@mill.test'],
      told_sites,
    })
    await tell(joined, 0)
    expect(await tell(own, 0)).toMatchObject({ shifts: 1 })
    const since = new Date(Date.now() - 15 * 86_400_000).toISOString().slice(0, 10)
    await admin.rpc('give_shifts_to_client', { p_site_id: site, p_since: since }).throwOnError()
    await backend.sql('update scheduled_reports set site_ids = $2 where id = $1', [joined, [HILLCREST, site]])
    expect([await tell(own, 1), await tell(joined, 1)]).toMatchObject([{ shifts: 1 }, { shifts: 2 }])
    const mayHaveBeenTold = 'Shifts whose client was put right since may have been told before.'
    expect((await readMails())[0]?.text).not.toContain(mayHaveBeenTold)
    for (const client_name of ['A Slip', 'Mill']) {
      await admin.from('sites').update({ client_name }).eq('id', site).throwOnError()
      await admin.rpc('give_shifts_to_client', { p_site_id: site, p_since: since }).throwOnError()
    }
    await backend.sql("update shift_reports set given_at = now() + interval '2 days' where site_id = $1", [site])
    await tell(own, 3)
    expect((await readMails())[0]?.text).toContain(mayHaveBeenTold)
    await backend.sql('delete from sites where id = $1', [site])
  })

  it.each(['before', 'after'])(
    'tells a site that joins %s its own report is deleted on from there, and its later corrections',
    async (order) => {
      const site = await addSite(organizationId, 'Gate Lodge')
      await backend.sql("update sites set created_at = now() - interval '2 days' where id = $1", [site])
      const report = { frequency: 'daily', site_ids: [site] }
      const common = await addSchedule({ ...report, site_ids: [HILLCREST] })
      const insurers = await addSchedule({ ...report, site_ids: [HILLCREST], recipients: ['insurer@mill.test'] })
      const own = await addSchedule(report)
      const tell = async (id: string, day: number) => {
        await deliverScheduledReport(await readSchedule(id), null, Date.now() + day * 86_400_000)
        return (await readLog(id)).metrics_snapshot
      }
      await Promise.all([tell(common, -1), tell(insurers, -1)])
      await backend.sql(
        `insert into shift_reports (guard_id, organization_id, site_id, site_name, status, date, shift_start_time, shift_end_time, created_at)
       select $1, $2, $3, 'Gate Lodge', 'COMPLETED', start, start, start + interval '1 hour', start + interval '1 hour'
       from (select now() - interval '1 day') night (start)`,
        [SAMUEL, organizationId, site],
      )
      expect(await tell(own, 0)).toMatchObject({ shifts: 1 })
      const steps = [
        () => backend.sql('update scheduled_reports set site_ids = $1 where id <> $2', [[HILLCREST, site], own]),
        () => backend.sql('delete from scheduled_reports where id = $1', [own]),
      ]
      for (const step of order === 'before' ? steps : steps.reverse()) await step()
      await backend.sql(
        "update shift_reports set shift_end_time = shift_end_time + interval '1 hour' where site_id = $1",
        [site],
      )
      expect(await tell(common, 1)).toMatchObject({ shifts: 0 })
      expect((await readMails())[0]?.text).toContain('Corrected since the last report')
      expect(await tell(insurers, 1)).toMatchObject({ shifts: 1 })
      const again = await addSchedule(report)
      await backend.sql('update scheduled_reports set site_ids = $2 where id = $1', [common, [HILLCREST]])
      expect(await tell(again, 2), 'in a report of its own again').toMatchObject({ shifts: 0 })
      await backend.sql("update shift_reports set created_at = now() + interval '1.5 days' where site_id = $1", [site])
      await backend.sql('update scheduled_reports set site_ids = $2 where id = $1', [common, [HILLCREST, site]])
      expect(await tell(common, 3), 'and back').toMatchObject({ shifts: 0 })
      expect(await tell(await addSchedule({ ...report, frequency: 'monthly' }), 40)).toMatchObject({ shifts: 1 })
      await backend.sql('delete from sites where id = $1', [site])
    },
  )

  it.each([
    ['is deleted, and set up again', 'delete from scheduled_reports where id = $1'],
    [
      'goes to a colleague, and its reader gets an own one',
      "update scheduled_reports set recipients = '{other@mill.test}' where id = $1",
    ],
  ])('goes on where it stopped when it %s weeks later', async (_, change) => {
    const site = await addSite(organizationId, 'Gate Lodge')
    await backend.sql("update sites set created_at = now() - interval '30 days' where id = $1", [site])
    const report = { frequency: 'daily', site_ids: [site] }
    const old = await addSchedule(report)
    await deliverScheduledReport(await readSchedule(old), null, Date.now() - 12 * 86_400_000)
    await backend.sql(change, [old])
    await backend.sql(
      `insert into shift_reports (guard_id, organization_id, site_id, site_name, status, date, shift_start_time, shift_end_time, created_at)
       select $1, $2, $3, 'Gate Lodge', 'COMPLETED', start, start, start + interval '1 hour', start + interval '1 hour'
       from unnest(array[now() - interval '15 days', now() - interval '10 days', now() - interval '2 days']) night (start)`,
      [SAMUEL, organizationId, site],
    )
    const again = await addSchedule(report)
    await deliverScheduledReport(await readSchedule(again), null, Date.now())
    expect((await readLog(again)).metrics_snapshot).toMatchObject({ shifts: 2 })
    await backend.sql('delete from sites where id = $1', [site])
  })

  it.each([
    ['is new', 'daily'],
    ['stays alone', 'daily'],
    ['stays alone', 'weekly'],
  ])('tells its whole week where it %s beside a %s one for the same people', async (change, frequency) => {
    const site = await addSite(organizationId, 'Gate Lodge')
    await backend.sql("update sites set created_at = now() - interval '90 days' where id = $1", [site])
    await backend.sql(
      `insert into shift_reports (guard_id, organization_id, site_id, site_name, status, date, shift_start_time, shift_end_time, created_at)
       select $1, $2, $3, 'Gate Lodge', 'COMPLETED', start, start, start + interval '1 hour', start + interval '1 hour'
       from generate_series(now() - interval '146 hours', now() - interval '2 hours', '1 day') night (start)`,
      [SAMUEL, organizationId, site],
    )
    const tell = async (id: string, day: number) => {
      await deliverScheduledReport(await readSchedule(id), null, Date.now() + day * 86_400_000)
      return (await readLog(id)).metrics_snapshot
    }
    const former = change === 'is new' ? null : await addSchedule({ site_ids: [site] })
    if (former) await tell(former, -7)
    const other = await addSchedule({ frequency, site_ids: [site] })
    await tell(other, -2)
    const weekly = former ?? (await addSchedule({ site_ids: [site] }))
    if (former) await backend.sql('delete from scheduled_reports where id = $1', [other])
    expect(await tell(weekly, 1)).toMatchObject({ shifts: 7 })
    await backend.sql('delete from shift_reports where site_id = $1', [site])
    await backend.sql('delete from sites where id = $1', [site])
  })

  it('corrects what it has told of a site, also from before it had all sites', () => {
    const [chosen, all] = [
      { since: '2018-03-01', day: '2018-03-09', at: '2018-03-10T14:00Z' },
      { since: '2018-03-10', day: '2018-03-11', at: '2018-03-12T14:00Z' },
    ]
    const schedule = { told_sites: { gate: chosen, '': all } } as never
    expect(findToldSite(schedule, 'gate', all)).toEqual({ ...all, since: chosen.since })
    expect(findToldSite(schedule, 'mill', all)).toEqual(all)
  })

  it('tells in the morning of what began after midnight, once', async () => {
    const guard = await findPerson('otherOfficer')
    await backend.sql(
      `insert into shift_reports (guard_id, organization_id, status, date, shift_start_time, shift_end_time, created_at)
       values ($1, $2, 'COMPLETED', '2019-06-03', '2019-06-03T07:00Z', '2019-06-03T13:00Z', '2019-06-03T13:00Z')`,
      [guard.id, organizationId],
    )
    const id = await addSchedule({ frequency: 'daily', guard_ids: [guard.id] })
    const tell = async (due: string) => {
      await deliverScheduledReport(await readSchedule(id), null, Date.parse(due))
      return (await readLog(id)).metrics_snapshot
    }
    expect(await tell('2019-06-03T15:00Z')).toMatchObject({ shifts: 1 })
    expect(await tell('2019-06-04T15:00Z')).toMatchObject({ shifts: 0 })
  })

  it('tells a shift once when a correction moves its start over the midnight between two weeks', async () => {
    const guard = await findPerson('otherOfficer')
    const [sunday, monday] = ['2022-01-02', '2022-01-03']
    for (const [date, start] of [
      [sunday, '23:57'],
      [monday, '00:02'],
    ]) {
      const values = [guard.id, organizationId, date, `${date} ${start} ${LOS_ANGELES}`]
      const recorded = "timestamptz '2022-01-03T15:00Z'"
      await backend.sql(
        `insert into time_logs (user_id, organization_id, date, start_time, end_time, created_at)
         values ($1, $2, $3, $4, ${recorded}, ${recorded})`,
        values,
      )
      await backend.sql(
        `insert into shift_reports (
           guard_id, organization_id, status, date, shift_start_time, shift_end_time, created_at
         ) values ($1, $2, 'COMPLETED', $3, $4, ${recorded}, ${recorded})`,
        values,
      )
    }
    const reports = ['shift_summary', 'payroll_report']
    const ids = await Promise.all(reports.map((report_type) => addSchedule({ report_type, guard_ids: [guard.id] })))
    const tell = async (due: string) => {
      const counts: unknown[] = []
      for (const id of ids) {
        await deliverScheduledReport(await readSchedule(id), null, Date.parse(due))
        counts.push((await readLog(id)).metrics_snapshot)
      }
      return counts
    }
    expect(await tell('2022-01-03T16:00Z')).toMatchObject([{ shifts: 1 }, { shifts: 1 }])
    for (const table of ['time_logs', 'shift_reports']) {
      const correct = `update ${table} set date = case date when $1 then $2::date else $1 end where date in ($1, $2)`
      await backend.sql(correct, [sunday, monday])
    }
    expect(await tell('2022-01-10T16:00Z')).toMatchObject([{ shifts: 1 }, { shifts: 1 }])
  })

  it('tells the hours of a site that joins a payroll after its mail, unless another payroll has told them', async () => {
    const [first, second, third] = await backend.sql('select id from sites where organization_id = $1 order by name', [
      organizationId,
    ])
    const guard = await findPerson('officer')
    await backend.sql('delete from shifts where user_id = $1', [guard.id])
    await backend.sql('delete from time_logs where user_id = $1', [guard.id])
    for (const [index, site] of [first, second, third].entries()) {
      const hours = `timestamptz '2022-05-0${index + 3}T16:00Z'`
      await backend.sql(
        `with shift as (
           insert into shifts (user_id, organization_id, site_id, status, start_time, end_time, created_at)
           values ($1, $2, $3, 'COMPLETED', ${hours}, ${hours} + interval '1 hour', ${hours}) returning id
         )
         insert into time_logs (user_id, organization_id, date, start_time, end_time, created_at, shift_id)
         select $1, $2, ${hours}, ${hours}, ${hours} + interval '1 hour', ${hours} + interval '1 hour', id from shift`,
        [guard.id, organizationId, site?.id],
      )
    }
    const addPayroll = (site_ids: unknown[]) => addSchedule({ report_type: 'payroll_report', day_of_week: 1, site_ids })
    const [payroll, other] = [await addPayroll([first?.id]), await addPayroll([third?.id])]
    const tell = async (id: string, day: string) => {
      await deliverScheduledReport(await readSchedule(id), null, Date.parse(`2022-05-${day}T16:00Z`))
      return (await readLog(id)).metrics_snapshot
    }
    expect([await tell(payroll, '09'), await tell(other, '09')]).toMatchObject([{ shifts: 1 }, { shifts: 1 }])
    const overview = await addSchedule({ report_type: 'payroll_report' })
    expect(await tell(overview, '10'), 'beside them').toMatchObject({ shifts: 3 })
    await backend.sql('update scheduled_reports set site_ids = $2 where id = $1', [
      payroll,
      [first?.id, second?.id, third?.id],
    ])
    expect(await tell(payroll, '16')).toMatchObject({ shifts: 1, hours: 1 })
    expect(await tell(payroll, '23')).toMatchObject({ shifts: 0 })
    expect((await readMails())[0]?.text, 'not what the other one has told').toContain(
      '2 hours of earlier reports still wait',
    )

    // Two sites are out of it by a slip, and another payroll tells the hours at one of them.
    const sites = [first?.id, second?.id, third?.id]
    await backend.sql(
      `update time_logs set start_time = start_time + interval '21 days', end_time = end_time + interval '21 days',
         first_date = '2022-05-24', told_by = '{}', created_at = '2022-05-25', updated_at = '2022-05-25' where user_id = $1`,
      [guard.id],
    )
    await backend.sql('update scheduled_reports set site_ids = $2 where id = $1', [payroll, [first?.id]])
    expect([await tell(payroll, '30'), await tell(other, '30')]).toMatchObject([{ shifts: 1 }, { shifts: 1 }])
    await backend.sql('update scheduled_reports set site_ids = $2 where id = $1', [payroll, sites])
    expect(await tell(payroll, '31')).toMatchObject({ shifts: 2 })
    // The one that it had told before, and none of the new ones.
    expect((await readMails())[0]?.text).toContain('1 hour of earlier reports still wait')
    await backend.sql('update scheduled_reports set site_ids = $2 where id = $1', [other, [first?.id]])
    await tell(other, '31')
    expect((await readMails())[0]?.text, 'also of a site that has left it').toContain(
      '1 hour of earlier reports still wait',
    )
  })

  it('tells each hour once where a site goes to payers with other pay days', async () => {
    const [site, elsewhere] = [await addSite(organizationId, 'Quarry'), await addSite(organizationId, 'Mine')]
    const guard = await findPerson('officer')
    await backend.sql(
      `with shift as (
         insert into shifts (user_id, organization_id, site_id, status, start_time, end_time, created_at)
         select $1, $2, $3, 'COMPLETED', day, day + interval '1 hour', day
         from generate_series(timestamptz '2023-05-01T16:00Z', '2023-05-10T16:00Z', '1 day') day returning *
       )
       insert into time_logs (user_id, organization_id, date, start_time, end_time, created_at, shift_id)
       select $1, $2, start_time, start_time, end_time, end_time, id from shift`,
      [guard.id, organizationId, site],
    )
    const owners = await addSchedule({ report_type: 'payroll_report' })
    await deliverScheduledReport(await readSchedule(owners), null, Date.parse('2023-05-04T18:00Z'))
    let last: string | undefined
    const payers: string[] = []
    const told: unknown[] = []
    for (const due of ['05', '08', '17']) {
      // The former payer keeps another site.
      await backend.sql('update scheduled_reports set site_ids = $2 where id = $1', [last, [elsewhere]])
      last = await addSchedule({ report_type: 'payroll_report', site_ids: [site] })
      payers.push(last)
      await deliverScheduledReport(await readSchedule(last), null, Date.parse(`2023-05-${due}T18:00Z`))
      told.push([...String((await readMails())[0]?.text).matchAll(/, May (\d+), /g)].map(([, day]) => Number(day)))
    }
    expect(told).toEqual([
      [1, 2, 3, 4],
      [5, 6, 7],
      [8, 9, 10],
    ])
    // The last one is given up, and the site goes back.
    const [, former = ''] = payers
    await deliverScheduledReport(await readSchedule(former), null, Date.parse('2023-05-15T18:00Z'))
    await backend.sql('delete from scheduled_reports where id = $1', [last])
    await backend.sql('update scheduled_reports set site_ids = $2 where id = $1', [former, [site]])
    await deliverScheduledReport(await readSchedule(former), null, Date.parse('2023-05-22T18:00Z'))
    expect((await readLog(former)).metrics_snapshot, 'told by the one that has ended').toMatchObject({ shifts: 0 })
    await deliverScheduledReport(await readSchedule(owners), null, Date.parse('2023-05-18T18:00Z'))
    expect((await readLog(owners)).metrics_snapshot, 'beside the payers, all').toMatchObject({ shifts: 7 })
    const overview = await addSchedule({ report_type: 'payroll_report' })
    await deliverScheduledReport(await readSchedule(overview), null, Date.parse('2023-05-24T18:00Z'))
    expect(
      (await readLog(overview)).metrics_snapshot,
      'a new one for all sites begins with its own week',
    ).toMatchObject({
      shifts: 0,
    })
    await backend.sql('delete from sites where id = any ($1)', [[site, elsewhere]])
  })

  it('tells nothing twice where a site goes to a payer by the month, who pays in its middle', async () => {
    const [site, elsewhere] = [await addSite(organizationId, 'Kiln'), await addSite(organizationId, 'Barn')]
    const guard = await findPerson('officer')
    const shift = await addShift(guard, Date.parse('2021-02-02T08:00Z'), site)
    await backend.sql("update shifts set original_site_id = site_id, status = 'COMPLETED' where id = $1", [shift])
    await backend.sql(
      `insert into time_logs (user_id, organization_id, date, start_time, end_time, created_at, shift_id)
       select user_id, organization_id, start_time, start_time, start_time + interval '1 hour', start_time + interval '1 hour', id
       from shifts where id = $1`,
      [shift],
    )
    const month = { frequency: 'monthly', day_of_month: 15, site_ids: [elsewhere] }
    const [weekly, monthly] = [
      await addSchedule({ report_type: 'payroll_report', site_ids: [site] }),
      await addSchedule({ report_type: 'payroll_report', ...month }),
    ]
    const tell = async (id: string, day: string) => {
      await deliverScheduledReport(await readSchedule(id), null, Date.parse(`2021-${day}T18:00Z`))
      return (await readLog(id)).metrics_snapshot
    }
    await tell(monthly, '01-15')
    expect(await tell(weekly, '02-08')).toMatchObject({ shifts: 1 })
    const choose = (id: string, site_ids: string[]) =>
      backend.sql('update scheduled_reports set site_ids = $2 where id = $1', [id, site_ids])
    await choose(weekly, [elsewhere])
    await choose(monthly, [site, elsewhere])
    expect([await tell(monthly, '02-15'), await tell(monthly, '03-15')]).toMatchObject([{ shifts: 0 }, { shifts: 0 }])
    await backend.sql('delete from sites where id = any ($1)', [[site, elsewhere]])
  })

  it('makes up for hours that change after the payroll has told them, once', async () => {
    const guard = await findPerson('otherOfficer')
    const DAY_MS = 86_400_000
    await backend.sql('delete from time_logs where user_id = $1', [guard.id])
    const start = Date.now() - 2 * DAY_MS
    const toHours = (hours: number) => new Date(start + hours * 3_600_000)
    const [log] = await backend.sql(
      `insert into time_logs (user_id, organization_id, date, start_time, end_time, created_at, metadata)
       values ($1, $2, $3::timestamptz, $3, $4::timestamptz, $4, '{"autoEnded": true}') returning id`,
      [guard.id, organizationId, toHours(0), toHours(1)],
    )
    // No mail has told anything of it.
    await backend.sql(
      `insert into time_logs (user_id, organization_id, date, start_time, end_time, created_at)
       values ($1, $2, $3::timestamptz, $3, $4::timestamptz, $4)`,
      [guard.id, organizationId, toHours(-240), toHours(-239)],
    )
    const id = await addSchedule({ report_type: 'payroll_report', frequency: 'daily', guard_ids: [guard.id] })
    const tell = async (due = Date.now() + 1) => {
      await deliverScheduledReport(await readSchedule(id), null, due)
      return (await readLog(id)).metrics_snapshot
    }
    // Whoever makes a report tries it at once, before its first mail.
    await deliverScheduledReport(await readSchedule(id), guard.id, start - 9 * DAY_MS)
    expect(await tell(start + DAY_MS)).toMatchObject({ shifts: 1, hours: 1 })
    expect((await readMails())[0]?.text).toContain('Ended by itself when the phone was last heard.')
    const change = (status: string, hours: number) =>
      backend.sql('update time_logs set status = $2, end_time = $3 where id = $1', [log?.id, status, toHours(hours)])
    await change('APPROVED', 1)
    await change('PENDING', 8.034)
    await backend.sql(`update time_logs set metadata = '{"endStated": true}' where id = $1`, [log?.id])
    expect(await tell()).toMatchObject({ shifts: 0, hours: 7.03, pending_hours: 7.03 })
    expect((await readMails())[0]?.text).toContain('End stated by the officer.')
    expect((await readMails())[0]?.text).toMatch(
      /Approved since the last report: 1 hour\..*Changed; an earlier report told 1 hour\./s,
    )
    expect((await readMails())[0]?.text, 'the added hours still wait').not.toContain('as earlier reports told them')
    await change('PENDING', 7.366)
    expect(await tell(), 'adds up to 7.37').toMatchObject({ shifts: 0, hours: -0.66 })
    expect((await readMails())[0]?.text, 'nobody is paid less for it').toContain(
      'No new hours were recorded. Earlier reports counted 0.66 hours too many; 0.66 hours of them only waited for approval.',
    )
    expect((await readMails())[0]?.text, 'with the change above').toContain(
      '7.03 hours of earlier reports still wait for approval, as they were told; their corrections are in the sums above.',
    )
    expect(await tell()).toMatchObject({ hours: 0 })
    expect((await readMails())[0]?.text).toMatch(/Still waiting from earlier reports\n.*: .*6\.37/is)
    const due = Date.now()
    await backend.sql("update time_logs set status = 'APPROVED' where user_id = $1", [guard.id])
    await tell(due)
    expect((await readMails())[0]?.text, 'approved while the mail was on its way').not.toContain('Approved since')
    await tell()
    expect((await readMails())[0]?.text).toContain('Approved since the last report: 6.37 hours.')
    // The officer's phone brings more: what was approved stays so.
    await change('PENDING', 9)
    expect(await tell()).toMatchObject({ hours: 1.63, pending_hours: 1.63 })
    expect((await readMails())[0]?.text).not.toContain('pproved ')
    const whole = await addSchedule({ report_type: 'payroll_report', guard_ids: [guard.id] })
    await send(whole)
    expect((await readLog(whole)).metrics_snapshot).toMatchObject({ hours: 9, pending_hours: 1.63 })
    expect((await readMails())[0]?.text).toContain('Waiting for approval: 1.63 hours.')
    await change('ADJUSTED', 8)
    expect(await tell()).toMatchObject({ hours: -1, pending_hours: 0 })
    expect((await readMails())[0]?.text).toContain(
      'Approved since the last report: 1.63 hours. These are as earlier reports told them; the 1 hour taken off since is in the sums above.',
    )
    await change('PENDING', 5)
    expect(await tell(), 'takes back no more than was too much').toMatchObject({ hours: -3, pending_hours: 0 })
    expect(await tell(Date.now() + DAY_MS)).toMatchObject({ shifts: 0, hours: 0 })
    expect((await readMails())[0]?.text).not.toContain('pproved ')
  })

  it('tells when somebody was there, so that no night without a shift reads like a quiet one', async () => {
    const guard = await findPerson('officer')
    const sites = await readRow<{ ids: string[] }>(
      `with added as (
         insert into sites (organization_id, name) values ($1, 'Strike Mill'), ($1, 'Empty Mill') returning id
       ) select array_agg(id) as ids from added`,
      [organizationId],
    )
    await backend.sql(
      `insert into shift_reports (
         guard_id, organization_id, site_id, site_name, status, date, shift_start_time, shift_end_time, created_at, compliance_score
       ) values ($1, $2, $3, 'Strike Mill', 'COMPLETED', '2018-01-02', '2018-01-02T18:00Z', '2018-01-02T23:00Z', '2018-01-02T23:00Z', 100)`,
      [guard.id, organizationId, sites.ids[0]],
    )
    for (const report_type of ['incident_report', 'compliance_report']) {
      const id = await addSchedule({ report_type, day_of_week: 1, site_ids: sites.ids, timezone: 'UTC' })
      await deliverScheduledReport(await readSchedule(id), null, Date.parse('2018-01-08T16:00Z'))
      const text = (await readMails())[0]?.text
      expect(text).toContain('Tue, Jan 2, 6:00 PM – 11:00 PM, Strike Mill')
      expect(text).toContain('Empty Mill')
    }
    await backend.sql('delete from shift_reports where site_id = any($1)', [sites.ids])
    await backend.sql('delete from sites where id = any($1)', [sites.ids])
  })

  it('tells corrected hours on request as the regular payroll did, which makes up for them in the next', async () => {
    const guard = await findPerson('otherOfficer')
    const HOUR_MS = 3_600_000
    await backend.sql('delete from time_logs where user_id = $1', [guard.id])
    // On a day that is over everywhere.
    const start = new Date(Date.now() - 54 * HOUR_MS)
    const toEnd = (hours: number) => new Date(start.getTime() + hours * HOUR_MS)
    await backend.sql(
      `insert into time_logs (user_id, organization_id, date, start_time, end_time, created_at)
       values ($1, $2, $3::timestamptz, $3, $4::timestamptz, $4)`,
      [guard.id, organizationId, start, toEnd(4)],
    )
    const id = await addSchedule({ report_type: 'payroll_report', guard_ids: [guard.id] })
    const tell = async (userId: string | null, due: number) => {
      await deliverScheduledReport(await readSchedule(id), userId, due)
      return (await readLog(id)).metrics_snapshot
    }
    expect(await tell(null, Date.now())).toMatchObject({ hours: 4 })
    await backend.sql('update time_logs set end_time = $2 where user_id = $1', [guard.id, toEnd(6)])
    expect(await tell(guard.id, Date.now() + 1)).toMatchObject({ hours: 4 })
    const nextDue = Date.now() + 168 * HOUR_MS
    expect(await tell(null, nextDue)).toMatchObject({ hours: 2 })
    expect(await tell(guard.id, nextDue + HOUR_MS), 'the same again for whoever has lost it').toMatchObject({
      hours: 2,
    })
  })

  it.each(['shift_summary', 'compliance_report', 'performance_report'])(
    'tells a client once of each correction that came after the mail: %s',
    async (report_type) => {
      const guard = await findPerson('officer')
      const HOUR_MS = 3_600_000
      await backend.sql('delete from shift_reports where guard_id = $1', [guard.id])
      const start = Date.now() - 48 * HOUR_MS
      const toHours = (hours: number) => new Date(start + hours * HOUR_MS)
      // The first is from before all mails.
      for (const offset of [-240, 0, 12]) {
        await backend.sql(
          `insert into shift_reports (
             guard_id, organization_id, site_id, status, date, shift_start_time, shift_end_time, created_at, compliance_score
           ) values ($1, $2, $3, 'COMPLETED', $4::timestamptz, $4, $5::timestamptz, $5, 33)`,
          [guard.id, organizationId, FOUNDRY_SQUARE, toHours(offset), toHours(offset + 8)],
        )
      }
      // The second was for the client before.
      await backend.sql(
        `update shifts set client_id = null, client_name = 'Old Mill Ltd' from shift_reports r
         where r.shift_id = shifts.id and r.guard_id = $1 and r.shift_start_time = $2`,
        [guard.id, toHours(12)],
      )
      const id = await addSchedule({
        ...{ report_type, frequency: 'daily', site_ids: [FOUNDRY_SQUARE], guard_ids: [guard.id] },
        recipients: ['client@mill.test', 'admin@demo.test'],
      })
      const tell = async (due = Date.now() + 1) => {
        await deliverScheduledReport(await readSchedule(id), null, due)
        const mails = (await readMails()).slice(0, 2)
        const readCorrections = (text = '') =>
          [...text.matchAll(/: (Hours .*)\n.*\n {2}Before: .*M, (.*)/g)].map(([, now, before]) => `${before} → ${now}`)
        return Object.fromEntries(mails.map(({ to, text }) => [to[0], readCorrections(text)]))
      }
      const correct = (hours: number, score: number) =>
        backend.sql(
          `update shift_reports set shift_end_time = shift_start_time + $2 * interval '1 hour', compliance_score = $3
           where guard_id = $1`,
          [guard.id, hours, score],
        )
      const twice = (text: string) => ({ 'client@mill.test': [text], 'admin@demo.test': [text, text] })
      // While the first mail is on its way.
      await correct(6, 33)
      await tell(start + 24 * HOUR_MS)
      expect((await readMails())[0]?.text).not.toMatch(/Hours 6|12 hours/)
      expect(await tell()).toEqual(twice('8 hours, compliance 33% → Hours 6, Compliance 33%'))
      // A phone that was dead for days hands in its scans, and dies again.
      await correct(6, 67)
      await backend.sql('update shifts set is_unheard = true where user_id = $1', [guard.id])
      expect(await tell()).toEqual(twice('6 hours, compliance 33% → Hours 6, Compliance 67%'))
      expect((await readMails())[0]?.text).toMatch(/Before: .*\n.*may still change/)
      // Colleagues' phones had to be heard first.
      await backend.sql("update shift_reports set rounds_remark = 'Not scanned: Roof.' where guard_id = $1", [guard.id])
      await tell()
      expect((await readMails())[0]?.text).toMatch(/\n {2}Not scanned: Roof\.\n {2}Before: /)
    },
  )

  it("adds a client's weeks up to the month, names a correction there, and no other client", async () => {
    const guard = await findPerson('officer')
    // February 2021 is four whole weeks. Each night ends after midnight.
    await backend.sql(
      `insert into shift_reports (
         guard_id, organization_id, site_id, status, date, shift_start_time, shift_end_time, created_at
       )
       select $1, $2, site, 'COMPLETED', day, begins, begins + interval '8 hours', begins + interval '8 hours'
       from generate_series(date '2021-02-01', date '2021-02-28', '1 day') day
       cross join (values ($3::uuid, time '22:00'), ($4::uuid, time '08:00')) shifts (site, start)
       cross join lateral (select (day::date + start) at time zone $5 as begins) times`,
      [guard.id, organizationId, FOUNDRY_SQUARE, HILLCREST, LOS_ANGELES],
    )
    const tell = async (id: string, due: string) => {
      await deliverScheduledReport(await readSchedule(id), null, Date.parse(due))
      return (await readLog(id)).metrics_snapshot
    }
    const schedule = { site_ids: [FOUNDRY_SQUARE], guard_ids: [guard.id] }
    const weekly = await addSchedule(schedule)
    for (const monday of ['02-08', '02-15', '02-22', '03-01']) {
      expect(await tell(weekly, `2021-${monday}T16:00Z`)).toMatchObject({ shifts: 7, hours: 56 })
    }
    const readMonth = async () =>
      tell(await addSchedule({ ...schedule, frequency: 'monthly', include_pdf: false }), '2021-03-01T16:00Z')
    expect(await readMonth()).toMatchObject({ shifts: 28, hours: 224 })

    await backend.sql(
      `update shift_reports set corrected_at = '2021-02-05', original_shift_start_time = shift_start_time,
         original_shift_end_time = shift_end_time, shift_end_time = shift_end_time - interval '2 hours'
       where guard_id = $1 and site_id = $2 and date = '2021-02-03'`,
      [guard.id, FOUNDRY_SQUARE],
    )
    await backend.sql(
      "update shift_reports set earlier_times = jsonb_set(earlier_times, '{0,until}', to_jsonb(corrected_at)) where guard_id = $1 and corrected_at = '2021-02-05'",
      [guard.id],
    )
    expect(await readMonth()).toMatchObject({ shifts: 28, hours: 222 })
    const [mail] = await readMails()
    expect(mail?.text).toMatch(
      /Feb 3, 10:00 PM – .* 4:00 AM, Foundry Square Shops\n {2}Corrected .*; before: 10 PM to 6 AM/,
    )
    expect(`${mail?.subject} ${mail?.text} ${mail?.html}`).not.toMatch(/Hillcrest/)
  })

  it('tells in the next mail which rounds were missed, where that was found out just after the first', async () => {
    const site = await addSite(organizationId, 'Pier')
    await backend.sql("insert into checkpoints (site_id, name, created_at) values ($1, 'Gate', '2020-01-01')", [site])
    await backend.sql('delete from app.unchecked_reports')
    // More watches end at eight than one run looks at before the mails.
    await backend.sql(
      `insert into shift_reports (guard_id, organization_id, site_id, status, date, shift_start_time, shift_end_time, told_entries)
       select gen_random_uuid(), $1, $2, 'COMPLETED', start, start, start + interval '8 hours', 0
       from generate_series(now() - interval '30 hours', now() - interval '29 hours 36 minutes', '1 minute') start`,
      [organizationId, site],
    )
    const id = await addSchedule({ frequency: 'daily', site_ids: [site], include_pdf: false })
    await backend.sql('update scheduled_reports set next_scheduled_at = now() where id = $1', [id])
    const runJobs = () => postFunction('run-jobs', {}, backend.serviceKey)
    const countTold = async () => (await readMails())[0]?.text?.match(/^ {2}Not scanned: /gm)?.length ?? 0
    await runJobs()
    const toldAtOnce = await countTold()
    expect(toldAtOnce).toBeLessThan(25)
    for (const _ of 'ab') await runJobs()
    await deliverScheduledReport(await readSchedule(id), null, Date.now() + 1)
    expect(await countTold()).toBe(25 - toldAtOnce)
    for (const table of ['shift_reports', 'shifts'])
      await backend.sql(`delete from ${table} where site_id = $1`, [site])
  })

  it('doubts a watch whose phone brings an incident while the mail is on its way', async () => {
    await backend.sql(
      `insert into log_entries (user_id, shift_id, type, content, audience, "timestamp")
       select guard_id, shift_id, 'INCIDENT', 'Forced door', 'both', shift_end_time - interval '1 hour' from shift_reports
       where site_id = $1 and shift_id is not null order by date desc limit 1`,
      [HILLCREST],
    )
    await deliverScheduledReport(
      await readSchedule(await addSchedule({ site_ids: [HILLCREST] })),
      null,
      Date.now() - 60_000,
    )
    const text = (await readMails())[0]?.text
    expect(text).toContain('may not have sent everything yet')
    expect(text).not.toContain('Forced door')
  })

  it('goes on where the last one by the timer ended, whatever its day is now', async () => {
    const id = await addSchedule()
    await deliverScheduledReport(await readSchedule(id), null, Date.parse('2020-03-02T16:00Z'))
    await send(id)
    await admin.from('scheduled_reports').update({ day_of_week: 4, told_day: null }).eq('id', id).throwOnError()
    await deliverScheduledReport(await readSchedule(id), null, Date.parse('2020-03-12T16:00Z'))
    expect((await readMails())[0]?.subject).toBe('Monday report: March 2 – 11, 2020')
  })

  it('tells all that a first mail told, also where that was held up for days, to whoever has lost it', async () => {
    const id = await addSchedule({ report_type: 'shift_summary', frequency: 'daily' })
    await backend.sql("update scheduled_reports set created_at = now() - interval '9 days' where id = $1", [id])
    await deliverScheduledReport(await readSchedule(id), null)
    const { metrics_snapshot } = await readLog(id)
    expect(metrics_snapshot).toMatchObject({ shifts: expect.any(Number) })
    await deliverScheduledReport(await readSchedule(id), (await findPerson('admin')).id)
    expect((await readLog(id)).metrics_snapshot).toEqual(metrics_snapshot)
  })

  it("says which of the night's shifts it cannot tell yet, not that the next day's have begun", async () => {
    const guard = await findPerson('otherOfficer')
    await backend.sql(
      `insert into shifts (user_id, organization_id, site_id, status, start_time, end_time)
       select $1, $2, $3, status, start_time::timestamp at time zone $4, end_time::timestamp at time zone $4
       from (values
         ('ACTIVE', '2017-05-01 23:00', null),
         ('COMPLETED', '2017-05-02 00:02', '2017-05-02 07:59'),
         ('COMPLETED', '2017-05-02 07:36', '2017-05-02 19:00')
       ) shifts (status, start_time, end_time)`,
      [guard.id, organizationId, HILLCREST, LOS_ANGELES],
    )
    // The last one comes after the first mail.
    await backend.sql(
      `insert into log_entries (user_id, shift_id, type, content, severity, audience, "timestamp", created_at)
       select user_id, id, 'INCIDENT', 'Fire', severity, audience, start_time + hours, start_time + hours
       from shifts, (values
         ('HIGH', 'both', interval '1 hour'),
         ('LOW', 'both', '2 hours'),
         ('CRITICAL', 'internal', '3 hours'),
         ('CRITICAL', 'both', '10 hours')
       ) incidents (severity, audience, hours)
       where user_id = $1 and status = 'ACTIVE' and start_time < '2017-05-03'`,
      [guard.id],
    )
    // One belongs to the incident, one is for colleagues, and one is about something else.
    await backend.sql(
      `insert into log_entries (user_id, shift_id, type, content, audience, "timestamp")
       select user_id, shift_id, kind, note, notes.audience, "timestamp" + delay
       from log_entries, (values
         ('OBSERVATION', '[Note] False alarm.', 'both', interval '5 minutes'),
         ('OBSERVATION', 'Key in box 3', 'internal', '6 minutes'),
         ('SYSTEM', E'Manual Location Check-In\\nNotes: Only steam.', 'both', '7 minutes'),
         ('SYSTEM', 'Manual Location Check-In', 'both', '8 minutes'),
         ('IMAGE', 'Image Uploaded: "The kettle"', 'both', '9 minutes'),
         ('OBSERVATION', 'All quiet', 'both', '241 minutes')
       ) notes (kind, note, audience, delay)
       where user_id = $1 and severity = 'HIGH' and content = 'Fire'`,
      [guard.id],
    )
    // By the colleague there, who saw it out.
    await backend.sql('update log_entries set site_id = $2 where user_id = $1 and shift_id is not null', [
      guard.id,
      HILLCREST,
    ])
    await backend.sql(
      `insert into log_entries (user_id, organization_id, site_id, type, content, audience, "timestamp")
       select $2, organization_id, site_id, 'OBSERVATION', 'The guest has paid.', 'both', "timestamp" + interval '1 minute'
       from log_entries where user_id = $1 and content = 'Image Uploaded: "The kettle"'`,
      [guard.id, (await findPerson('otherAdmin')).id],
    )
    const id = await addSchedule({ frequency: 'daily', guard_ids: [guard.id], report_type: 'incident_report' })
    await deliverScheduledReport(await readSchedule(id), null, Date.parse('2017-05-02T15:00Z'))
    expect((await readMails())[0]?.text).toContain(
      '1 shift was still under way, with 2 incidents so far, 1 of high or critical severity, and will be in a later mail. 1 shift had no report yet and will be in a later mail. No incidents were reported in finished shifts.',
    )
    const soFar =
      /with 2 incidents so far(.*\n)+In unfinished shifts\n(.*\n){0,6}.*Fire\n *Later notes: False alarm\. · Only steam\. · The kettle · The guest has paid\.\n/
    for (const report_type of ['incident_report', 'shift_summary', 'compliance_report', 'performance_report']) {
      const other = await addSchedule({ frequency: 'daily', guard_ids: [guard.id], report_type })
      await deliverScheduledReport(await readSchedule(other), null, Date.parse('2017-05-02T15:00Z'))
      expect((await readMails())[0]?.text).toMatch(soFar)
    }
    await backend.sql('update shifts set checkpoints = $2 where user_id = $1', [guard.id, HOURLY_ROUNDS])
    await backend.sql('delete from guards where user_id = $1', [guard.id])
    await backend.sql(
      `insert into guards (user_id, organization_id, status, shift_id, updated_at)
       select user_id, organization_id, 'ON_PATROL', id, start_time + interval '90 minutes' from shifts
       where user_id = $1 and status = 'ACTIVE' and start_time < '2017-05-03'`,
      [guard.id],
    )
    await backend.sql('update guards set organization_id = $2 where user_id = $1', [guard.id, organizationId])
    // What the morning's relief has reported by now is told, too.
    await backend.sql(
      `insert into log_entries (user_id, shift_id, type, content, severity, audience, "timestamp", created_at)
       select user_id, id, 'INCIDENT', 'Theft', 'HIGH', 'both', at, at
       from shifts cross join lateral (select start_time + interval '5 minutes' as at) incident
       where user_id = $1 and end_time = '2017-05-02 19:00'::timestamp at time zone $2`,
      [guard.id, LOS_ANGELES],
    )
    const other = await addSchedule({ frequency: 'daily', guard_ids: [guard.id], report_type: 'incident_report' })
    await deliverScheduledReport(await readSchedule(other), null, Date.parse('2017-05-02T15:00Z'))
    expect((await readMails())[0]?.text).toMatch(/^2 shifts were still under way, with 3 incidents so far/m)
    expect((await readMails())[0]?.text).toMatch(/still under way, .*\n.*phone has not been heard since .* 12:30 AM\./)
    // In the evening, readers know of the day's shift, too.
    await deliverScheduledReport(await readSchedule(id), null, Date.parse('2017-05-03T01:00Z'))
    expect((await readMails())[0]?.text).toContain(
      '2 shifts were still under way, with 4 incidents so far, 3 of high or critical severity, and will',
    )
    const payroll = await addSchedule({ frequency: 'daily', guard_ids: [guard.id], report_type: 'payroll_report' })
    await deliverScheduledReport(await readSchedule(payroll), null, Date.parse('2017-05-02T15:00Z'))
    expect((await readMails())[0]?.text).toContain(
      'No hours were recorded in this period. 1 shift was still under way and will be in a later mail. 1 shift had no report yet and will be in a later mail.',
    )
  })

  it("names a visit of the early morning whose phone is silent, not the relief's watch", async () => {
    const guard = await findPerson('otherOfficer')
    const schedule = { frequency: 'daily', guard_ids: [guard.id], report_type: 'incident_report' }
    const watch = await readRow<{ id: string }>(
      `insert into shifts (user_id, organization_id, site_id, status, start_time)
       values ($1, $2, $3, 'ACTIVE', '2015-05-02T12:10Z') returning id`,
      [guard.id, organizationId, HILLCREST],
    )
    await backend.sql('update shifts set checkpoints = $2 where id = $1', [watch.id, HOURLY_ROUNDS])
    for (const [heard, told] of [
      ['2015-05-02T14:50Z', /^(?!.*still under way)/s],
      ['2015-05-02T12:14Z', /phone has not been heard since .* 5:14 AM/],
    ] as const) {
      await backend.sql('delete from guards where user_id = $1', [guard.id])
      await backend.sql("insert into guards (user_id, status, shift_id, updated_at) values ($1, 'ON_PATROL', $2, $3)", [
        guard.id,
        watch.id,
        heard,
      ])
      await backend.sql('update guards set organization_id = $2 where user_id = $1', [guard.id, organizationId])
      const id = await addSchedule(schedule)
      await deliverScheduledReport(await readSchedule(id), null, Date.parse('2015-05-02T15:00Z'))
      expect((await readMails())[0]?.text).toMatch(told)
    }
    await backend.sql('delete from shifts where id = $1', [watch.id])
  })

  it.each([
    ['behind a desk without rounds', null, false],
    ['at a gate that is visited every four hours', 240, false],
    ['of an officer who walks every hour', 60, true],
  ])('tells of a phone that has been silent for three hours %s: %s, %s', async (_, cadence, isTold) => {
    const guard = await findPerson('otherOfficer')
    const site = await addSite(organizationId, 'Lobby')
    if (cadence) {
      await backend.sql(
        `insert into checkpoints (site_id, name, type, required_cadence_min, created_at)
         values ($1, 'Gate', 'QR', $2, '2014-05-01')`,
        [site, cadence],
      )
    }
    const watch = await readRow<{ id: string }>(
      `insert into shifts (user_id, organization_id, site_id, status, start_time)
       values ($1, $2, $3, 'ACTIVE', '2014-05-02T03:00Z') returning id`,
      [guard.id, organizationId, site],
    )
    await backend.sql('delete from guards where user_id = $1', [guard.id])
    await backend.sql(
      "insert into guards (user_id, status, shift_id, updated_at) values ($1, 'ON_PATROL', $2, '2014-05-02T12:00Z')",
      [guard.id, watch.id],
    )
    await backend.sql('update guards set organization_id = $2 where user_id = $1', [guard.id, organizationId])
    const id = await addSchedule({ frequency: 'daily', site_ids: [site] })
    await deliverScheduledReport(await readSchedule(id), null, Date.parse('2014-05-02T15:00Z'))
    const [mail] = await readMails()
    expect(mail?.text).toContain('still under way, Lobby')
    expect(mail?.text?.includes('phone has not been heard since')).toBe(isTold)
    await backend.sql('delete from shifts where id = $1', [watch.id])
  })

  it('says of an incident from a dead phone that an earlier mail has told the shift without it', async () => {
    const guard = await findPerson('otherOfficer')
    const shift = await readRow<{ id: string }>(
      `insert into shifts (user_id, organization_id, site_id, status, start_time, end_time)
       values ($1, $2, $3, 'COMPLETED', '2016-05-02T05:00Z', '2016-05-02T13:00Z') returning id`,
      [guard.id, organizationId, HILLCREST],
    )
    await backend.sql(
      `insert into shift_reports (guard_id, organization_id, shift_id, status, date, shift_start_time, shift_end_time, created_at)
       select user_id, organization_id, id, 'COMPLETED', start_time, start_time, end_time, end_time from shifts where id = $1`,
      [shift.id],
    )
    await backend.sql(
      `insert into log_entries (user_id, shift_id, type, content, audience, "timestamp", created_at)
       values ($1, $2, 'INCIDENT', 'Fire', 'both', '2016-05-02T09:00Z', '2016-05-02T21:00Z')`,
      [guard.id, shift.id],
    )
    const id = await addSchedule({ frequency: 'daily', guard_ids: [guard.id] })
    const tell = async (due: string) => {
      await deliverScheduledReport(await readSchedule(id), null, Date.parse(due))
      return (await readMails())[0]?.text
    }
    expect(await tell('2016-05-02T15:00Z')).toContain('No incidents')
    const text = await tell('2016-05-03T15:00Z')
    expect(text).toContain('1 incident was reported. This includes 1 of earlier shifts')
    expect(text).toContain('Came in after an earlier report')
  })

  it('tells an agency nothing of the others', async () => {
    const agency = await readRow("insert into organizations (name) values ('New Agency') returning id")
    for (const type of ['shift_summary', 'payroll_report']) {
      const schedule = await readRow(
        `insert into scheduled_reports (organization_id, name, report_type, frequency, recipients)
         values ($1, 'All', $2, 'weekly', '{client@mill.test}') returning *`,
        [agency.id, type],
      )
      await deliverScheduledReport(schedule as never, null)
      const { metrics_snapshot } = await readLog(String(schedule.id))
      expect(Object.values(metrics_snapshot as object).filter(Boolean)).toEqual([])
    }
  })

  it('leaves its trace when it is stopped in the middle', async () => {
    const id = await addSchedule()
    const schedule = await readRow('select * from scheduled_reports where id = $1', [id])
    let trace: unknown
    interceptRequests(({ url }) => {
      if (url.pathname.endsWith('/shift_reports')) trace = readLog(id)
      return undefined
    })
    await deliverScheduledReport(schedule as never, null)
    expect(await trace).toMatchObject({ status: 'failed', error_message: expect.stringContaining('broke off') })
    expect(await backend.sql('select from scheduled_report_logs where scheduled_report_id = $1', [id])).toHaveLength(1)
  })

  it('goes out without its PDF where that takes longer than the platform allows', async () => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    let runJobs: (request: Request) => Promise<Response> = async () => Response.error()
    const serve = (handler: typeof runJobs) => {
      runJobs = handler
    }
    vi.stubGlobal('Deno', { ...Deno, serve })
    await import('../functions/run-jobs/index.ts')
    // It stops all calls of the same function at once: one of the jobs' own would never go on.
    interceptRequests(({ url, body }) => {
      if (!url.pathname.includes('/run-') || !JSON.parse(String(body)).report?.include_pdf) return undefined
      return url.pathname.endsWith('/run-jobs') ? new Response(new ReadableStream()) : new Response('', { status: 546 })
    })
    const id = await addSchedule({ name: 'Long' })
    await backend.sql('update scheduled_reports set next_scheduled_at = now() where id = $1', [id])
    const headers = { authorization: `Bearer ${backend.serviceKey}` }
    const request = new Request('https://functions.test', { method: 'POST', headers, body: '{}' })
    expect(await (await runJobs(request)).json()).toMatchObject({ sent_reports: 1 })
    const [mail] = await readMails()
    expect([mail?.subject, mail?.attachments]).toEqual([expect.stringMatching(/^Long: /), undefined])
  })

  it('is tried again soon where the platform breaks its call twice', async () => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    let runJobs: (request: Request) => Promise<Response> = async () => Response.error()
    const serve = (handler: typeof runJobs) => {
      runJobs = handler
    }
    vi.stubGlobal('Deno', { ...Deno, serve })
    vi.resetModules()
    await import('../functions/run-jobs/index.ts')
    const run = async () => {
      const headers = { authorization: `Bearer ${backend.serviceKey}` }
      const request = new Request('https://functions.test', { method: 'POST', headers, body: '{}' })
      return (await (await runJobs(request)).json()).sent_reports
    }
    const id = await addSchedule({ name: 'Weekly hours', report_type: 'payroll_report' })
    await backend.sql('update scheduled_reports set next_scheduled_at = now() where id = $1', [id])
    interceptRequests(({ url, body }) =>
      url.pathname.endsWith('/run-task') && JSON.parse(String(body)).report
        ? new Response('', { status: 503 })
        : undefined,
    )
    expect(await run()).toBe(0)
    interceptRequests(null)
    await backend.sql('update scheduled_reports set retry_at = now() where id = $1 and retry_at is not null', [id])
    expect(await run()).toBe(1)
    expect((await readMails())[0]?.subject).toMatch(/^Weekly hours: /)
  })

  it('leaves nobody out silently when there are more hours than one answer holds', async () => {
    const rows = Array.from({ length: 50_000 }, () => ({}))
    interceptRequests(({ url }) => (url.pathname.endsWith('/time_logs') ? Response.json(rows) : undefined))
    const schedule = await readSchedule(await addSchedule({ report_type: 'payroll_report' }))
    expect(await deliverScheduledReport(schedule, null)).toMatchObject({
      status: 'failed',
      error: expect.stringMatching(/^There is too much for one report/),
    })
  })

  it('waits for a busy mail service', async () => {
    Object.assign(settings, { RESEND_API_KEY: 'key', MAIL_FROM: 'desk@demo.test' })
    const schedule = await readRow('select * from scheduled_reports where id = $1', [await addSchedule()])
    let calls = 0
    interceptRequests(({ url }) => {
      if (url.host !== 'api.resend.com') return undefined
      return ++calls === 1
        ? new Response('', { status: 429, headers: { 'retry-after': '0.01' } })
        : Response.json({ id: 'mail-1' })
    })
    expect(await deliverScheduledReport(schedule as never, null)).toMatchObject({ status: 'success' })
    expect(calls).toBe(2)
  })

  it('is tried again for a day where the mail service fails, reaches nobody twice, and then is given up', async () => {
    vi.spyOn(console, 'error').mockImplementation(() => {})
    Object.assign(settings, { RESEND_API_KEY: 'key', MAIL_FROM: 'desk@demo.test' })
    const reached: string[] = []
    let brokenFor = 'two'
    interceptRequests(({ url, body }) => {
      if (url.host !== 'api.resend.com') return undefined
      const [to] = JSON.parse(String(body)).to
      if (to.startsWith(brokenFor)) return new Response('', { status: 503 })
      reached.push(to)
      return Response.json({ id: 'mail' })
    })
    const id = await addSchedule({ recipients: ['one@mill.test', 'two@mill.test'] })
    const change = (values: string) => backend.sql(`update scheduled_reports set ${values} where id = $1`, [id])
    const runJobs = async () => {
      const [due] = await backend.sql('select * from claim_due_reports()')
      return due && (await deliverScheduledReport(due as never, null, Date.parse(String(due.next_scheduled_at)))).status
    }
    await change("next_scheduled_at = now() - interval '1 minute'")
    expect([await runJobs(), await runJobs()]).toEqual(['partial', undefined])
    brokenFor = 'nobody'
    await change('retry_at = now()')
    expect([await runJobs(), await runJobs()]).toEqual(['success', undefined])
    expect(reached).toEqual(['one@mill.test', 'two@mill.test'])

    brokenFor = ''
    await change("next_scheduled_at = now() - interval '25 hours'")
    expect([await runJobs(), await runJobs()]).toEqual(['failed', undefined])
    expect(await readRow('select failure, retry_at, send_count from scheduled_reports where id = $1', [id])).toEqual({
      failure: expect.stringContaining('could not be delivered to one@mill.test, two@mill.test. The email could not'),
      ...{ retry_at: null, send_count: 1 },
    })
    expect(await backend.sql("select details from admin_alerts where type = 'REPORT_UNDELIVERED'")).toEqual([
      { details: expect.stringContaining('could not be delivered to one@mill.test, two@mill.test. Check') },
    ])
  })
})

it.each([
  // In the evening, it tells the shifts of its own day, too.
  ['daily', LOS_ANGELES, '2026-03-03T06:00Z', 'March 1 – 2, 2026', '2026-03-01T08:00Z', '2026-03-03T06:00Z'],
  ['weekly', LOS_ANGELES, '2026-03-09T15:00Z', 'March 2 – 8, 2026', '2026-03-02T08:00Z', '2026-03-09T07:00Z'],
  ['monthly', 'UTC', '2026-01-15T08:00Z', 'December 2025', '2025-12-01T00:00Z', '2026-01-01T00:00Z'],
  ['daily', 'Pacific/Auckland', '2026-06-01T12:30Z', 'Monday, June 1, 2026', '2026-05-31T12:00Z', '2026-06-01T12:00Z'],
] as const)('A %s report in %s covers whole days of its zone', (frequency, zone, now, label, start, end) => {
  const period = findReportPeriod(frequency, zone, Date.parse(now))
  expect(period).toMatchObject({ label, start: new Date(start), end: new Date(end) })
})

it.each([
  ['daily', '2026-03-08', '2026-03-10T15:00Z', 'Monday, March 9, 2026'],
  ['daily', '2026-02-28', '2026-04-01T15:00Z', 'March 2026'],
  ['weekly', '2026-03-01', '2026-03-12T15:00Z', 'March 2 – 11, 2026'],
  ['monthly', '2026-03-08', '2026-04-01T15:00Z', 'March 9 – 31, 2026'],
  // A daily one has told only the morning of its own day.
  ['daily', '2026-03-09', '2026-03-12T15:00Z', 'March 9 – 11, 2026'],
  ['weekly', '2026-03-09', '2026-03-16T15:00Z', 'March 9 – 15, 2026'],
  // One that goes out from noon on tells its own day, and nothing of the last one's that was told.
  ['daily', '2026-03-09', '2026-03-11T03:00Z', 'Tuesday, March 10, 2026', '2026-03-10T03:00Z'],
  ['daily', '2026-03-09', '2026-03-13T03:00Z', 'March 10 – 12, 2026', '2026-03-10T03:00Z'],
  ['daily', '2026-03-08', '2026-03-11T03:00Z', 'March 9 – 10, 2026', '2026-03-10T03:00Z'],
  ['daily', '2026-03-09', '2026-03-10T19:00Z', 'Tuesday, March 10, 2026', '2026-03-09T19:00Z'],
] as const)(
  'A %s report after one up to %s begins with the first day not told whole',
  (frequency, day, due, label, at?: string) => {
    const told = { day, at: at ?? '2026-03-09T15:00Z' }
    expect(findReportPeriod(frequency, LOS_ANGELES, Date.parse(due), told).label).toBe(label)
  },
)

it.each([
  ['2026-03-09T15:00Z', 'March 2 – 8, 2026'],
  ['2026-03-10T15:00Z', 'March 2 – 9, 2026'],
  ['2026-03-15T15:00Z', 'March 2 – 14, 2026'],
])('On request, a Monday report tells on %s all that the last regular one told', (now, label) => {
  const since = findRequestedStart('weekly', 1, LOS_ANGELES, Date.parse(now))
  expect(findReportPeriod('weekly', LOS_ANGELES, Date.parse(now), null, since).label).toBe(label)
})

it('The first report of a shortened period begins with the day on which it was made', () => {
  const period = findReportPeriod(
    'weekly',
    LOS_ANGELES,
    Date.parse('2026-01-26T16:00Z'),
    null,
    Date.parse('2026-01-13T05:00Z'),
  )
  expect(period.label).toBe('January 12 – 25, 2026')
})

describe('A site that gets a new client', () => {
  const readStop = (id: string) =>
    readRow('select is_active, stop_reason, recipients, site_ids from scheduled_reports where id = $1', [id])
  const giveSiteTo = (client_name: string) =>
    admin.from('sites').update({ client_name }).eq('id', FOUNDRY_SQUARE).throwOnError()
  const renameClient = (name: string, newName: string) =>
    admin.from('clients').update({ name: newName }).eq('name', name).throwOnError()

  beforeAll(async () => {
    await renameClient('Merritt Property Group', 'Merritt Group')
  })

  /** Phones may bring records of the last shifts late: until then nothing ends. */
  const runMonthLater = async (schedules: string, parameters?: unknown[]) => {
    const next_scheduled_at = new Date(Date.now() + 40 * 86_400_000).toISOString()
    for (const { report } of await backend.sql<{ report: object }>(schedules, parameters)) {
      const body = { task: 'send_report', report: { ...report, next_scheduled_at } }
      await postFunction('run-task', body, backend.serviceKey)
    }
  }

  const runReport = async (id: string) => {
    const before = (await readMails()).length
    await backend.sql('update scheduled_reports set next_scheduled_at = now() where $1 in (id, last_of)', [id])
    await postFunction('run-jobs', {}, backend.serviceKey)
    const mails = await readMails()
    const reports = mails.slice(0, mails.length - before).filter(({ text }) => text)
    const byReader = groupBy(reports, ({ to }) => String(to))
    return Object.fromEntries([...byReader].map(([to, own]) => [to, own.map(({ text }) => text).join('\n')]))
  }

  it('gives it the shifts since its first day, where that was entered late', async () => {
    const site = await addSite(organizationId, 'Fish Market')
    const giveTo = (client_name: string) => admin.from('sites').update({ client_name }).eq('id', site).throwOnError()
    const clients = ['Elm', 'A Slip', 'Elm', 'Mill']
    for (const [index, client] of clients.entries()) {
      await giveTo(client)
      await addShift(await findPerson('officer'), Date.now() - (8 - index) * 86_400_000, site)
    }
    const readClients = async () => {
      const shifts = 'select client_name from shifts where site_id = $1 order by start_time'
      return (await backend.sql<{ client_name: string }>(shifts, [site])).map(({ client_name }) => client_name)
    }
    const { day } = await readRow<{ day: string }>(
      "select (min(start_time) at time zone coalesce(min(timezone), 'UTC') + interval '1 day')::date::text as day from shifts where site_id = $1",
      [site],
    )
    const correct = { p_site_id: site, p_since: day }
    await (await signedInClient('otherAdmin')).rpc('give_shifts_to_client', correct)
    expect(await readClients(), 'who else but its agency should know').toEqual(clients)
    await admin.rpc('give_shifts_to_client', correct).throwOnError()
    expect(await readClients()).toEqual(['Elm', 'Mill', 'Mill', 'Mill'])
  })

  it('stops its own reports until somebody says who reads them, and tells the new one nothing of before', async () => {
    const recipients = ['client@mill.test', 'admin@demo.test']
    const [own, all] = [await addSchedule({ site_ids: [FOUNDRY_SQUARE], recipients }), await addSchedule()]
    const site_ids = [FOUNDRY_SQUARE, LAKESIDE_TOWER]
    const both = await addSchedule({ site_ids })
    const inHouse = await addSchedule({ site_ids, recipients: ['Admin@demo.test'] })
    const paused = await addSchedule({ site_ids: [FOUNDRY_SQUARE], is_active: false })
    const readFigures = async (id = own) => {
      await send(id)
      return (await readLog(id)).metrics_snapshot
    }
    // The jobs would complete the reports of earlier tests between two readings.
    await backend.sql('delete from app.unchecked_reports')
    const figures = await readFigures()
    await renameClient('Merritt Group', 'Merritt Estates')
    expect(await readStop(own)).toMatchObject({ is_active: true })
    await renameClient('Merritt Estates', 'Merritt Group')
    await giveSiteTo('A Slip')
    const startForOffice = admin.from('scheduled_reports').update({ is_active: true }).eq('id', own)
    await startForOffice.throwOnError()
    await giveSiteTo('Merritt Group')
    expect(await readStop(own)).toMatchObject({ is_active: true, recipients: recipients.toReversed() })
    expect(await readStop(paused)).toMatchObject({ is_active: false, stop_reason: null })
    await giveSiteTo('Bayline Logistics')
    expect(await readStop(all)).toMatchObject({ is_active: true })
    expect(await readStop(own)).toEqual({
      is_active: false,
      stop_reason: expect.stringMatching(/^Foundry Square Shops has a new client\. The former one is sent /),
      recipients: ['admin@demo.test'],
      site_ids: [FOUNDRY_SQUARE],
    })
    expect(await readStop(both)).toMatchObject({
      is_active: true,
      recipients: ['client@mill.test'],
      site_ids: [LAKESIDE_TOWER],
    })
    await giveSiteTo('Merritt Group')
    expect(await readStop(both)).toMatchObject({ site_ids: [LAKESIDE_TOWER, FOUNDRY_SQUARE] })
    await giveSiteTo('Bayline Logistics')
    await admin
      .from('scheduled_reports')
      .update({ recipients: ['next@bayline.test'], site_ids: [HILLCREST] })
      .eq('id', both)
      .throwOnError()
    expect(await readFigures(both)).toMatchObject({ sites: 1 })
    const last = {
      'client@mill.test': expect.stringMatching(/^Monday report: Foundry Square Shops$.*^Shifts: [1-9]/ms),
    }
    expect(await runReport(both), 'whoever reads it now').toMatchObject(last)
    expect(await readStop(inHouse)).toMatchObject({ is_active: true, site_ids })

    await admin.from('scheduled_reports').update({ is_active: true }).eq('id', own).throwOnError()
    expect(await readStop(own)).toMatchObject({ stop_reason: null })
    expect(await readFigures()).toEqual(figures)
  })

  it('goes on where the new one is another company of the same people', async () => {
    const contact_email = 'Owen@manager.test; new@manager.test'
    const clients = ['Owen One', 'Owen Two'].map((name) => ({ name, organization_id: organizationId, contact_email }))
    await admin.from('clients').insert(clients).throwOnError()
    await giveSiteTo('Owen One')
    const site_ids = [FOUNDRY_SQUARE, LAKESIDE_TOWER]
    const ids = await Promise.all(
      [['owen@manager.test', 'desk@shops.test'], ['other@mill.test']].map((recipients) =>
        addSchedule({ site_ids, recipients }),
      ),
    )
    await giveSiteTo('Owen Two')
    expect(await Promise.all(ids.map(readStop))).toMatchObject([{ site_ids }, { site_ids: [LAKESIDE_TOWER] }])
    const copies = await backend.sql('select recipients from scheduled_reports where last_of = any ($1)', [ids])
    expect(copies).toHaveLength(2)
  })

  it('reads also of shifts from before the site had its name', async () => {
    const id = await addSchedule({ site_ids: [LAKESIDE_TOWER] })
    await backend.sql('update shifts set client_name = null, client_id = null where site_id = $1', [LAKESIDE_TOWER])
    await send(id)
    expect((await readMails())[0]?.text).toMatch(/^Shifts: [1-9]/m)
  })

  it('tells its former one the last shifts also where the stopped report is deleted, not one that runs again', async () => {
    await giveSiteTo('Merritt Group')
    const addOwn = (recipient: string) => addSchedule({ site_ids: [FOUNDRY_SQUARE], recipients: [recipient] })
    const [stopped, running] = [await addOwn('stopped@mill.test'), await addOwn('running@mill.test')]
    await giveSiteTo('Bayline Logistics')
    await admin.from('scheduled_reports').update({ is_active: true }).eq('id', running).throwOnError()
    await admin.from('scheduled_reports').delete().in('id', [stopped, running]).throwOnError()
    const copies = "from scheduled_reports where recipients && '{stopped@mill.test,running@mill.test}'"
    await backend.sql(`update scheduled_reports set next_scheduled_at = now() where id in (select id ${copies})`)
    await postFunction('run-jobs', {}, backend.serviceKey)
    await runMonthLater(`select to_jsonb(r) as report from scheduled_reports r where id in (select id ${copies})`)
    const mails = (await readMails()).filter(({ to }) => /stopped|running/.test(String(to)))
    expect(mails).toEqual([
      expect.objectContaining({ to: ['stopped@mill.test'], text: expect.stringMatching(/^Shifts: [1-9]/m) }),
    ])
    expect(await backend.sql(`select ${copies}`)).toEqual([])
  })

  it('tells the agency all once the former one is back, also what only that one was told meanwhile', async () => {
    await giveSiteTo('Merritt Group')
    const id = await addSchedule({ site_ids: [FOUNDRY_SQUARE], recipients: ['client@mill.test', 'admin@demo.test'] })
    await giveSiteTo('A Slip')
    expect(Object.keys(await runReport(id))).toEqual(['client@mill.test'])
    expect(await runReport(id), 'with nothing new').toEqual({})
    await giveSiteTo('Merritt Group')
    const told = expect.stringMatching(/^Shifts: [1-9]/m)
    expect(await runReport(id)).toEqual({ 'admin@demo.test': told, 'client@mill.test': told })
  })

  it('tells nothing twice to a former one who is back after the last shifts were told', async () => {
    await giveSiteTo('Merritt Group')
    const id = await addSchedule({ site_ids: [FOUNDRY_SQUARE], recipients: ['client@mill.test'] })
    await runReport(id)
    const officer = await findPerson('officer')
    const shift = await addShift(officer, Date.now() - 30 * 3_600_000, FOUNDRY_SQUARE)
    await backend.sql(
      `insert into shift_reports (guard_id, organization_id, shift_id, site_id, status, date, shift_start_time, shift_end_time)
       select user_id, organization_id, id, site_id, 'COMPLETED', start_time, start_time, now() - interval '22 hours'
       from shifts where id = $1`,
      [shift],
    )
    await giveSiteTo('A Slip')
    expect(await runReport(id)).toEqual({ 'client@mill.test': expect.stringMatching(/^Shifts: 1$/m) })
    await giveSiteTo('Merritt Group')
    expect(await runReport(id)).toEqual({ 'client@mill.test': expect.not.stringMatching(/^Shifts: [1-9]/m) })
  })

  it('has a report of its own after a slip, where the stopped one went to somebody else', async () => {
    await giveSiteTo('Merritt Group')
    const id = await addSchedule({ site_ids: [FOUNDRY_SQUARE] })
    await giveSiteTo('A Slip')
    const values = { site_ids: [HILLCREST], recipients: ['next@bayline.test'], is_active: true }
    await admin.from('scheduled_reports').update(values).eq('id', id).throwOnError()
    await giveSiteTo('Merritt Group')
    const { data } = await admin.from('scheduled_reports').select('name, site_ids, recipients, is_active').order('name')
    expect(data).toEqual([
      { name: 'Monday report', ...values },
      { ...values, name: expect.any(String), site_ids: [FOUNDRY_SQUARE], recipients: ['client@mill.test'] },
    ])
  })

  it('owes its client the last shifts at another site also after a slip', async () => {
    await giveSiteTo('Merritt Group')
    const other = await addSite(organizationId, 'Quay')
    const giveOtherTo = (client_name: string) =>
      admin.from('sites').update({ client_name }).eq('id', other).throwOnError()
    await giveOtherTo('Merritt Group')
    const id = await addSchedule({ site_ids: [FOUNDRY_SQUARE, other], recipients: ['client@mill.test'] })
    await giveOtherTo('New Owner')
    await giveSiteTo('A Slip')
    await giveSiteTo('Merritt Group')
    const copies = await backend.sql('select site_ids from scheduled_reports where last_of = $1', [id])
    expect(copies).toEqual([{ site_ids: [other] }])

    // The new owner is another company of the same people.
    const site_ids = [FOUNDRY_SQUARE, other]
    await admin.from('scheduled_reports').update({ site_ids }).eq('id', id).throwOnError()
    await backend.sql(
      `insert into shift_reports (guard_id, organization_id, site_id, site_name, status, date, shift_start_time, shift_end_time)
       select id, organization_id, $2, 'Quay', 'COMPLETED', (now() - interval '30 hours') at time zone 'America/Los_Angeles',
         now() - interval '30 hours', now() - interval '25 hours' from profiles where id = $1`,
      [(await findPerson('officer')).id, other],
    )
    expect((await runReport(id))['client@mill.test']).toMatch(/Quay.*\n?.*Hours 5/)
  })

  it('tells its former one the last shifts for them, once, the new one nothing of these, and the agency all', async () => {
    await giveSiteTo('Merritt Group')
    const id = await addSchedule({ site_ids: [FOUNDRY_SQUARE], recipients: ['client@mill.test', 'admin@demo.test'] })
    await giveSiteTo('Bayline Logistics')
    const runJobs = () => runReport(id)
    const last = /^Shifts: [1-9].*^This is about the last shifts at this site for Merritt Group\. /ms
    expect(await runJobs()).toEqual({ 'client@mill.test': expect.stringMatching(last) })
    const recipients = ['admin@demo.test', 'new@bayline.test']
    await admin.from('scheduled_reports').update({ is_active: true, recipients }).eq('id', id).throwOnError()
    const told = {
      'admin@demo.test': expect.stringMatching(/^Shifts: [1-9]/m),
      'new@bayline.test': expect.stringMatching(/for other clients are not in this report\. .*No incidents/),
    }
    expect(await runJobs()).toEqual(told)
    await backend.sql('update scheduled_reports set told_day = null where id = $1', [id])
    await admin.from('sites').delete().eq('id', FOUNDRY_SQUARE).throwOnError()
    const stop_reason = expect.stringMatching(/^Foundry Square Shops was deleted\. /)
    expect(await readStop(id)).toMatchObject({ is_active: false, stop_reason })
    expect(await runJobs(), 'the same after the site is deleted').toMatchObject({
      'admin@demo.test': told['admin@demo.test'],
    })
    expect(await runJobs(), 'and then no more').toEqual({})
    await runMonthLater('select to_jsonb(r) as report from scheduled_reports r where last_of = $1', [id])
    expect(await backend.sql('select from scheduled_reports where last_of = $1', [id])).toEqual([])
  })

  it('tells those who read it the last shifts at a deleted one, whoever reads the report afterwards', async () => {
    await backend.sql("update time_logs set status = 'PENDING', end_time = start_time")
    await backend.sql("update time_logs set end_time = start_time + interval '7 hours'")
    const office = await addSite(organizationId, 'Office')
    const setAddresses = (contact_email: string) =>
      admin.from('clients').update({ contact_email }).eq('name', 'Hillcrest Health').throwOnError()
    const alone = await addSchedule({ site_ids: [HILLCREST], recipients: ['client@mill.test'] })
    const both = await addSchedule({ site_ids: [HILLCREST, office], recipients: ['owner@mill.test'] })
    const payroll = await addSchedule({
      report_type: 'payroll_report',
      site_ids: [HILLCREST],
      recipients: ['pay@mill.test'],
    })
    await admin.from('sites').delete().eq('id', HILLCREST).throwOnError()
    const change = (id: string, values: object) => admin.from('scheduled_reports').update(values).eq('id', id)
    const { error } = await change(alone, { is_active: true })
    expect(error?.message).toBe('Its sites were deleted. Please choose others.')
    await change(alone, { recipients: ['desk@mill.test'] }).throwOnError()
    await change(payroll, { recipients: ['books@mill.test'] }).throwOnError()
    const recipients = ['next@bayline.test']
    await change(alone, { is_active: true, site_ids: [HILLCREST, office], recipients }).throwOnError()
    await change(both, { site_ids: null, recipients }).throwOnError()
    await setAddresses('Night@mill.test; desk@mill.test')
    await setAddresses('night@mill.test;last@mill.test')
    expect(await readStop(alone)).toMatchObject({ is_active: true, site_ids: [office] })
    await admin.from('scheduled_reports').delete().eq('id', payroll).throwOnError()
    const shifts = expect.stringMatching(/^Shifts: [1-9]/m)
    expect(await runReport(alone)).toEqual({
      'last@mill.test': shifts,
      'next@bayline.test': expect.stringMatching(/^Shifts: 0/m),
    })
    expect(await runReport(both), 'each shift in one mail').toEqual({
      'owner@mill.test': shifts,
      'next@bayline.test': expect.not.stringContaining('Hillcrest'),
    })
    const readPayroll = async () => {
      await backend.sql('update scheduled_reports set next_scheduled_at = now() where last_of = id')
      await postFunction('run-jobs', {}, backend.serviceKey)
      return (await readMails())[0]
    }
    const first = await readPayroll()
    expect(first).toMatchObject({ to: ['books@mill.test'], text: expect.stringMatching(/^Hours: 14/m) })
    expect(first?.text).toContain('The regular reports on this site end here')
    expect(first?.text).not.toContain('sends this report')
    expect(await readPayroll(), 'with nothing new').toEqual(first)
    await backend.sql("update time_logs set status = 'APPROVED'")
    expect((await readPayroll())?.text, 'whoever pays only what is approved').toContain(
      'Approved since the last report: 14 hours',
    )
  })
})
