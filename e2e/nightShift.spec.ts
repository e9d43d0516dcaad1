import { expect, type Page, type Route, test } from '@playwright/test'
import { localKeys } from '../local-backend/keys.ts'
import { BACKEND_URL } from '../playwright.config.ts'
import type { LogEntry } from '../src/types/log.ts'
import { findEntryMedia } from '../src/utils/entryMedia.ts'
import { button, fillInSignIn, readAccessToken, signIn } from './app.ts'
import { rows } from './backend.ts'
import { replaceMapProvider } from './mapProvider.ts'
import { beginPatrol, HELD_PHONE, hireLicensedOfficer, type Staff } from './patrolPhone.ts'
import { takePictures } from './sheetWork.ts'

test.use(HELD_PHONE)
test.afterEach(({ page }) => page.unrouteAll({ behavior: 'ignoreErrors' }))

const BACKEND = /\/(rest|auth|functions|storage)\/v1\//
const METRES_NORTH = 1 / 111_195

/** An officer who has just begun a patrol at the gate. */
async function goOnPatrol(page: Page): Promise<Staff> {
  const staff = await hireLicensedOfficer()
  await replaceMapProvider(page)
  await signIn(page, staff.email)
  await beginPatrol(page, staff.siteId, staff.place)
  return staff
}

/** The line shows bars, but nothing comes back. Returns the function that ends it. */
async function silence(page: Page): Promise<() => Promise<void>> {
  const held: Route[] = []
  await page.route(BACKEND, (route) => void held.push(route))
  return async () => {
    await page.unroute(BACKEND)
    await Promise.all(held.map((route) => route.abort('connectionreset').catch(() => {})))
  }
}

async function report(page: Page, text: string, severity = 'LOW') {
  await button(page, 'Report incident').tap()
  await page.getByLabel(severity, { exact: true }).check()
  await page.getByPlaceholder('Describe the incident details...').fill(text)
}

const NOTICE = 'Nobody knows of your incident yet'

test('a call for help that nobody has heard says so until somebody can', async ({ page }) => {
  test.setTimeout(120_000)
  const { id, email } = await goOnPatrol(page)
  const answer = await silence(page)
  await report(page, 'Man with a knife', 'CRITICAL')
  await button(page, 'SUBMIT REPORT').tap()
  await expect(page.getByRole('dialog')).toBeHidden()
  await expect(page.getByText(NOTICE)).toBeVisible()
  await expect(page.getByText('Incident Reported', { exact: true })).toBeHidden()

  const headers = { Authorization: `Bearer ${await readAccessToken(page)}`, apikey: localKeys.anonKey }
  await fetch(`${BACKEND_URL}/auth/v1/logout?scope=global`, { method: 'POST', headers })
  await answer()
  await expect(page.getByText('An incident reported on this device was not sent')).toBeVisible({ timeout: 60_000 })
  await expect(page.getByText('Man with a knife')).toBeHidden()
  await fillInSignIn(page, email)
  await expect.poll(() => rows(`admin_alerts?officer_id=eq.${id}`), { timeout: 60_000 }).toHaveLength(1)
  await expect(button(page, 'End current shift')).toBeVisible()
  await expect(page.getByText(NOTICE)).toBeHidden()
})

test('what is recorded names the place where the officer stands now', async ({ page, context }) => {
  test.setTimeout(120_000)
  const { id, place } = await goOnPatrol(page)
  // Two kilometres from the site, and no check-in since the start.
  await context.setGeolocation({ ...place, latitude: place.latitude + 2000 * METRES_NORTH, accuracy: 9 })
  await report(page, 'Fence cut')
  await expect(page.getByText('GPS is valid, but this incident is 2.0km from')).toBeVisible()
  await button(page, 'SUBMIT REPORT').tap()
  await expect(page.getByText('Incident Reported', { exact: true })).toBeVisible()
  const [entry] = await rows<{ location_lat: number }>(`log_entries?user_id=eq.${id}&type=eq.INCIDENT`)
  expect(entry?.location_lat).toBeCloseTo(place.latitude + 2000 * METRES_NORTH, 5)
  await button(page, 'End current shift').tap()
  await expect(page.getByText('OFF-SITE (2.0km)')).toBeVisible()
  await button(page, 'Close').first().tap()
  await page.waitForTimeout(400)
  await context.clearPermissions()
  await button(page, 'End current shift').tap()
  await expect(page.getByText('UNKNOWN', { exact: true })).toBeVisible()
})

