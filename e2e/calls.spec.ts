import { type Browser, expect, type Page, test } from '@playwright/test'
import { openPhone, setUpPatrol } from './agencyPeople.ts'
import { button, signIn } from './app.ts'
import { foundAgency, rows } from './backend.ts'
import { license } from './patrolPhone.ts'

type Agency = Awaited<ReturnType<typeof foundAgency>>

async function call({ organizationId }: Agency, officerId: string, ...texts: string[]): Promise<void> {
  const alert = { organization_id: organizationId, officer_id: officerId, type: 'EMERGENCY' }
  for (const text of texts) await rows('admin_alerts', 'POST', { ...alert, details: `Ruben Castillo at Dock: ${text}` })
}
const card = (page: Page, text: string) => page.getByRole('alertdialog').filter({ hasText: text })
const acknowledge = (page: Page, text: string) =>
  card(page, text).getByRole('button', { name: 'Acknowledge emergency alert' }).click()

async function openAs(browser: Browser, email: string): Promise<Page> {
  const page = await (await browser.newContext()).newPage()
  await signIn(page, email)
  return page
}

test('a call for help reaches every administrator, wherever in the app, and one answers for all', async ({
  page,
  browser,
}) => {
  const agency = await foundAgency()
  const officer = await agency.addPerson(`ruben.${agency.email}`, 'Ruben Castillo', 'GUARD')
  const owner = await agency.addPerson(`noor.${agency.email}`, 'Noor Haddad', 'ADMIN')
  await signIn(page, agency.email)
  const patrol = await openAs(browser, `noor.${agency.email}`)
  await button(patrol, 'Initiate Deployment').click()
  await expect(button(patrol, 'Initiate Deployment')).toBeHidden()

  await call(agency, officer, 'Smoke in the cellar', 'Door forced')
  await call(agency, owner, 'My own')
  for (const screen of [page, patrol]) await expect(card(screen, 'Door forced')).toBeVisible()
  await expect(card(page, 'My own')).toBeVisible()
  await expect(card(patrol, 'My own')).toHaveCount(0)

  await acknowledge(patrol, 'Door forced')
  await expect(card(page, 'Door forced')).toHaveCount(0)
  await expect(page.getByText('Noor Haddad is on it')).toBeVisible()
  await page.context().setOffline(true)
  await acknowledge(patrol, 'Smoke in the cellar')
  await expect(patrol.getByRole('alertdialog')).toHaveCount(0)
  await page.context().setOffline(false)
  await expect(card(page, 'Smoke in the cellar')).toHaveCount(0)
})

test('an administrator on patrol can call for help while calls of others are open', async ({ browser }) => {
  const agency = await foundAgency()
  const officer = await agency.addPerson(`ruben.${agency.email}`, 'Ruben Castillo', 'GUARD')
  await license(agency.id)
  const pier = { location_lat: 37.8044, location_lng: -122.2712, instructions: 'Walk the quay first.' }
  const [site] = await rows<{ id: string }>('sites', 'POST', {
    organization_id: agency.organizationId,
    name: 'Pier 7',
    ...pier,
  })
  const phone = await openPhone(browser)
  await signIn(phone, agency.email)
  await button(phone, 'Open menu').click()
  await button(phone, 'Initiate Deployment').click()
  await setUpPatrol(phone, String(site?.id))
  await call(agency, officer, 'Smoke in the cellar', 'Door forced', 'Man overboard')
  await expect(card(phone, 'Door forced')).toBeVisible()
  await button(phone, 'Report incident').click()
  await phone.getByLabel('CRITICAL', { exact: true }).check()
  await phone.getByPlaceholder('Describe the incident details...').fill('I am alone')
  await button(phone, 'SUBMIT REPORT').click()
  await expect.poll(() => rows(`admin_alerts?officer_id=eq.${agency.id}`)).toHaveLength(1)
})

test('calls lie over the guided tour, and those below the edge of the screen are counted and reached', async ({
  page,
}) => {
  const agency = await foundAgency()
  const officer = await agency.addPerson(`ruben.${agency.email}`, 'Ruben Castillo', 'GUARD')
  await rows(`profiles?id=eq.${agency.id}`, 'PATCH', { onboarding_status: { admin: false } })
  await signIn(page, agency.email)
  await expect(page.getByText('Quick Tour')).toBeVisible()

  // Only the newest calls of one officer are shown.
  const other = await agency.addPerson(`cem.${agency.email}`, 'Cem Ulu', 'GUARD')
  await call(agency, other, 'First', 'Second', 'Third')
  await call(agency, officer, 'Fourth', 'Fifth', 'Sixth')
  await acknowledge(page, 'Sixth')
  await expect(card(page, 'Sixth')).toHaveCount(0)
  const more = button(page, /more below/)
  // The cards are larger on a wall.
  for (const viewport of [page.viewportSize(), { width: 1920, height: 1080 }]) {
    if (viewport) await page.setViewportSize(viewport)
    await card(page, 'Fifth').scrollIntoViewIfNeeded()
    await expect(more).toBeInViewport()
    await expect(async () => {
      if (await more.isVisible()) await more.click()
      await expect(card(page, 'First')).toBeInViewport({ ratio: 0.9, timeout: 1000 })
    }).toPass()
    await button(page, /more above/).click()
    await expect(card(page, 'Fifth')).toBeInViewport({ ratio: 0.9 })
  }
  await more.click()
  await call(agency, officer, 'Seventh')
  await expect(card(page, 'Seventh'), 'whatever was read meanwhile').toBeInViewport({ ratio: 0.9 })
})

