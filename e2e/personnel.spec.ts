import { readFileSync } from 'node:fs'
import { expect, type Page, test } from '@playwright/test'
import { button, signIn } from './app.ts'
import { callFunction, foundAgency, rows, signInElsewhere } from './backend.ts'

const HOUR_MS = 3_600_000
const DAY_MS = 24 * HOUR_MS
const OFFICERS = 40
const ZONE = 'America/Los_Angeles'

interface Row {
  id: string
}

async function openPersonnel(page: Page, email: string) {
  await signIn(page, email)
  await page.locator('#nav-personnel').click()
}

test.describe('in the agency’s own zone', () => {
  test.use({ timezoneId: ZONE })

  test('a month of hours is the same in timesheet, file, reports and mail', async ({ page }) => {
    test.setTimeout(180_000)
    const { organizationId, email, addPerson } = await foundAgency()
    const officers: string[] = []
    for (let n = 1; n <= OFFICERS; n++) {
      officers.push(await addPerson(`n${n}.${email}`, `Officer ${String(n).padStart(2, '0')}`, 'GUARD'))
    }
    // Nights of eight hours by the clock; the first one has nine, for the clocks go back in it. One officer forgot to
    // end the last shift.
    const shifts = officers.flatMap((officer) =>
      Array.from({ length: 15 }, (_, night) => {
        const isFirst = night === 0
        const start = isFirst
          ? Date.parse('2026-11-01T00:00-07:00')
          : Date.parse('2026-11-01T22:00-08:00') + night * DAY_MS
        const isForgotten = officer === officers[0] && night === 14
        const hours = isFirst ? 9 : isForgotten ? 15 : 8
        const times = { start: new Date(start).toISOString(), end: new Date(start + hours * HOUR_MS).toISOString() }
        const date = `2026-11-${String(night + 1).padStart(2, '0')}`
        return { officer, hours, date, ...times }
      }),
    )
    await rows(
      'time_logs',
      'POST',
      shifts.map(({ officer, date, start, end }) => ({
        user_id: officer,
        organization_id: organizationId,
        date,
        start_time: start,
        end_time: end,
      })),
    )
    await rows(
      'shift_reports',
      'POST',
      shifts.map(({ officer, date, start, end, hours }) => ({
        guard_id: officer,
        organization_id: organizationId,
        status: 'COMPLETED',
        date,
        shift_start_time: start,
        shift_end_time: end,
        duration_hours: hours,
      })),
    )

    await openPersonnel(page, email)
    await expect(page.getByText('Showing 1-10 of 41 personnel')).toBeVisible()
    await page.getByLabel('Search guards...').fill('officer 01')
    await button(page, 'Officer 01').click()
    const entries = page.getByRole('listitem').filter({ hasText: /\dh \dm/ })
    await expect(entries).toHaveCount(15)
    await expect(entries.last()).toContainText('9h 0m')
    await expect(entries.last()).toContainText('12:00 AM PDT - 8:00 AM PST')

    await expect(entries.first()).toContainText('15h 0m')
    await entries.first().getByRole('button', { name: 'Edit timesheet' }).click()
    await page.getByLabel('End Time').fill('2026-11-16T06:00')
    await button(page, 'Save Changes').click()
    await expect(entries.first()).toContainText('8h 0m')
    await expect(entries.first()).toContainText('ADJUSTED')
    await entries.last().getByRole('button', { name: 'Approve timesheet' }).click()
    await expect(page.getByText('Shift marked as approved.')).toBeVisible()

    const expected = 9 + 14 * 8
    const download = page.waitForEvent('download')
    await button(page, 'Export').click()
    const file = readFileSync(await (await download).path(), 'utf8')
    const exported = [...file.matchAll(/"([\d.]+)","(?:PENDING|APPROVED|ADJUSTED)","[\d.]+",/gm)].map(([, hours]) =>
      Number(hours),
    )
    expect(sum(exported)).toBe(expected)

    const reports = await rows<{ duration_hours: number }>(
      `shift_reports?guard_id=eq.${officers[0]}&select=duration_hours`,
    )
    expect(sum(reports.map((report) => report.duration_hours))).toBe(expected)

    // Mails tell the last month: the same hours go there.
    const lastMonth = new Date(`${new Date().toLocaleDateString('en-CA', { timeZone: ZONE }).slice(0, 7)}-02T12:00Z`)
    lastMonth.setUTCMonth(lastMonth.getUTCMonth() - 1)
    const moveMs = lastMonth.getTime() - Date.parse('2026-11-01T12:00Z')
    const move = (time: unknown) => new Date(Date.parse(String(time)) + moveMs).toISOString()
    for (const [table, columns, start, end] of [
      ['time_logs', 'user_id,organization_id,date,status', 'start_time', 'end_time'],
      ['shift_reports', 'guard_id,organization_id,date,status,duration_hours', 'shift_start_time', 'shift_end_time'],
    ] as const) {
      const known = await rows<Record<string, unknown>>(
        `${table}?organization_id=eq.${organizationId}&select=${columns},${start},${end}`,
      )
      await rows(`${table}?organization_id=eq.${organizationId}`, 'DELETE')
      await rows(
        table,
        'POST',
        known.map((row) => ({
          ...row,
          date: move(`${String(row.date).slice(0, 10)}T12:00Z`).slice(0, 10),
          [start]: move(row[start]),
          [end]: move(row[end]),
        })),
      )
    }

    const admin = await signInElsewhere(email)
    const schedule = { organization_id: organizationId, frequency: 'monthly', recipients: [email], timezone: ZONE }
    for (const report_type of ['payroll_report', 'shift_summary']) {
      const [report] = await rows<Row>('scheduled_reports', 'POST', { ...schedule, name: report_type, report_type })
      await callFunction('send-scheduled-report', admin, { scheduledReportId: report?.id })
      const [log] = await rows<{ metrics_snapshot: { hours: number } }>(
        `scheduled_report_logs?scheduled_report_id=eq.${report?.id}`,
      )
      expect(log?.metrics_snapshot.hours).toBe(expected * OFFICERS)
    }
  })
})

