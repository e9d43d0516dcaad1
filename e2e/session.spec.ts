import { expect, type Page, test } from '@playwright/test'
import { fillInSignIn, officerHome, signIn } from './app.ts'
import { createOfficer, rows, send, signInElsewhere } from './backend.ts'

const signInForm = (page: Page) => page.getByRole('button', { name: 'Sign In' })

test('a reload restores the session, even while the profile cannot be read', async ({ page }) => {
  await signIn(page, await createOfficer())
  await page.route('**/rest/v1/profiles*', () => {})
  await page.reload()
  await expect(officerHome(page)).toBeVisible()
  await page.goto('/login')
  await expect(officerHome(page), 'the sign-in page sends signed-in people on').toBeVisible()
})

test('a sign-in reaches the other tab and is recorded once', async ({ page, context }) => {
  const email = await createOfficer()
  const otherTab = await context.newPage()
  await otherTab.goto('/login')
  await signIn(page, email)
  await expect(officerHome(otherTab)).toBeVisible()
  const countRecords = async () => [
    (await rows(`audit_logs?action=eq.login_success&actor_email=eq.${email}`)).length,
    (await rows(`user_sessions?select=id,profiles!inner(email)&profiles.email=eq.${email}`)).length,
  ]
  await expect.poll(countRecords).toEqual([1, 1])
  await page.waitForTimeout(500)
  expect(await countRecords()).toEqual([1, 1])
})

test('a sign-out reaches the other tab', async ({ page, context }) => {
  await signIn(page, await createOfficer())
  const otherTab = await context.newPage()
  await otherTab.goto('/dashboard')
  await expect(officerHome(otherTab)).toBeVisible()
  await page.getByRole('button', { name: 'Sever Link' }).click()
  await expect(signInForm(page)).toBeVisible()
  await expect(signInForm(otherTab)).toBeVisible()
})

test('whoever signs out and closes the tab at once stays signed out in the other one', async ({ page, context }) => {
  await signIn(page, await createOfficer())
  const otherTab = await context.newPage()
  await otherTab.goto('/dashboard')
  await expect(officerHome(otherTab)).toBeVisible()
  await page.route('**/rest/v1/rpc/log_audit_event', () => {})
  await page.getByRole('button', { name: 'Sever Link' }).click()
  await expect(signInForm(otherTab)).toBeVisible()
  await page.close()
  const ended = otherTab.waitForResponse('**/auth/v1/logout*')
  // As the browser tells the tab that comes to the front.
  await otherTab.evaluate(() => window.dispatchEvent(new Event('visibilitychange')))
  await ended
  await expect(signInForm(otherTab)).toBeVisible()
})

test('the next person stays signed in although another tab is still ending the last session', async ({
  page,
  context,
}) => {
  await signIn(page, await createOfficer())
  const [otherTab, next] = [await context.newPage(), await createOfficer()]
  await otherTab.goto('/dashboard')
  await expect(officerHome(otherTab)).toBeVisible()
  await page.route('**/auth/v1/logout*', async (route) => {
    const response = await route.fetch()
    await Promise.race([officerHome(otherTab).waitFor(), otherTab.waitForTimeout(3000)])
    await route.fulfill({ response })
  })
  const ended = page.waitForResponse('**/auth/v1/logout*')
  await page.getByRole('button', { name: 'Sever Link' }).click()
  await fillInSignIn(otherTab, next)
  await ended
  await otherTab.waitForTimeout(500)
  await expect(officerHome(otherTab)).toBeVisible()
})

test('a forced sign-out reaches the device at once', async ({ page }) => {
  const isListening = page
    .waitForEvent('websocket')
    .then((line) => line.waitForEvent('framereceived', ({ payload }) => /profile:.*phx_reply/.test(`${payload}`)))
  const email = await createOfficer()
  await signIn(page, email)
  await isListening
  // Only then do administrators have the device in their list.
  const readDevices = () => rows(`user_sessions?select=id,profiles!inner(email)&profiles.email=eq.${email}`)
  await expect.poll(readDevices).toHaveLength(1)
  await forceOut(email)
  await expect(signInForm(page)).toBeVisible()
  await expect(page.getByRole('alert')).toContainText('You have been signed out')
})

test('a forced sign-out reaches the device at its heartbeat where no live connection comes about', async ({ page }) => {
  await page.clock.install()
  await page.routeWebSocket(/realtime/, () => {})
  const email = await createOfficer()
  await signIn(page, email)
  await forceOut(email)
  await page.clock.fastForward('05:01')
  await expect(signInForm(page)).toBeVisible()
})

async function forceOut(email: string): Promise<void> {
  const [admin, officer] = [await signInElsewhere('admin@demo.test'), await signInElsewhere(email)]
  await send('/rest/v1/rpc/force_logout_user', admin.access_token, 'POST', {
    p_user_id: officer.user.id,
    p_admin_id: admin.user.id,
    p_reason: 'Lost phone',
  })
}