test('the pin of a call for help opens its officer, once', async ({ page }) => {
  await page.setViewportSize({ width: 1440, height: 900 })
  const agency = await foundAgency()
  const officer = await agency.addPerson(`ruben.${agency.email}`, 'Ruben Castillo', 'GUARD')
  const patrol = { status: 'ON_PATROL', site_name: 'Dock', shift_start_time: new Date() }
  await rows('guards', 'POST', { ...patrol, user_id: officer, organization_id: agency.organizationId })
  await signIn(page, agency.email)
  await page.locator('#nav-sites').click()
  await call(agency, officer, 'Man overboard')
  await button(page, 'View officer on map').click()
  const row = page.getByRole('button', { name: /^Ruben Castillo/ })
  await expect(row).toHaveAttribute('aria-expanded', 'true')
  await row.click()
  await expect(row).toHaveAttribute('aria-expanded', 'false')
  await page.goBack()
  await expect(button(page, 'Add New Site').first()).toBeVisible()
  await page.locator('#nav-live').click()
  await expect(row).toHaveAttribute('aria-expanded', 'false')
})

test('a call from a bad line leads to its incident, which arrives after it', async ({ page }) => {
  const { organizationId: organization_id, email, addPerson } = await foundAgency()
  const officer = await addPerson(`ruben.${email}`, 'Ruben Castillo', 'GUARD')
  await signIn(page, email)
  const id = crypto.randomUUID()
  const alert = { id, organization_id, officer_id: officer, type: 'EMERGENCY', metadata: { incidentId: id } }
  await rows('admin_alerts', 'POST', { ...alert, details: 'Ruben Castillo at Dock: Smoke in the cellar' })
  await button(page, 'View incident').click()
  const notice = page.getByText(/^The incident of this link/)
  await expect(notice).toContainText('has not arrived yet')
  const metadata = { severity: 'CRITICAL' }
  const entry = { id, organization_id, user_id: officer, type: 'INCIDENT', audience: 'both', metadata }
  await rows('log_entries', 'POST', { ...entry, content: 'Smoke in the cellar' })
  await expect(notice).toBeHidden()
  await button(page, 'Mark Reviewed').click()
  await expect(page.getByRole('heading', { name: 'Is Ruben Castillo safe?' })).toBeVisible()
  await button(page, 'Confirm').click()
  await expect(button(page, 'Undo')).toBeVisible()
})

test('silent phones out of sight are counted, also beside a form', async ({ page }) => {
  await page.setViewportSize({ width: 390, height: 844 })
  const agency = await foundAgency()
  for (const name of ['Ruben', 'Cem', 'Noor', 'Ines']) {
    const officer_id = await agency.addPerson(`${name}.${agency.email}`.toLowerCase(), name, 'GUARD')
    const alert = { organization_id: agency.organizationId, officer_id, type: 'GUARD_UNRESPONSIVE' }
    await rows('admin_alerts', 'POST', { ...alert, details: `${name} at Dock: phone silent` })
  }
  await signIn(page, agency.email)
  const findAll = () =>
    expect(async () => {
      await button(page, /more below/).click({ timeout: 1000 })
      await expect(page.getByText('Ruben at Dock')).toBeInViewport({ timeout: 1000 })
    }).toPass()
  await findAll()
  await button(page, /more above/).click()
  await expect(page.getByText('Ines at Dock')).toBeInViewport()
  await page.goto('/dashboard#/sites')
  await button(page, 'Add New Site').first().click()
  await expect(page.getByRole('dialog').getByText('Ines at Dock')).toBeInViewport()
  await findAll()
})

test('a screen says that it will be signed out, and afterwards that no calls arrive', async ({ page }) => {
  const agency = await foundAgency()
  const { id, email } = agency
  await signIn(page, email)
  const change = (changes: object) => rows(`user_sessions?user_id=eq.${id}`, 'PATCH', changes)
  // Until the device knows its row, a reload would begin another.
  await page.waitForFunction(() => localStorage.getItem('tq_session_id') !== null)
  await change({ sign_out_at: new Date(Date.now() + 3_600_000).toISOString() })
  await page.reload()
  await expect(page.getByText(/^This screen will be signed out at/)).toBeVisible()
  await call(agency, id, 'Smoke in the cellar')
  await expect(card(page, 'Smoke in the cellar')).toBeVisible()
  await button(page, 'Sign In Again').click({ trial: true })

  await change({ is_active: false, force_logout_at: new Date().toISOString() })
  await expect(page.getByText('No calls for help arrive here')).toBeVisible()
  await signIn(page, email)
  await button(page, 'Sever Link').click()
  await expect(button(page, 'Sign In')).toBeVisible()
  await expect(page.getByText('No calls for help arrive here')).toBeHidden()
})
