/*
 * Changes settings in an agency's dashboard and checks what follows from them: whether a sign-in
 * outlasts the browser, which alerts ring or are mailed, and when a report leaves. Each test
 * founds an agency of its own, so no test meets switches that another has flipped. Pushes and
 * mails are not received anywhere; they are counted as rows of the backend's `outbox`. Where the
 * outcome depends on time, the test changes the stored time and runs the jobs by hand.
 */
import { expect, test } from '@playwright/test'
import { localKeys } from '../local-backend/keys.ts'
import { button, fillInSignIn, signIn } from './app.ts'
import { callFunction, foundAgency, hireOfficer, rows, send, signInElsewhere } from './backend.ts'
import type { Officer } from './patrolPage.tsx'
import { enter, license, openPatrolPage, tapStart } from './patrolPhone.ts'

/**
 * Lives in the patrol page, so it can be used only in functions that Playwright runs there.
 */
declare const officer: Officer

test('closing the browser ends the sign-in where the agency asks for it', async ({ page, context }) => {
  const { email } = await foundAgency()
  await signIn(page, email)
  const command = page.locator('#nav-command')
  await expect(command).toBeVisible()

  // Imitates closing the browser: the cookies go, while local storage stays, as it would in a real
  // one.
  const closeAndOpen = async () => {
    // Cookies without an end go with the browser, after all its pages.
    await page.goto('about:blank')
    await context.clearCookies()
    await page.goto('/dashboard')
  }
  // Without the setting, the sign-in has to survive this.
  await closeAndOpen()
  await expect(command).toBeVisible()

  await page.goto('/dashboard#/settings')
  await button(page, 'Sessions').click()
  await page.getByRole('tab', { name: 'Session Settings' }).click()
  await page.getByRole('switch', { name: 'Require logout on close' }).click()
  await button(page, 'Save Settings').click()
  await expect(page.getByText('Settings saved')).toBeVisible()
  // A reload is no closing. The cookies are still there, so the session must go on although the
  // setting is now on.
  await page.reload()
  await expect(command).toBeVisible()

  await closeAndOpen()
  await expect(button(page, 'Sign In')).toBeVisible()
  // Signing in again under the setting has to give a session that survives a reload, too.
  await fillInSignIn(page, email)
  await expect(command).toBeVisible()
  await page.reload()
  await expect(command).toBeVisible()
})

test('the switches decide what rings and what is mailed when an officer reports an incident', async ({
  page,
  browser,
}) => {
  // Triples the time limit.
  test.slow()
  const admin = await foundAgency()
  const organization_id = admin.organizationId
  const phone = `phone-${admin.id}`
  await rows('device_tokens', 'POST', { user_id: admin.id, token: phone, platform: 'android', active: true })
  const [site] = await rows<{ id: string }>('sites', 'POST', { organization_id, name: 'Mill', address: 'Mill Road 1' })
  const { email, id } = await hireOfficer()
  // Moves the officer into the new agency, so that the reports go to its administrator.
  await rows(`profiles?id=eq.${id}`, 'PATCH', { organization_id })
  await license(id)

  // A page made by the browser itself gets its own context, so the officer's sign-in and the
  // administrator's do not mix.
  const patrol = await browser.newPage({ permissions: ['geolocation'] })
  await openPatrolPage(patrol)
  await enter(patrol, email, false)
  expect(await tapStart(patrol, String(site?.id))).toEqual([true])
  await patrol.waitForFunction(() => officer.view)

  /** What an incident has sent to the administrator, once its alert has come. */
  async function report(severity: 'HIGH' | 'CRITICAL') {
    // The random part ties the rows found below to this one report.
    const text = `Fire ${crypto.randomUUID()}`
    // A push carries the text in `body`, a mail in `html`.
    const find = async (kind: string) =>
      (await rows(`outbox?kind=eq.${kind}&payload->>${kind === 'push' ? 'body' : 'html'}=like.*${text}*`)).length
    await patrol.evaluate((given) => officer.reportIncident(...given), [text, 0, severity] as const)
    await expect.poll(async () => (await rows(`admin_alerts?details=like.*${text}*`)).length).toBe(1)
    // Mails and pushes leave after their alert; what is switched off never comes.
    await patrol.waitForTimeout(1500)
    return { pushes: await find('push'), mails: await find('email') }
  }

  await signIn(page, admin.email)
  await expect(page.locator('#nav-command')).toBeVisible()
  await page.goto('/dashboard#/settings')
  // Compares with the state before the click, so it works in both directions. Waiting until the
  // switch is enabled again keeps the next report from coming while it is still locked.
  const flip = async (name: string) => {
    const control = page.getByRole('switch', { name: `Toggle ${name}` })
    const isOn = await control.isChecked()
    await control.click()
    await expect(control).toBeChecked({ checked: !isOn })
    await expect(control).toBeEnabled()
  }

  expect(await report('HIGH')).toEqual({ pushes: 1, mails: 1 })
  await flip('High incidents')
  expect(await report('HIGH')).toEqual({ pushes: 0, mails: 1 })
  // A critical incident still rings with this switch off, because `Emergency alerts` is on. It
  // falls silent below, when both are off.
  await flip('Critical incidents')
  expect(await report('CRITICAL')).toEqual({ pushes: 1, mails: 1 })
  await flip('Emergency alerts')
  // Stops the mail about a HIGH incident, but not about a CRITICAL one that no longer rings: the
  // last two checks expect 0 and 1.
  await flip('Email Notifications')
  expect(await report('HIGH')).toEqual({ pushes: 0, mails: 0 })
  expect(await report('CRITICAL'), 'nobody else would hear the call').toEqual({ pushes: 0, mails: 1 })

  const session = await signInElsewhere(email)
  // Counts right after the call without polling, so `raise-alert` has to write its pushes before
  // it answers.
  async function countPushes(type: string) {
    const alert = { id: crypto.randomUUID(), type, details: 'Text', officerId: id }
    await callFunction('raise-alert', session, alert)
    return (await rows(`outbox?alert_id=eq.${alert.id}&kind=eq.push`)).length
  }
  // The number is what comes before the switch is touched. `Missed cadence` starts off with 0 and
  // gives 1 - 0 = 1 after the flip; the others go from 1 to 0.
  for (const [name, type, before] of [
    ['Guard unresponsive', 'HEARTBEAT_FAILURE', 1],
    ['Missed cadence', 'MISSED_SCAN', 0],
    ['Credential expiry', 'CREDENTIAL_EXPIRING', 1],
  ] as const) {
    expect(await countPushes(type), name).toBe(before)
    await flip(name)
    expect(await countPushes(type), name).toBe(1 - before)
  }
})