test.describe('in an office three hours ahead', () => {
  test.use({ timezoneId: 'America/New_York' })

  test('hours are told in the zone of their site, and only changed when they are', async ({ page }) => {
    const { organizationId, email, addPerson } = await foundAgency()
    const officer = await addPerson(`officer.${email}`, 'Ruben Castillo', 'GUARD')
    const site = { organization_id: organizationId, name: 'Dock', timezone: ZONE }
    const [{ id: siteId } = { id: '' }] = await rows<Row>('sites', 'POST', site)
    const night = { start_time: '2026-12-01T21:30-08:00', end_time: '2026-12-02T05:30-08:00' }
    const work = { user_id: officer, organization_id: organizationId, ...night }
    await rows('shifts', 'POST', { ...work, site_id: siteId, status: 'COMPLETED' })
    await rows('time_logs', 'POST', { ...work, date: '2026-12-01', metadata: { endStated: true } })

    await openPersonnel(page, email)
    await button(page, 'Ruben Castillo').click()
    await expect(page.getByText('9:30 PM - 5:30 AM PST')).toBeVisible()
    await expect(page.getByText('End stated by the officer')).toBeVisible()
    const download = page.waitForEvent('download')
    await button(page, 'Export').click()
    const file = readFileSync(await (await download).path(), 'utf8')
    expect(file).toContain('"12/1/2026","9:30:00 PM","5:30:00 AM","America/Los Angeles","8.00"')

    await page.getByRole('button', { name: 'Approve timesheet' }).click()
    await expect(page.getByText('Shift marked as approved.')).toBeVisible()
    const dialog = page.getByRole('dialog')
    const adjustEnd = async (end?: string) => {
      await page.getByRole('button', { name: 'Edit timesheet' }).click()
      await expect(dialog.getByText('Times in America/Los Angeles')).toBeVisible()
      await expect(dialog.getByLabel('End Time')).toHaveValue('2026-12-02T05:30')
      if (end) await dialog.getByLabel('End Time').fill(end)
      await button(page, 'Save Changes').click()
    }
    await adjustEnd()
    await expect(dialog).toBeHidden()
    for (const [end, refusal] of [
      ['2026-12-05T05:30', 'Shift duration cannot exceed 24 hours.'],
      ['2099-12-02T05:30', 'End time cannot be in the future.'],
    ] as const) {
      await adjustEnd(end)
      await expect(page.getByText(refusal)).toBeVisible()
      await button(page, 'Cancel').click()
    }
    const stored = await rows(`time_logs?user_id=eq.${officer}&select=status,end_time`)
    expect(stored).toEqual([{ status: 'APPROVED', end_time: expect.stringMatching(/^2026-12-02T13:30:00/) }])
    await adjustEnd('2026-12-02T04:30')
    await expect(page.getByText('9:30 PM - 4:30 AM PST')).toBeVisible()
    await expect(page.getByText('End stated by the officer')).toBeHidden()
  })
})

