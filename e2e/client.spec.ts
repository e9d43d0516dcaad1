import { expect, test } from '@playwright/test'
import { addSite, openOffice } from './agencyPeople.ts'
import { button, signIn } from './app.ts'
import { callFunction, foundAgency, rows, signInElsewhere } from './backend.ts'
import { recordBusyMonth, uploadPhoto } from './busyMonth.ts'

const PHONE = { width: 390, height: 844 }
const PHOTOS = 40

test("a client's mails tell of its sites, of others after a yes, and to whom they go", async ({ browser }) => {
  test.setTimeout(120_000)
  const page = await openOffice(browser)
  const { email, siteId, organizationId: organization_id } = await recordBusyMonth()
  await rows('sites', 'POST', {
    ...{ organization_id, name: 'Mill Yard', client_name: 'Northern Mills', location_lat: 37.8, location_lng: -122.28 },
    ...{ address: '900 Market Street, Oakland, CA 94607', contact_name: 'Rita Moss', contact_phone: '(555) 123-4567' },
  })
  const readSites = async () => {
    const [schedule] = await rows<{ site_ids: string[] | null }>(
      `scheduled_reports?organization_id=eq.${organization_id}&name=eq.Monday report`,
    )
    return schedule?.site_ids
  }
  await signIn(page, email)
  await expect(page.locator('#nav-command')).toBeVisible()
  await page.goto('/dashboard#/settings')
  await button(page, 'Email Reports').click()
  await button(page, 'New Report').click()
  await page.getByLabel('Report Name').fill('Monday report')
  await page.getByLabel('Recipient', { exact: true }).fill('Karen.Liu@bayline.test')
  await button(page, 'Bayline Terminal').click()
  await button(page, 'Create Report').click()
  await expect(page.getByText('Weekly on Monday at 8:00 AM')).toBeVisible()
  expect(await readSites()).toEqual([siteId])

  await button(page, /^Edit/).click()
  const site = button(page, 'Bayline Terminal')
  await site.click()
  await button(page, 'Save Changes').click()
  const question = page.getByRole('dialog', { name: 'Tell them about these sites?' })
  await expect(question.getByRole('listitem')).toHaveText(['Mill Yard, Northern Mills'])
  await question.getByRole('button', { name: 'Cancel' }).click()
  await site.click()
  await button(page, 'Save Changes').click()
  await expect(page.getByRole('dialog')).toHaveCount(0)
  expect(await readSites()).toEqual([siteId])

  await page.locator('#nav-sites').click()
  // On a slow line the second building is there before the offer for the first one.
  let answer = () => {}
  const isLineBack = new Promise<void>((resolve) => (answer = resolve))
  await page.route(/scheduled_reports/, (route) => isLineBack.then(() => route.continue()))
  await addSite(page, 'Bayline North', 'Bayline Logistics', [])
  await addSite(page, 'Bayline South', 'Bayline Logistics', [])
  // Whoever is called away meanwhile finds the offers on the way back.
  await page.locator('#nav-command').click()
  let answers = 0
  page.on('requestfinished', (request) => void (request.url().includes('scheduled_reports') && answers++))
  answer()
  await expect.poll(() => answers).toBeGreaterThanOrEqual(2)
  await page.locator('#nav-sites').click()
  for (const name of ['Bayline North', 'Bayline South']) {
    const offer = page.getByRole('dialog').filter({ hasText: name })
    // The report lacked the first one when the second one was looked at.
    await offer.getByRole('checkbox', { name: 'Monday report' }).check()
    await offer.getByRole('button', { name: 'Add Site' }).click()
    await expect(offer).toBeHidden()
  }
  expect(await readSites()).toHaveLength(3)

  // Whoever reads of one building alone has nothing to do with the next.
  const owners = { organization_id, name: 'Owners', report_type: 'shift_summary', frequency: 'weekly' }
  await rows('scheduled_reports', 'POST', { ...owners, site_ids: [siteId], recipients: ['board@terminal.test'] })
  // The offer comes once the form has closed, perhaps while that is still awaited.
  await page.addLocatorHandler(button(page, 'Add Site'), (add) => add.click())
  const expectSites = (heading: string, count: number) =>
    expect(async () => {
      await expect(page.getByRole('heading', { name: heading })).toBeVisible()
      expect(await readSites()).toHaveLength(count)
    }).toPass({ timeout: 15_000 })
  await button(page, /^Mill Yard/).click()
  await button(page, 'Edit').click()
  await page.getByRole('dialog').getByRole('combobox', { name: 'Client' }).click()
  await page.getByRole('option', { name: 'Bayline Logistics' }).click()
  await button(page, 'Save Changes').click()
  await expectSites('Mill Yard', 4)
  await expect(page.getByRole('dialog')).toHaveCount(0)
  const schedules = `scheduled_reports?organization_id=eq.${organization_id}&name=eq.Owners&select=site_ids`
  expect(await rows(schedules)).toEqual([{ site_ids: [siteId] }])

  // Whoever has left the client would go on reading of it.
  await button(page, 'Bayline Logistics').click()
  await button(page, 'Edit').click()
  await page.getByLabel('Email').fill('nina@bayline.test')
  await button(page, 'Save Changes').click()
  await expect(page.getByText('Still addressed to karen.liu@bayline.test: “Monday report”.')).toBeVisible()
})

