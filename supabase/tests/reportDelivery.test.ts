// @vitest-environment node
import { crc32, deflateSync } from 'node:zlib'
import { beforeAll, expect, test } from 'vitest'
import { backend, signedInClient } from '../../src/testing/backend'
import { postFunction } from '../../src/testing/functions'
import { readRow } from '../../src/testing/rows'

const PIXEL =
  'data:image/png;base64,iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNk+M9QDwADhgGAWjR9awAAAABJRU5ErkJggg=='
const BROKEN_PICTURE = 'data:image/jpeg;base64,AAAA'
const HOSTILE = `<script>hacked()</script>](javascript:hacked()) https://elsewhere.test/x.png "'>`

let report: {
  id: string
  handoff: string
  shift: string
  agency: string
  officer: string
  colleague: string
  started: string
}

beforeAll(async () => {
  report = await readRow(`
    select r.id, r.shift_id as shift, r.organization_id as agency, r.guard_id as officer, r.shift_start_time as started, r.handoff_notes as handoff,
      (select id from profiles p where p.organization_id = r.organization_id and p.id <> r.guard_id and role = 'GUARD' limit 1) as colleague
    from shift_reports r join profiles p on p.id = r.guard_id
    where p.email = 'officer@demo.test' and handoff_notes is not null order by r.id desc limit 1`)
  // The demo's own pictures would only be in the way.
  await backend.sql("update log_entries set metadata = metadata - array['photos', 'storagePath']")
  const officer = await signedInClient('officer')
  const path = `${report.officer}/${report.agency}/incidents/fence.png`
  const file = Buffer.from(PIXEL.slice(PIXEL.indexOf(',') + 1), 'base64')
  const { error } = await officer.storage.from('incidents').upload(path, file, { contentType: 'image/png' })
  if (error) throw error
  const foreignPath = `${report.colleague}/${report.agency}/incidents/private.png`
  await backend.sql(
    `insert into storage.objects (bucket_id, name, version, metadata)
     select bucket_id, $2, version, metadata from storage.objects where name = $1`,
    [path, foreignPath],
  )
  await addEntry('INCIDENT', HOSTILE, {
    description: HOSTILE,
    photos: [path, foreignPath, 'https://elsewhere.test/x.png', PIXEL, BROKEN_PICTURE],
  })
  await addEntry('OBSERVATION', 'For our eyes only', {}, 'internal')
  await backend.sql('update shift_reports set end_location_lat = 38.5123 where id = $1', [report.id])
  await backend.sql('update guard_paths set location_lat = 38.5123 where shift_id = $1', [report.shift])
  // The officer's next shift, at the same site and at once.
  await backend.sql(
    `with next as (
       insert into shifts (user_id, organization_id, site_id, status, start_time, end_time)
       select user_id, organization_id, site_id, status, end_time, end_time + interval '1 hour' from shifts where id = $1
       returning *
     )
     insert into log_entries (user_id, shift_id, type, content, audience, "timestamp")
     select user_id, id, 'INCIDENT', 'Of the next shift', 'both', start_time from next`,
    [report.shift],
  )
})

test('the client of a large site reads the whole path on it', async () => {
  const officer = await signedInClient('officer')
  const { body: link } = await postFunction('create-report-share-link', { reportId: report.id }, officer)
  await backend.sql(
    `update guard_paths p set location_lat = s.site_location_lat + 0.0126, location_lng = s.site_location_lng
     from shifts s where s.id = $1 and p.shift_id = s.id`,
    [report.shift],
  )
  const countPoints = async (radiusM: number) => {
    await backend.sql('update sites set geofence_radius = $2 where id = (select site_id from shifts where id = $1)', [
      report.shift,
      radiusM,
    ])
    const { body } = await postFunction('get-public-shift-report', { token: link.token })
    return (body.pathPoints as object[]).length
  }
  expect(await countPoints(150), '1.4 km away').toBe(0)
  expect(await countPoints(2000)).toBeGreaterThan(0)
  await backend.sql('update guard_paths set location_lat = 38.5123 where shift_id = $1', [report.shift])
})