test('two administrators decide about one licence, and both see which decision holds', async ({ page, browser }) => {
  const { email, addPerson, organizationId } = await foundAgency()
  await addPerson(`second.${email}`, 'Lee Second', 'ADMIN')
  const officer = await addPerson(`officer.${email}`, 'Ruben Castillo', 'GUARD')
  await rows('guard_cards', 'POST', {
    user_id: officer,
    organization_id: organizationId,
    number: 'G55',
    type: 'UNARMED',
    expiration: '2030-05-01T00:00:00Z',
    front_image_url: `${officer}/front.jpg`,
    validation_status: 'pending_review',
  })
  const other = await (await browser.newContext()).newPage()
  // Hears of no change, so that its administrator decides about what they see.
  await other.routeWebSocket(/\/realtime\//, () => {})
  for (const [window, address] of [[page, email] as const, [other, `second.${email}`] as const]) {
    await openPersonnel(window, address)
    await button(window, 'Ruben Castillo').click()
    await window.getByRole('button', { name: /^Guard License/ }).click()
    await expect(window.getByText('Admin Override')).toBeVisible()
  }
  await button(page, 'Reject').click()
  await expect(page.getByRole('dialog')).toBeHidden()
  await button(other, 'Approve').click()
  await expect(other.getByText('has been rejected meanwhile')).toBeVisible()
  await expect(other.getByRole('dialog').getByText('Rejected by admin after manual review')).toBeVisible()
  expect(await rows(`guard_cards?user_id=eq.${officer}&select=validation_status`)).toEqual([
    { validation_status: 'rejected' },
  ])
  await other.getByRole('button', { name: /^Expires .*, edit$/ }).click()
  await expect(button(other, 'Done'), 'would pass for saving the date').toBeHidden()
  await other.getByLabel('Expiration').fill('2031-05-01')
  await other.keyboard.press('Escape')
  await expect(other.getByText('Discard what you entered?')).toBeVisible()
})

test('an invitation is sent, resent, revoked, sent anew and cleared away', async ({ page }) => {
  const { email } = await foundAgency()
  const invited = { name: 'Noor Haddad', email: `noor.${email}` }
  const mails = () => rows<{ payload: { to: string[] } }>('outbox?kind=eq.email&order=id.desc&limit=50')
  const countMails = async () => (await mails()).filter(({ payload }) => payload.to.includes(invited.email)).length
  const dialog = page.getByRole('dialog')
  const send = async () => {
    await button(page, 'Send Invitation').click()
    await expect(dialog.getByText(`Invitation sent successfully to ${invited.email}!`)).toBeVisible()
    await expect(dialog).toBeHidden()
  }
  const row = page.getByRole('listitem').filter({ hasText: invited.email })

  await openPersonnel(page, email)
  await page.getByRole('button', { name: /^Invite/ }).click()
  await dialog.getByLabel('Full Name').fill(invited.name)
  await dialog.getByLabel('Email Address').fill(email.toUpperCase())
  await button(page, 'Send Invitation').click()
  await expect(dialog.getByText('A user with this email already exists.')).toBeVisible()
  await dialog.getByLabel('Email Address').fill(invited.email)
  await send()

  await button(page, /^Resend/).click()
  await expect(row.getByText('Resent 1x')).toBeVisible()
  expect(await countMails()).toBe(2)

  await button(page, /^Revoke/).click()
  await expect(page.getByText(`The invitation for ${invited.name} has been revoked`)).toBeVisible()
  await page.getByRole('button', { name: /^Invitation History/ }).click()
  await expect(row.getByText('Revoked', { exact: true })).toBeVisible()
  await button(page, /^Re-invite/).click()
  await expect(dialog.getByLabel('Full Name')).toHaveValue(invited.name)
  await send()

  await button(page, 'Clear All Invites').click()
  await dialog.getByRole('button', { name: 'Delete' }).click()
  await expect(page.getByText('Deleted 2 invitations.')).toBeVisible()
  await expect(row).toHaveCount(0)
})

test('a person is removed and restored', async ({ page }) => {
  const { email, addPerson, organizationId } = await foundAgency()
  const officer = await addPerson(`officer.${email}`, 'Ruben Castillo', 'GUARD')
  const hours = { start_time: new Date(Date.now() - 9 * HOUR_MS), end_time: new Date(Date.now() - HOUR_MS) }
  await rows('time_logs', 'POST', {
    ...{ user_id: officer, organization_id: organizationId, date: hours.start_time.toISOString().slice(0, 10) },
    ...hours,
  })
  const isActive = async () =>
    (await rows<{ is_active: boolean }>(`profiles?id=eq.${officer}&select=is_active`))[0]?.is_active

  await openPersonnel(page, email)
  await expect(button(page, 'Delete Ruben Castillo')).toBeVisible()
  await expect(button(page, 'Delete Dana Whitfield'), 'nobody can remove themselves').toHaveCount(0)

  const report = { organization_id: organizationId, frequency: 'daily', recipients: [`officer.${email}`] }
  // The office has put another address into the profile since.
  await rows(`profiles?id=eq.${officer}`, 'PATCH', { email: `ruben.${email}` })
  await rows('scheduled_reports', 'POST', { ...report, name: 'Wages', report_type: 'payroll_report' })
  await rows('scheduled_reports', 'POST', { ...report, name: 'Nights', report_type: 'shift_summary' })
  await button(page, 'Delete Ruben Castillo').click()
  await expect(page.getByRole('dialog')).toContainText(
    /stops payroll emails.*“Wages”.*gets no more email reports.*“Nights”/,
  )
  await page.getByRole('dialog').getByRole('button', { name: 'Remove' }).click()
  await expect(button(page, 'Ruben Castillo')).toHaveCount(0)
  await expect.poll(isActive).toBe(false)
  await page.getByRole('button', { name: 'Show Removed Officers' }).click()
  await page.getByRole('button', { name: /^Timesheets/ }).click()
  await page.getByRole('button', { name: 'Approve timesheet' }).click()
  await expect(page.getByText('Shift marked as approved.')).toBeVisible()
  await button(page, 'Back').click()
  await page.getByRole('button', { name: /^Restore/ }).click()
  await expect(page.getByText('Ruben Castillo has been restored to your team.')).toBeVisible()
  await expect(button(page, 'Ruben Castillo')).toBeVisible()
  expect(await isActive()).toBe(true)
})

test('an officer on patrol is removed together with the patrol, and hours of one who has left are approved', async ({
  page,
}) => {
  const { email, addPerson, organizationId } = await foundAgency()
  const [marcus, omar] = [
    await addPerson(`marcus.${email}`, 'Marcus Reed', 'GUARD'),
    await addPerson(`omar.${email}`, 'Omar Second', 'GUARD'),
  ]
  const start_time = new Date(Date.now() - 3 * HOUR_MS)
  const begin = (user_id: string) => rows('shifts', 'POST', { user_id, organization_id: organizationId, start_time })
  await Promise.all([begin(marcus), begin(omar)])
  const patrol = { status: 'ON_PATROL', site_name: 'Harbor Gate', shift_start_time: start_time }
  await rows('guards', 'POST', { user_id: marcus, ...patrol })
  const other = await foundAgency()
  await rows(`profiles?id=eq.${omar}`, 'PATCH', { organization_id: other.organizationId, name: 'Omar of the others' })

  await openPersonnel(page, email)
  await button(page, 'Delete Marcus Reed').click()
  const dialog = page.getByRole('dialog')
  await expect(dialog).toContainText('Marcus Reed is on patrol at Harbor Gate')
  await dialog.getByRole('button', { name: 'End Patrol and Remove' }).click()
  await expect(button(page, 'Marcus Reed')).toHaveCount(0)
  await expect.poll(() => rows(`guards?user_id=eq.${marcus}&select=status`)).toEqual([{ status: 'OFF_DUTY' }])

  await page.getByRole('button', { name: 'Show Removed Officers' }).click()
  await expect(page.getByRole('button', { name: /^Restore/ })).toHaveCount(1)
  await page.getByRole('button', { name: 'Timesheets Omar Second' }).click()
  await page.getByRole('button', { name: 'Approve timesheet' }).click()
  await expect(page.getByText('Shift marked as approved.')).toBeVisible()
})

function sum(numbers: number[]): number {
  return numbers.reduce((total, number) => total + number, 0)
}

test('a profile takes no address that mails cannot reach, and numbers of other countries as typed', async ({
  page,
}) => {
  const agency = await foundAgency()
  const before = `noor.${agency.email}`
  const officer = await agency.addPerson(before, 'Noor Haddad', 'GUARD')
  const payroll = { name: 'Hours', report_type: 'payroll_report', frequency: 'weekly', recipients: [before] }
  await rows('scheduled_reports', 'POST', { ...payroll, organization_id: agency.organizationId })
  await signIn(page, agency.email)
  await page.goto(`/dashboard/personnel/${officer}`)
  await button(page, 'Edit').click()
  const email = page.getByRole('textbox', { name: 'Email' })
  await email.fill('noor@haddad')
  const phone = page.getByLabel('Phone')
  await phone.pressSequentially('5105550100')
  for (const _ of '-0100') await phone.press('ArrowLeft')
  await phone.press('Backspace')
  await phone.pressSequentially('6')
  await expect(phone, 'digits land where they are typed').toHaveValue('(510) 556-0100')
  await phone.press('Home')
  await phone.pressSequentially('4')
  await phone.press('Delete')
  await phone.press('Delete')
  await expect(phone, 'none falls off the end').toHaveValue('(410) 556-0100')
  await phone.fill('')
  await phone.pressSequentially('+52 664 123 4567')
  await button(page, 'Save Changes').click()
  await expect(page.getByText(/no complete email address/)).toBeVisible()
  await email.fill('noor@haddad.test')
  await button(page, 'Save Changes').click()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  const stored = await rows(`profiles?id=eq.${officer}&select=email,phone`)
  expect(stored).toEqual([{ email: 'noor@haddad.test', phone: '+52 664 123 4567' }])
  await expect(page.getByText(`Still addressed to ${before}: “Hours”.`)).toBeVisible()
})

test('the menu leads from a profile back to the list, also from one that the address names', async ({ page }) => {
  const agency = await foundAgency()
  const officer = await agency.addPerson(`ruben.${agency.email}`, 'Ruben Castillo', 'GUARD')
  await signIn(page, agency.email)
  await page.goto(`/dashboard/personnel/${officer}`)
  const profile = page.getByRole('heading', { name: 'Guard Profile' })
  for (const isAgain of [false, true]) {
    if (isAgain) await button(page, 'Ruben Castillo').click()
    await expect(profile).toBeVisible()
    await page.locator('#nav-personnel').click()
    await expect(profile).toBeHidden()
  }
  await button(page, 'Ruben Castillo').click()
  await expect(profile).toBeVisible()
  await page.goBack()
  await expect(profile).toBeHidden()
  await expect(button(page, 'Ruben Castillo')).toBeVisible()
})
