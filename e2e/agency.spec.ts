import { readFileSync } from 'node:fs'
import { expect, test } from '@playwright/test'
import {
  addClient,
  addSite,
  holdBeforeCamera,
  openOffice,
  openPhone,
  PIER,
  photographCard,
  printCode,
  scan,
  startPatrol,
  waitForClosing,
} from './agencyPeople.ts'
import { button, NEW_PASSWORD, signIn } from './app.ts'
import { readMailLink, rows } from './backend.ts'

const HOUR_MS = 3_600_000
const CHECKPOINTS = ['Office door', 'Quay gate']
const INCIDENT = 'Fence cut open beside the quay gate'
const HANDOFF = 'Check the fence every hour.'

test.use({ actionTimeout: 20_000 })

test('one night at a new agency, from its sign-up to the paid hours', async ({ browser }) => {
  test.setTimeout(300_000)
  const run = crypto.randomUUID().slice(0, 8)
  const agency = `Harbor Watch ${run}`
  const [admin, guard, client] = ['ana', 'ruben', 'rita'].map((name) => `${name}.${run}@harbor.test`) as [
    string,
    string,
    string,
  ]
  const office = await openOffice(browser)
  const phone = await openPhone(browser)
  const feed = office.getByRole('region', { name: 'Live feed' })
  const codes: string[] = []

  await test.step('the agency signs up', async () => {
    await office.goto('/login')
    await button(office, 'Create Account').click()
    await office.getByLabel('Agency / Org Name').fill(agency)
    await office.getByLabel('Admin Full Name').fill('Ana Ruiz')
    await office.getByLabel('Email Address').fill(admin)
    await office.getByLabel('Password').fill(NEW_PASSWORD)
    await office.getByLabel('Confirm').fill(NEW_PASSWORD)
    await button(office, 'Create Agency').click()
    await button(office, 'Skip').click()
  })

  await test.step('adds a client and a site, and prints its codes', async () => {
    await addClient(office, 'Calder Shipping', client)
    await addSite(office, 'Pier 7', 'Calder Shipping', CHECKPOINTS)
    for (const checkpoint of CHECKPOINTS) codes.push(await printCode(office, checkpoint))
  })

  await test.step('invites an officer, who accepts and photographs the licence', async () => {
    await office.locator('#nav-personnel').click()
    await button(office, 'Invite Guard').click()
    await office.getByLabel('Full Name').fill('Ruben Castillo')
    await office.getByLabel('Email Address').fill(guard)
    await button(office, 'Send Invitation').click()

    await phone.goto(await readMailLink(guard))
    await phone.getByLabel('Password').fill(NEW_PASSWORD)
    await phone.getByLabel('Confirm').fill(NEW_PASSWORD)
    await button(phone, 'Complete Setup').click()
    await expect(phone.getByText('Account Created Successfully')).toBeVisible()
    await button(phone, 'Sign In').click()
    await button(phone, 'Begin Setup').click()
    await holdBeforeCamera(phone, String(codes[0]))
    await photographCard(phone, 'front')
    await photographCard(phone, 'back')
    await button(phone, 'Verify Card').click()
    await button(phone, 'Save for Admin Review').click()
    await expect(phone.getByText('Awaiting verification')).toBeVisible()
  })

  await test.step('approves the licence that has come in meanwhile', async () => {
    const card = office.getByRole('listitem').filter({ hasText: 'Ruben Castillo' })
    await expect(card.getByText('Awaiting Review')).toBeVisible()
    await button(office, 'Ruben Castillo').click()
    await button(office, /^Guard License/).click()
    await office.getByLabel('Card Number').fill('G7001')
    await office.getByLabel('Expiration').fill('2099-05-01')
    await button(office, 'Approve').click()
    await waitForClosing(office)
  })

  await test.step('follows the patrol live', async () => {
    await office.locator('#nav-command').click()
    await startPatrol(phone, 'Pier 7')
    await expect(feed.getByText(/(Patrol Started|started shift) at Pier 7/)).toBeVisible()
    await scan(phone, String(codes[0]))
    await expect(feed.getByText('scanned Office door at Pier 7')).toBeVisible()

    const latitude = PIER.latitude + 0.0005
    await phone.context().setGeolocation({ ...PIER, latitude })
    await button(phone, 'Report incident').click()
    const photo = { name: 'fence.jpg', mimeType: 'image/jpeg', buffer: await office.screenshot({ type: 'jpeg' }) }
    await phone.getByLabel('Evidence files').setInputFiles(photo)
    await phone.getByLabel('HIGH', { exact: true }).check()
    await phone.getByPlaceholder('Describe the incident details...').fill(INCIDENT)
    await button(phone, 'SUBMIT REPORT').click()
    await waitForClosing(phone)
    await expect(feed.getByText(INCIDENT)).toBeVisible()
    // It stays until somebody has seen it.
    await expect(async () => {
      const alert = office.getByRole('alert').filter({ hasText: INCIDENT })
      await alert.getByLabel('Close alert').click({ timeout: 1000 })
      await expect(alert, 'closed by whoever had time to read it').toHaveCount(0, { timeout: 1000 })
    }).toPass()
    const [officer] = await rows<{ id: string }>(`profiles?email=eq.${guard}&select=id`)
    await expect
      .poll(() => rows(`guards?user_id=eq.${officer?.id}&select=current_location_lat`), { timeout: 45_000 })
      .toEqual([{ current_location_lat: latitude }])
  })

  await test.step('gets what the officer did without a network', async () => {
    await phone.waitForFunction(() => navigator.serviceWorker.controller)
    await phone.context().setOffline(true)
    await scan(phone, String(codes[1]))
    await button(phone, 'Check In').click()
    await phone.getByPlaceholder('Add any observations').fill('All quiet on the quay')
    await button(phone, 'Complete Check-In').click()
    await waitForClosing(phone)
    await expect(feed.getByText('scanned Quay gate')).toBeHidden()
    await phone.context().setOffline(false)
    await expect(feed.getByText('scanned Quay gate at Pier 7')).toHaveCount(1)
    await expect(feed.getByText('All quiet on the quay')).toHaveCount(1)
  })

  await test.step('the officer hands over and signs off', async () => {
    await button(phone, 'End current shift').click()
    await button(phone, 'Handoff Notes').click()
    await phone.getByPlaceholder('Any observations or instructions for the incoming officer...').fill(HANDOFF)
    await button(phone, 'Confirm End of Watch').click()
    await expect(phone.getByText('Completed patrol at Pier 7')).toBeVisible({ timeout: 60_000 })
  })

  await test.step('the administrator corrects the times and sends the report to the client', async () => {
    await office.locator('#nav-reports').click()
    await button(office, /^Ruben Castillo/).click()
    await button(office, 'Correct Shift Times').click()
    const end = Date.parse(`${await office.getByLabel('Shift End Time').inputValue()}Z`)
    const start = new Date(end - 8 * HOUR_MS).toISOString().slice(0, 16)
    await office.getByLabel('Shift Start Time').fill(start)
    await office.getByLabel('Reason for Correction').fill('The phone was started late')
    await button(office, 'Save & Update Report').click()
    await waitForClosing(office)
    await button(office, 'Email Report').click()
    await office.getByRole('radio', { name: client }).check()
    await button(office, 'Send Report').click()
    await expect(office.getByText(`Report emailed to ${client}`)).toBeVisible()
    await button(office, 'Copy Secure Share Link').click()
    await expect(office.getByText('Secure Link Copied')).toBeVisible()
  })

  await test.step('who reads the mail and opens the report with its photo', async () => {
    const [mail] = await rows<{ payload: { html: string } }>(`outbox?kind=eq.email&payload->to=cs.["${client}"]`)
    const reader = await (await browser.newContext()).newPage()
    await reader.setContent(String(mail?.payload.html))
    await expect(reader.getByText(INCIDENT).first()).toBeVisible()
    await reader.goto(await office.evaluate(() => navigator.clipboard.readText()))
    await expect(reader.getByText('2 of 2 verified')).toBeVisible()
    await expect(reader.getByText(HANDOFF)).toHaveCount(0)
    await expect(reader.getByRole('img', { name: 'Incident 1, photo 1' })).toHaveJSProperty('complete', true)
  })

  await test.step('the corrected hours are paid', async () => {
    await office.locator('#nav-personnel').click()
    await button(office, 'Ruben Castillo').click()
    await expect(office.getByText('8h 0m')).toBeVisible()
    await button(office, /^Approve timesheet/).click()
    await expect(office.getByText('Shift marked as approved.')).toBeVisible()
    const download = office.waitForEvent('download')
    await button(office, 'Export').click()
    expect(readFileSync(await (await download).path(), 'utf8')).toMatch(/"8(\.0\d?)?","APPROVED"/)
  })

  await test.step('the operator sees the agency and answers its ticket', async () => {
    await office.locator('#nav-feedback').click()
    await office.getByRole('radio', { name: 'Support Request' }).check()
    await office.getByLabel('Subject').fill(`Invoice ${run}`)
    await office.getByLabel('Message').fill('Where do I find it?')
    await button(office, 'Send Feedback').click()
    await waitForClosing(office)

    const desk = await openOffice(browser)
    await signIn(desk, 'operator@demo.test')
    await desk.locator('#nav-super-admin').click()
    const open = (view: string) =>
      desk.getByRole('navigation', { name: 'Console' }).getByRole('button', { name: view }).click()
    await open('Organizations')
    await desk.getByRole('searchbox').fill(agency)
    await button(desk, new RegExp(agency)).click()
    await expect(desk.getByText(guard).first()).toBeVisible()
    await open('Feedback & Support')
    await desk.getByRole('searchbox').fill(run)
    await button(desk, new RegExp(`Invoice ${run}`)).click()
    await desk.getByRole('textbox', { name: 'Response' }).fill('It comes by mail tomorrow.')
    await button(desk, 'Send').click()
    await expect(desk.getByText('Response sent and email notification delivered')).toBeVisible()
  })
})