test('officers and administrators share reports of their own, and the link opens without an account', async () => {
  const { status, body } = await postFunction(
    'create-report-share-link',
    { reportId: report.id },
    await signedInClient('officer'),
  )
  expect([status, body.shareUrl]).toEqual([200, expect.stringContaining(`/report/share/${body.token}`)])
  expect(await backend.sql('select * from report_share_links where token_hash = $1', [body.token])).toEqual([])

  const shared = await openLink(body.token)
  const { media, structuredData: facts } = shared.body as {
    media: { url: string; caption: string }[]
    structuredData: {
      activityTimeline: { type: string; content: string }[]
      checkpoints: object[]
      totalCheckpointsExpected: number
    }
  }
  expect(media.map(({ url }) => url.replace(/\?token=.*/, ''))).toEqual([
    `${backend.url}/storage/v1/object/sign/incidents/${report.officer}/${report.agency}/incidents/fence.png`,
    PIXEL,
    BROKEN_PICTURE,
  ])
  expect((await fetch(media[0]?.url ?? '')).status).toBe(200)
  expect(facts.checkpoints).toHaveLength(facts.totalCheckpointsExpected)
  const texts = facts.activityTimeline.map(({ content }) => content)
  expect([HOSTILE, 'For our eyes only', 'Of the next shift'].filter((text) => texts.includes(text))).toEqual([HOSTILE])
  expect(new Set(facts.activityTimeline.map(({ type }) => type))).not.toContain('CHAT')
  expect(JSON.stringify(shared.body)).not.toContain(report.handoff)
  expect(JSON.stringify(shared.body), "the officer's home").not.toContain('38.5123')
})

