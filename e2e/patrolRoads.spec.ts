import { expect, type Locator, test } from '@playwright/test'
import { addArguments, signIn } from './app.ts'
import { rows } from './backend.ts'
import { MAP_BROWSER_ARGUMENTS, replaceMapProvider } from './mapProvider.ts'
import { hireLicensedOfficer } from './patrolPhone.ts'

test.use({
  launchOptions: addArguments(...MAP_BROWSER_ARGUMENTS),
  permissions: ['geolocation'],
  contextOptions: { reducedMotion: 'reduce' },
  viewport: { width: 390, height: 844 },
  hasTouch: true,
})

test.afterEach(({ page }) => page.unrouteAll({ behavior: 'ignoreErrors' }))

test('a patrol starts within six taps, and an incident is reported within four', async ({ page, context }) => {
  test.setTimeout(90_000)
  const { email, id, siteId, place } = await hireLicensedOfficer()
  await context.setGeolocation({ ...place, accuracy: 10 })
  await replaceMapProvider(page)
  await signIn(page, email)

  let taps = 0
  const tap = async (target: Locator) => {
    await target.tap()
    taps++
  }
  const button = (name: string) => page.getByRole('button', { name, exact: true })

  await tap(page.getByRole('button', { name: 'Initiate Patrol' }))
  await page.getByLabel('Patrol Location').selectOption(siteId)
  // The phone's own list opens with one tap and is chosen from with another.
  taps += 2
  await tap(button('Continue to Briefing'))
  await tap(page.getByRole('checkbox', { name: 'I have read all site instructions' }))
  await tap(button('Authorize Deployment'))
  await expect(page.getByText('Patrol Started', { exact: true })).toBeVisible()
  expect(taps).toBeLessThanOrEqual(6)

  taps = 0
  await tap(button('Report incident'))
  const description = page.getByPlaceholder('Describe the incident details...')
  await tap(description)
  await description.pressSequentially('Fence cut')
  await tap(button('SUBMIT REPORT'))
  await expect(page.getByText('Incident Reported', { exact: true })).toBeVisible()
  expect(taps).toBeLessThanOrEqual(4)
  const readIncidents = () => rows(`log_entries?user_id=eq.${id}&type=eq.INCIDENT&content=like.*Fence cut&select=id`)
  await expect.poll(readIncidents).toHaveLength(1)
})

test('the set-up tells a slow list from none, and a failed one can be asked for again', async ({ page, context }) => {
  const { email, siteId, place } = await hireLicensedOfficer()
  await context.setGeolocation({ ...place, accuracy: 10 })
  await replaceMapProvider(page)
  let release = () => {}
  const held = new Promise<void>((done) => {
    release = done
  })
  const lists = /\/rest\/v1\/sites\?.*organization_id/
  await page.route(lists, async (route) => {
    await held
    await route.fulfill({ status: 500, json: { message: 'Out of memory' } })
  })
  await signIn(page, email)
  await page.getByRole('button', { name: 'Initiate Patrol' }).tap()
  await expect(page.getByText('Loading sites…').first()).toBeVisible()
  release()
  const retry = page.getByRole('button', { name: 'Retry', exact: true })
  await expect(retry).toBeVisible()
  await expect(page.getByText('No sites yet')).toBeHidden()
  await page.unroute(lists)
  await retry.tap()
  await page.getByLabel('Patrol Location').selectOption(siteId)
  await expect(page.getByRole('button', { name: 'Continue to Briefing' })).toBeEnabled()
})