test('a client who moves to another building goes on getting reports', async ({ browser }) => {
  const page = await openOffice(browser)
  const { organizationId: organization_id, email } = await foundAgency()
  await rows('clients', 'POST', { organization_id, name: 'Kestrel Air', contact_email: 'ops@kestrel.test' })
  await rows('clients', 'POST', { organization_id, name: 'Northern Mills', contact_email: 'rita@mills.test' })
  const [site, yard] = await rows<{ id: string }>('sites', 'POST', [
    { organization_id, name: 'Hangar 2', client_name: 'Kestrel Air' },
    { organization_id, name: 'Coal Yard', client_name: 'Northern Mills' },
  ])
  const report = { organization_id, report_type: 'shift_summary' }
  await rows('scheduled_reports', 'POST', [
    { ...report, name: 'Kestrel', frequency: 'monthly', site_ids: [site?.id], recipients: ['ops@kestrel.test'] },
    { ...report, name: 'Both', frequency: 'daily', site_ids: [site?.id, yard?.id], recipients: ['owner@yard.test'] },
    {
      ...report,
      name: 'Passed on',
      frequency: 'daily',
      site_ids: [site?.id, yard?.id],
      recipients: ['rita@mills.test'],
    },
  ])
  await rows(`sites?id=eq.${site?.id}`, 'DELETE')
  await signIn(page, email)
  await page.locator('#nav-settings').click()
  await button(page, 'Email Reports').click()
  await expect(page.getByText('Stopped. Hangar 2 was deleted.')).toBeVisible()

  await page.addLocatorHandler(button(page, 'Add Site'), (add) => add.click())
  await page.locator('#nav-sites').click()
  await button(page, 'Add New Site').waitFor()
  await page.waitForLoadState('networkidle')
  // By a colleague, since the page was opened.
  await rows(`clients?organization_id=eq.${organization_id}&name=eq.Kestrel Air`, 'PATCH', { name: 'Kestrel Airways' })
  await addSite(page, 'Hangar 7', 'Kestrel Airways', [])
  const expectSites = (heading: string, site_ids: unknown[]) =>
    expect(async () => {
      await expect(page.getByRole('heading', { name: heading })).toBeVisible()
      const schedules = `scheduled_reports?organization_id=eq.${organization_id}&last_of=is.null&frequency=eq.monthly`
      const [stored] = await rows(`${schedules}&select=is_active,site_ids`)
      expect(stored).toEqual({ is_active: true, site_ids })
    }).toPass({ timeout: 15_000 })
  const present = expect.not.stringMatching(String(site?.id))
  await expectSites('Hangar 7', [present])
  const daily = `scheduled_reports?organization_id=eq.${organization_id}&last_of=is.null&frequency=eq.daily&order=name`
  expect(await rows(`${daily}&select=name,site_ids`)).toEqual([
    { name: 'Both', site_ids: [yard?.id, present] },
    { name: 'Passed on', site_ids: [yard?.id] },
  ])
})

test('a shared report shows its incident first, and prints once all photos are there', async ({ browser }) => {
  test.setTimeout(120_000)
  const { email, siteId, organizationId: organization_id } = await recordBusyMonth()
  const reports = `shift_reports?site_id=eq.${siteId}&status=eq.INCIDENT_REVIEW&order=date&limit=1`
  const [report] = await rows<{ id: string; shift_id: string; shift_start_time: string }>(reports)
  const [entry] = await rows<{ user_id: string; metadata: object }>(
    `log_entries?shift_id=eq.${report?.shift_id}&type=eq.INCIDENT`,
  )
  const folder = `${entry?.user_id}/${organization_id}`
  const start = Date.parse(String(report?.shift_start_time))
  const more = Array.from({ length: PHOTOS - 1 }, async (_, n) => ({
    ...{ organization_id, user_id: entry?.user_id, shift_id: report?.shift_id, site_id: siteId, type: 'INCIDENT' },
    ...{ content: 'Damage', audience: 'both' },
    metadata: { ...entry?.metadata, photos: [await uploadPhoto('3/wet-floor', folder, `wet-floor-${n}`)] },
    timestamp: new Date(start + 3 * 3_600_000 + n * 60_000).toISOString(),
  }))
  await rows('log_entries', 'POST', await Promise.all(more))
  const admin = await signInElsewhere(email)
  const link = await callFunction('create-report-share-link', admin, { reportId: report?.id })

  const reader = await (await browser.newContext({ viewport: PHONE })).newPage()
  // What the paper would lack.
  await reader.addInitScript(() => {
    const countMissing = () => [...document.images].filter(({ naturalWidth }) => naturalWidth === 0).length
    const paper = { countMissing, missing: [] as number[] }
    window.print = () => paper.missing.push(countMissing())
    Object.assign(window, { paper })
  })
  await reader.goto((link as { shareUrl: string }).shareUrl)
  await expect(reader.getByRole('img', { name: /^Incident \d+, photo 1$/ })).toHaveCount(PHOTOS)
  await expect(reader.getByText('A panel of the north fence').first()).toBeInViewport({ ratio: 1 })
  const ask = (question: string) => reader.evaluate<unknown>(question)
  expect(await ask('paper.countMissing()')).toBeGreaterThan(0)
  await button(reader, 'Print').click()
  await expect.poll(() => ask('paper.missing')).toEqual([0])
})