test('what was photographed for a report is there again after the phone has ended the page', async ({ page }) => {
  const { id } = await goOnPatrol(page)
  await report(page, 'Fence cut')
  await page.getByLabel('Evidence files').setInputFiles(takePictures(2))
  await expect(page.getByText('2/5')).toBeVisible()
  await page.waitForTimeout(500)
  await page.reload()
  await button(page, 'Report incident').tap()
  await expect(page.getByText('2/5')).toBeVisible()
  await button(page, 'SUBMIT REPORT').tap()
  await expect(page.getByText('Incident Reported', { exact: true })).toBeVisible()
  const readFiles = async () =>
    (await rows<LogEntry>(`log_entries?user_id=eq.${id}&type=eq.INCIDENT`)).map((entry) => findEntryMedia(entry).length)
  await expect.poll(readFiles, { timeout: 60_000 }).toEqual([2])
  await page.waitForTimeout(1500)
  await page.reload()
  await button(page, 'Report incident').tap()
  await expect(page.getByText('0/5')).toBeVisible()
})

test('a line that does not answer keeps nobody before an open sheet', async ({ page }) => {
  test.setTimeout(180_000)
  const { id } = await goOnPatrol(page)
  // Its code comes with the first use.
  for (const name of ['Report incident', 'Photo', 'Check In']) {
    await button(page, name).tap()
    await expect(page.getByRole('dialog')).toBeVisible()
    await page.keyboard.press('Escape')
    await expect(page.getByRole('dialog')).toBeHidden()
    await page.waitForTimeout(400)
  }
  const answer = await silence(page)
  const measure = async (name: string, tap: () => Promise<void>) => {
    const from = Date.now()
    await tap()
    await expect(page.getByRole('dialog')).toBeHidden({ timeout: 60_000 })
    // A busy machine draws slowly; one request more would take twice as long.
    expect(Date.now() - from, name).toBeLessThan(5000)
    await page.waitForTimeout(500)
  }
  await button(page, 'Check In').tap()
  await page.getByPlaceholder('Add any observations').fill('#1')
  await measure('check-in', () => button(page, 'Complete Check-In').tap())
  await report(page, '#2')
  await page.getByLabel('Evidence files').setInputFiles(takePictures(3))
  await expect(page.getByText('3/5')).toBeVisible()
  await expect(button(page, 'SUBMIT REPORT')).toBeEnabled()
  await measure('incident', () => button(page, 'SUBMIT REPORT').tap())
  await button(page, 'Photo').tap()
  await page.getByLabel('Gallery', { exact: true }).setInputFiles(takePictures(1))
  await page.getByPlaceholder("Describe what you're documenting...").fill('#3')
  await measure('photo', () => button(page, /^ANALYZE/).tap())
  await button(page, 'Open timeline').tap()
  await expect(page.getByText('(queued offline)')).toHaveCount(3)
  await answer()
  await expect(page.getByText('(queued offline)')).toHaveCount(0, { timeout: 60_000 })
  const query = `log_entries?user_id=eq.${id}&type=in.(INCIDENT,IMAGE)&order=timestamp`
  const countFiles = async () => (await rows<LogEntry>(query)).map((entry) => findEntryMedia(entry).length)
  await expect.poll(countFiles, { timeout: 60_000 }).toEqual([3, 1])
})
