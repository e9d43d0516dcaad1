import { expect, test } from '@playwright/test'
import { BACKEND_URL } from '../playwright.config.ts'
import { holdBeforeCamera, photographCard } from './agencyPeople.ts'
import { signIn } from './app.ts'
import { createOfficer, hireOfficer, rows } from './backend.ts'

const HOUR_MS = 3_600_000
const MAX_REQUESTS = 14
const LICENCE = `data:image/svg+xml,<svg xmlns="http://www.w3.org/2000/svg" viewBox="0 0 80 80"><text y="45">LICENCE</text></svg>`

/** Two finished shifts as the end of a patrol leaves them: the hours and the report. */
async function workTwoShifts(userId: string, organizationId: string) {
  for (const [daysAgo, hours] of [
    [2, 8],
    [1, 6.5],
  ] as const) {
    const start = new Date(Date.now() - daysAgo * 24 * HOUR_MS)
    const times = { start: start.toISOString(), end: new Date(start.getTime() + hours * HOUR_MS).toISOString() }
    const date = times.start.slice(0, 10)
    const owner = { organization_id: organizationId }
    await rows('time_logs', 'POST', {
      ...owner,
      user_id: userId,
      date,
      start_time: times.start,
      end_time: times.end,
      status: 'PENDING',
    })
    await rows('shift_reports', 'POST', {
      ...owner,
      guard_id: userId,
      guard_name: 'Ruben Castillo',
      date,
      shift_start_time: times.start,
      shift_end_time: times.end,
      duration_hours: hours,
      compliance_score: 90,
      status: 'COMPLETED',
      summary: 'Quiet night.',
      site_name: 'Pier 7',
    })
  }
}

test("an officer's first week: a refused licence, its approval, and two shifts", async ({ page }) => {
  test.slow()
  const { id, email, agencyId } = await hireOfficer({ isNew: true })
  await signIn(page, email)
  await expect(page.getByRole('dialog')).toContainText('Welcome, Ruben')
  await page.getByRole('button', { name: 'Begin Setup' }).click()

  await holdBeforeCamera(page, LICENCE)
  await photographCard(page, 'front')
  await page.getByRole('button', { name: 'Tap to Scan back' }).click()
  await page.goBack()
  await expect(page.getByRole('button', { name: 'Take picture' })).toBeHidden()
  await page.goBack()
  await page.getByRole('button', { name: 'Keep Editing' }).click()
  await photographCard(page, 'back')
  await page.getByRole('button', { name: 'Verify Card' }).click()
  await expect(page.getByText('Verification Failed')).toBeVisible()
  await expect(page.getByRole('button', { name: 'Confirm & Save' })).toBeDisabled()
  await page.getByRole('button', { name: 'Save for Admin Review' }).click()
  await expect(page.getByText('Awaiting verification — tap to check')).toBeVisible()

  const verdict = { validation_status: 'validated', number: 'G7001', expiration: '2099-12-31T00:00:00Z' }
  await rows(`guard_cards?user_id=eq.${id}`, 'PATCH', verdict)
  await expect(page.getByRole('button', { name: 'Initiate Patrol' })).toBeVisible()

  await workTwoShifts(id, agencyId)
  const requests: string[] = []
  // A list whose live channel joins late is read once more, as on a busy machine: here none joins.
  await page.routeWebSocket(/realtime/, () => {})
  page.on('request', (request) => {
    const isAnswering = request.method() !== 'OPTIONS' && request.method() !== 'HEAD'
    if (isAnswering && request.url().startsWith(BACKEND_URL)) {
      requests.push(`${request.method()} ${request.url()} ${request.postData()}`)
    }
  })
  await page.reload()
  const figures = page.getByRole('main')
  await expect(figures).toContainText('Shifts2')
  await expect(figures).toContainText('Hours15')
  await expect(figures).toContainText('90%')
  expect(requests.length, requests.join('\n')).toBeLessThanOrEqual(MAX_REQUESTS)
  expect(new Set(requests).size, requests.join('\n')).toBe(requests.length)

  await page.getByRole('button', { name: 'Shift Log' }).click()
  await expect(page.getByRole('main')).toContainText('14.5h')
  await page.getByRole('button', { name: 'Intel Archive' }).click()
  await expect(page.getByText('2 shift reports')).toBeVisible()
  const download = page.waitForEvent('download')
  await page.getByRole('button', { name: 'Download Report' }).first().click()
  expect((await download).suggestedFilename()).toMatch(/^MyReport_Ruben_Castillo_\d{4}-\d\d-\d\d\.pdf$/)

  // The backend is gone: the home still shows what was seen last, and tells its age.
  await page.route(`${BACKEND_URL}/**`, (route) => route.abort())
  await page.reload()
  await expect(page.getByText(/^As of /)).toBeVisible()
  await expect(page.getByRole('main')).toContainText('Shifts2')
})

test('what is changed in the profile and the settings at once all holds', async ({ page }) => {
  const email = await createOfficer()
  await rows(`profiles?email=eq.${email}`, 'PATCH', {
    onboarding_status: { guardWelcomeSeen: true },
    settings: { theme: 'kept' },
  })
  await signIn(page, email)
  await page.getByRole('button', { name: 'Settings', exact: true }).click()
  await page.getByRole('slider', { name: 'Alert volume' }).press('Home')
  await page.getByRole('switch', { name: 'Email Alerts' }).click()
  await page.getByRole('button', { name: 'Credentials' }).click()
  await page.getByLabel('Full Name').fill('Ruben C. Castillo')
  await page.getByLabel('Phone Number').pressSequentially('15105550199')
  // Left before the pause after typing is over.
  await page.getByRole('button', { name: 'Operations' }).click()
  await expect
    .poll(async () => (await rows(`profiles?email=eq.${email}&select=name,phone,settings`))[0])
    .toMatchObject({
      name: 'Ruben C. Castillo',
      phone: '(510) 555-0199',
      settings: { theme: 'kept', audioVolume: 0, emailNotifications: false },
    })
  expect(await rows(`guard_cards?select=user_id,profiles!inner(email)&profiles.email=eq.${email}`)).toEqual([])
})