test('a link tells the shift as it was, whatever the office changes later', async () => {
  const { body } = await postFunction(
    'create-report-share-link',
    { reportId: report.id },
    await signedInClient('admin'),
  )
  const read = async () => JSON.stringify((await openLink(body.token)).body).replace(/token=[^"]*/g, '')
  const before = await read()
  expect(before).toContain('America/Los_Angeles')
  const site = '(select site_id from shift_reports where id = $1)'
  await backend.sql(
    `insert into checkpoints (site_id, name, created_at) values (${site}, 'New', now() - interval '1 year')`,
    [report.id],
  )
  await backend.sql(
    `update sites set name = 'Renamed', address = 'Moved', client_name = 'Other', timezone = 'UTC', location_lat = 1
     where id = ${site}`,
    [report.id],
  )
  expect(await read()).toBe(before)
  await backend.sql(`delete from sites where id = ${site}`, [report.id])
  expect(await read()).toBe(before)
})

test('a visit that an officer adds days later is told as such', async () => {
  const officer = await signedInClient('officer')
  const scan = { user_id: report.officer, type: 'SCAN', content: 'Verified Checkpoint: Roof', audience: 'both' }
  const metadata = { checkpointName: 'Roof', verified: true }
  const entry = { ...scan, metadata, shift_id: report.shift, timestamp: report.started }
  await officer.from('log_entries').insert(entry).throwOnError()
  const { body: link } = await postFunction('create-report-share-link', { reportId: report.id }, officer)
  const { body } = await postFunction('get-public-shift-report', { token: link.token })
  expect(body.structuredData).toMatchObject({
    lateEntries: expect.arrayContaining([
      { timestamp: Date.parse(report.started), receivedAt: expect.any(Number), content: scan.content },
    ]),
  })
})

test('nobody else shares or prints a report', async () => {
  const reader = await signedInClient('otherAdmin')
  const shared = await postFunction('create-report-share-link', { reportId: report.id }, reader)
  expect(shared).toEqual({ status: 200, body: { error: 'This report was not found.' } })
  expect((await postFunction('generate-report-pdf', { reportId: report.id }, reader)).status).toBe(404)
  expect((await postFunction('create-report-share-link', { reportId: report.id })).status).toBe(401)
})

test('a colleague who reads the handoff note may not hand the report on', async () => {
  await backend.sql('update shift_reports set guard_id = $2 where id = $1', [report.id, report.colleague])
  const officer = await signedInClient('officer')
  const { body } = await postFunction('create-report-share-link', { reportId: report.id }, officer)
  expect((await officer.rpc('stop_sharing_report', { p_report_id: report.id })).error?.code).toBe('42501')
  await backend.sql('update shift_reports set guard_id = $2 where id = $1', [report.id, report.officer])
  expect(body.error).toMatch(/^Only the officer/)
})

test('whoever may share a report ends all its links at once, and the audit trail tells both', async () => {
  await backend.sql('delete from audit_logs')
  const [officer, admin] = [await signedInClient('officer'), await signedInClient('admin')]
  const share = async (by: typeof admin, reportId = report.id) =>
    String((await postFunction('create-report-share-link', { reportId }, by)).body.token)
  const { id: otherReport } = await readRow<{ id: string }>(
    'select id from shift_reports where organization_id = $1 and id <> $2 limit 1',
    [report.agency, report.id],
  )
  const links = [await share(officer), await share(admin), await share(admin, otherReport)]
  const open = () => Promise.all(links.map(async (token) => (await openLink(token)).status))
  expect(await open()).toEqual([200, 200, 200])
  // The second time, as after a lost answer, there is nothing to tell.
  for (const _ of [1, 2]) await officer.rpc('stop_sharing_report', { p_report_id: report.id }).throwOnError()
  expect(await open()).toEqual([410, 410, 200])

  const { data: trail } = await admin
    .from('audit_logs')
    .select('action, actor_email, resource_name')
    .eq('resource_id', report.id)
    .order('created_at')
  const resource_name = expect.stringMatching(/^\S.* - \S/)
  expect(trail).toEqual([
    { action: 'report_shared', actor_email: 'officer@demo.test', resource_name },
    { action: 'report_shared', actor_email: 'admin@demo.test', resource_name },
    { action: 'report_sharing_stopped', actor_email: 'officer@demo.test', resource_name },
  ])
})

test('the audit trail tells who was mailed a report', async () => {
  const admin = await signedInClient('admin')
  const mail = { to: 'wrong@mill.test', subject: 'Shift Report: Ann', html: 'All quiet' }
  for (const reportData of [undefined, { id: report.id }])
    await postFunction('send-email', { ...mail, reportData }, admin)
  const { data } = await admin.from('audit_logs').select('resource_id, metadata').eq('action', 'report_mailed')
  expect(data).toEqual([{ resource_id: report.id, metadata: { to: ['wrong@mill.test'] } }])
})

test('expired and invented links say what they are, and those of a suspended agency open later', async () => {
  const { body } = await postFunction(
    'create-report-share-link',
    { reportId: report.id },
    await signedInClient('admin'),
  )
  const suspend = (isSuspended: boolean) =>
    backend.sql('update organizations set is_suspended = $1 where id = $2', [isSuspended, report.agency])
  const agency = 'Please ask Harborline Security for a new one: +1 510 555 0100'
  await suspend(true)
  expect(await openLink(body.token)).toEqual({
    status: 503,
    body: { error: 'This report cannot be opened at the moment. Please try again later.' },
  })
  await suspend(false)
  await backend.sql("update report_share_links set expires_at = now() - interval '1 second'")
  expect(await openLink(body.token)).toEqual({
    status: 410,
    body: { error: `This report link has expired. ${agency}` },
  })
  for (const token of ['invented', '', null, { like: '%' }]) {
    expect(await openLink(token)).toEqual({ status: 404, body: { error: 'This report link is not valid.' } })
  }
})

test('page and PDF tell a correction and the review, but not why the times were corrected', async () => {
  const { body } = await postFunction(
    'create-report-share-link',
    { reportId: report.id },
    await signedInClient('admin'),
  )
  const read = async () =>
    (await openLink(body.token)).body as { structuredData: { incidents: { isReviewed: boolean }[] } }
  expect((await read()).structuredData.incidents.every(({ isReviewed }) => isReviewed)).toBe(false)
  await backend.sql(
    `update log_entries set metadata = metadata || '{"reviewed": true}' where type = 'INCIDENT' and shift_id = $1`,
    [report.shift],
  )
  await backend.sql(
    `update shift_reports set corrected_at = now(), is_corrected = true, correction_reason = 'Forgot to sign off',
       original_shift_start_time = shift_start_time, original_shift_end_time = shift_end_time,
       shift_end_time = shift_end_time - interval '2 hours'
     where id = $1`,
    [report.id],
  )
  const shared = await read()
  expect(shared).toMatchObject({
    report: { correctedAt: expect.any(Number), originalShiftEndTime: expect.any(Number) },
  })
  expect(shared.structuredData.incidents.every(({ isReviewed }) => isReviewed)).toBe(true)
  expect(JSON.stringify(shared)).not.toContain('Forgot')
})

test('no PDF ends with a page of a line or two', async () => {
  const reports = await backend.sql<{ id: string }>(
    "select id from shift_reports where site_name = 'Bayline Distribution Center' and status = 'COMPLETED' and id <> $1 limit 6",
    [report.id],
  )
  expect(reports).not.toEqual([])
  for (const { id } of reports) expect((await printReport(id)).match(/\/Type \/Page\b/g)).toHaveLength(1)
})

test('the PDF holds the pictures that can be drawn and nothing that acts', async () => {
  await backend.sql(
    'update shift_reports set summary = $2, guard_name = $2, site_name = $2, client_name = $2 where id = $1',
    [report.id, `## ${HOSTILE}\n- ${HOSTILE}\n${'endless'.repeat(2000)}\n## Überprüfung 🚨\nПривет`],
  )
  await addEntry('INCIDENT', 'Filmed', {
    videos: [`${report.officer}/${report.agency}/incidents/gate.mp4`],
    photos: [createEmptyPicture(3000)],
  })
  const pdf = await printReport()
  expect(pdf.slice(0, 5)).toBe('%PDF-')
  // The same picture twice is stored once, with its transparency as a second one. Millions of empty points would cost
  // the server seconds.
  expect(pdf.match(/\/Subtype \/Image/g)).toHaveLength(2)
  expect(pdf.match(/\/(JavaScript|JS|Launch|OpenAction|EmbeddedFile)\b/g)).toBeNull()
  // Paper shows no video, so the reader is led to the online report, and nowhere else.
  const links = [...pdf.matchAll(/\/URI \((.*?)\)/g)].map(([, address = '']) => new URL(address).pathname.split('/')[2])
  expect(new Set(links)).toEqual(new Set(['share']))
})

test('a report in letters that the PDF lacks is left to the page to print', async () => {
  await backend.sql("update shift_reports set site_name = '北門' where id = $1", [report.id])
  const admin = await signedInClient('admin')
  expect((await postFunction('generate-report-pdf', { reportId: report.id }, admin)).status).toBe(422)
  await backend.sql("update shift_reports set site_name = 'North Gate' where id = $1", [report.id])
})

test('a report whose timeline has been cleaned up still tells its text, and the review', async () => {
  await backend.sql(
    `update log_entries set "timestamp" = "timestamp" - interval '1 year',
       metadata = metadata || '{"reviewed": true}' where user_id = $1`,
    [report.officer],
  )
  await backend.sql('select app.delete_old_data($1)', [report.agency])
  const { body } = await postFunction(
    'create-report-share-link',
    { reportId: report.id },
    await signedInClient('admin'),
  )
  const shared = await openLink(body.token)
  expect(shared.body).not.toHaveProperty('structuredData')
  expect(shared.body).toMatchObject({ report: { status: 'INCIDENT_REVIEW', wasReviewed: true } })
  expect(await printReport()).toContain('/Type /Page')
})

/** A few kilobytes, whatever its size. */
function createEmptyPicture(size: number): string {
  const chunk = (type: string, content: Buffer) => {
    const [length, sum] = [Buffer.alloc(4), Buffer.alloc(4)]
    const body = Buffer.concat([Buffer.from(type), content])
    length.writeUInt32BE(content.length)
    sum.writeUInt32BE(crc32(body))
    return Buffer.concat([length, body, sum])
  }
  const head = Buffer.alloc(13)
  head.writeUInt32BE(size)
  head.writeUInt32BE(size, 4)
  head.set([8, 6], 8)
  const points = deflateSync(Buffer.alloc(size * (size * 4 + 1)))
  const signature = Buffer.from([137, 80, 78, 71, 13, 10, 26, 10])
  const file = [signature, chunk('IHDR', head), chunk('IDAT', points), chunk('IEND', Buffer.alloc(0))]
  return `data:image/png;base64,${Buffer.concat(file).toString('base64')}`
}

async function addEntry(type: string, content: string, metadata: object, audience = 'both'): Promise<void> {
  await backend.sql(
    `insert into log_entries (user_id, organization_id, type, content, metadata, audience, "timestamp")
     select id, organization_id, $2, $3, $4::jsonb, $5, $6::timestamptz + interval '1 hour' from profiles where id = $1`,
    [report.officer, type, content, JSON.stringify(metadata), audience, report.started],
  )
}

/** As the page does: with the anonymous key alone. */
async function openLink(token: unknown): Promise<{ status: number; body: unknown }> {
  const response = await fetch(`${backend.url}/functions/v1/get-public-shift-report`, {
    method: 'POST',
    headers: { 'content-type': 'application/json', apikey: backend.anonKey },
    body: JSON.stringify({ token }),
  })
  return { status: response.status, body: await response.json() }
}

async function printReport(reportId = report.id): Promise<string> {
  const { data, error } = await (await signedInClient('admin')).functions.invoke('generate-report-pdf', {
    body: { reportId },
  })
  if (error) throw error
  return Buffer.from(await data.arrayBuffer()).toString('latin1')
}
