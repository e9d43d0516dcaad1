import { expect, type Locator, type Page, test } from '@playwright/test'
import { button, signIn } from './app.ts'
import { rows } from './backend.ts'
import { replaceMapProvider } from './mapProvider.ts'
import { beginPatrol, HELD_PHONE, hireLicensedOfficer } from './patrolPhone.ts'

test.use(HELD_PHONE)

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

  await tap(page.getByRole('button', { name: 'Initiate Patrol' }))
  await page.getByLabel('Patrol Location').selectOption(siteId)
  // The phone's own list opens with one tap and is chosen from with another.
  taps += 2
  await tap(button(page, 'Continue to Briefing'))
  await tap(page.getByRole('checkbox', { name: 'I have read all site instructions' }))
  await tap(button(page, 'Authorize Deployment'))
  await expect(page.getByText('Patrol Started', { exact: true })).toBeVisible()
  expect(taps).toBeLessThanOrEqual(6)
  expect(await findButtonsUnderToasts(page)).toEqual([])

  taps = 0
  await tap(button(page, 'Report incident'))
  const description = page.getByPlaceholder('Describe the incident details...')
  await tap(description)
  await description.pressSequentially('Fence cut')
  await page.goBack()
  await button(page, 'Keep Editing').click()
  await tap(button(page, 'SUBMIT REPORT'))
  await expect(page.getByText('Incident Reported', { exact: true })).toBeVisible()
  expect(taps).toBeLessThanOrEqual(4)
  const readIncidents = () => rows(`log_entries?user_id=eq.${id}&type=eq.INCIDENT&content=like.*Fence cut&select=id`)
  await expect.poll(readIncidents).toHaveLength(1)

  await button(page, 'Check In').tap()
  await expect(button(page, 'Complete Check-In')).toBeVisible()
  await page.goBack()
  await expect(button(page, 'Complete Check-In')).toBeHidden()
  await expect(button(page, 'End current shift'), 'Back closes the sheet alone').toBeVisible()
})

test('the set-up tells a slow list from none, and a failed one can be asked for again', async ({ page, context }) => {
  const { email, siteId, place } = await hireLicensedOfficer()
  await context.setGeolocation({ ...place, accuracy: 10 })
  await replaceMapProvider(page)
  let release = () => {}
  const held = new Promise<void>((done) => {
    release = done
  })
  const lists = /\/rest\/v1\/listed_sites\?.*organization_id/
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
  // Unless a live channel that joined late has read the list again by itself.
  await retry.tap({ timeout: 5000 }).catch(() => {})
  await page.getByLabel('Patrol Location').selectOption(siteId)
  await expect(page.getByRole('button', { name: 'Continue to Briefing' })).toBeEnabled()
})

test('each client reads of its own patrol alone, also when the next one begins at once and ends without a network', async ({
  page,
  context,
}) => {
  test.setTimeout(120_000)
  const { email, id, siteId, place } = await hireLicensedOfficer()
  const [site] = await rows<object>(`sites?id=eq.${siteId}&select=organization_id,location_lat,location_lng`)
  const [docks] = await rows<{ id: string }>('sites', 'POST', { ...site, name: 'Southern Docks', client_name: 'Docks' })
  await replaceMapProvider(page)
  await signIn(page, email)

  const end = async () => {
    await button(page, 'End current shift').tap()
    await button(page, 'Confirm End of Watch').tap()
    await expect(page.getByRole('button', { name: 'Initiate Patrol' })).toBeVisible({ timeout: 30_000 })
  }

  await beginPatrol(page, siteId, place)
  await button(page, 'Report incident').tap()
  await page.getByPlaceholder('Describe the incident details...').fill('Fence cut')
  await button(page, 'SUBMIT REPORT').tap()
  await expect(page.getByText('Incident Reported', { exact: true })).toBeVisible()
  await end()

  await beginPatrol(page, String(docks?.id), place, 11)
  // The sheet has never been opened, and its code must be there all the same.
  await page.waitForLoadState('networkidle')
  await context.setOffline(true)
  await end()
  const endedAt = Date.now()
  await page.waitForTimeout(3000)
  await context.setOffline(false)
  const readShifts = () => rows<{ status: string; end_time: string }>(`shifts?user_id=eq.${id}&order=start_time`)
  await expect.poll(async () => (await readShifts()).map(({ status }) => status)).toEqual(['COMPLETED', 'COMPLETED'])
  expect(Date.parse(String((await readShifts())[1]?.end_time))).toBeLessThanOrEqual(endedAt)
  await expect(page.getByRole('button', { name: 'Initiate Patrol' })).toBeVisible()
  await expect(page.locator('main')).toContainText(/Shifts\s*2/i)
  const reports = await rows<{ summary: string }>(`shift_reports?guard_id=eq.${id}&order=shift_start_time`)
  expect(reports.map(({ summary }) => summary.includes('Fence cut'))).toEqual([true, false])
})

function findButtonsUnderToasts(page: Page): Promise<(string | null)[]> {
  return page.locator(':has(> * > [aria-label="Dismiss"])').evaluateAll((toasts) =>
    [...document.querySelectorAll('button')]
      .filter((button) => {
        const { x, y, width, height } = button.getBoundingClientRect()
        // The rest of the page can be scrolled to.
        const lowestY = button.closest('main')?.getBoundingClientRect().bottom ?? window.innerHeight
        const middleY = y + height / 2
        const top = middleY < lowestY && document.elementFromPoint(x + width / 2, middleY)
        return top && toasts.some((toast) => toast.contains(top) && !toast.contains(button))
      })
      .map((button) => button.ariaLabel || button.textContent),
  )
}