test('a schedule sends its report at the time that its card shows', async ({ page }) => {
  const admin = await foundAgency()
  await signIn(page, admin.email)
  await expect(page.locator('#nav-command')).toBeVisible()
  await page.goto('/dashboard#/settings')
  await button(page, 'Email Reports').click()
  await button(page, 'New Report').click()
  const dialog = page.getByRole('dialog')
  await dialog.getByLabel('Report Name').fill('Morning summary')
  const choose = async (label: string, option: string) => {
    await dialog.getByLabel(label).click()
    await page.getByRole('option', { name: option, exact: true }).click()
  }
  await choose('Report Period', 'Daily')
  await choose('Timezone', 'America/Phoenix')
  const recipient = dialog.getByLabel('Recipient', { exact: true })
  // The second address has no dot in its domain. One bad address is enough for the message, and no
  // report can be created yet.
  await recipient.fill('Client@Mill.test, Kim Lee <kim@mill>')
  await button(page, 'Add').click()
  await expect(dialog.getByText('Enter a valid email address')).toBeVisible()
  await expect(button(page, 'Create Report')).toBeDisabled()
  // The comma inside the quoted name must not split the address. Two recipients come out, without
  // names and in lower case.
  await recipient.fill('Client@Mill.test, "Lee, Kim" <kim@mill.test>')
  await button(page, 'Add').click()
  await button(page, 'Create Report').click()
  await expect(dialog).toBeHidden()

  const schedules = `scheduled_reports?organization_id=eq.${admin.organizationId}`
  const [schedule] = await rows<{ next_scheduled_at: string; recipients: string[] }>(schedules)
  expect(schedule?.recipients).toEqual(['client@mill.test', 'kim@mill.test'])
  const next = new Date(String(schedule?.next_scheduled_at))
  expect(next.getTime()).toBeGreaterThan(Date.now())
  // Phoenix is seven hours behind UTC all year, without summer time, so 8:00 there is 15:00 UTC on
  // any day.
  expect(next.getUTCHours()).toBe(15)
  await expect(page.getByText('Daily at 8:00 AM')).toBeVisible()
  await expect(page.getByText(/^\w+ \d+, \d+, 8:00 AM$/)).toBeVisible()

  const runJobs = () => send('/functions/v1/run-jobs', localKeys.serviceKey, 'POST', {})
  const mails = () => rows('outbox?kind=eq.email&payload->>subject=like.*Morning summary*')
  // The first run must send nothing, as the time lies ahead. Setting it to now makes the schedule
  // due for the second run.
  await runJobs()
  expect(await mails()).toHaveLength(0)
  await rows(schedules, 'PATCH', { next_scheduled_at: new Date().toISOString() })
  await runJobs()
  await expect.poll(async () => (await mails()).length, 'one for each recipient').toBe(2)

  // Somebody has taken a site off the payroll.
  const { organizationId: organization_id } = admin
  const [pier] = await rows<{ id: string }>('sites', 'POST', { organization_id, name: 'Pier' })
  await rows('sites', 'POST', { organization_id, name: 'Quay' })
  const wages = { organization_id, name: 'Wages', report_type: 'payroll_report', frequency: 'weekly' }
  // The payroll report lists Pier alone, so the page has to name Quay as the site left out.
  await rows('scheduled_reports', 'POST', { ...wages, recipients: ['pay@mill.test'], site_ids: [pier?.id] })
  await page.reload()
  await button(page, 'Email Reports').click()
  await expect(page.getByText('1 sent')).toBeVisible()
  await expect(page.getByText('The hours at Quay are missing in “Wages”.')).toBeVisible()
})
