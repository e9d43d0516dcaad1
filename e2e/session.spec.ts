/*
 * Signs people in through the real screens and checks how a session lives across reloads, tabs and
 * devices, and how each of them learns of its end. A test creates its own person, then ends the
 * session from another tab or, through backend calls outside the browser, from elsewhere. It waits
 * for the sign-in form or for the reason shown there. Routes that delay, drop or swallow traffic
 * create the moments in which one way of learning the news fails and another has to take over.
 */
import { expect, type Page, test, type WebSocketRoute } from '@playwright/test'
import { BACKEND_URL } from '../playwright.config.ts'
import { fillInSignIn, NEW_PASSWORD, officerHome, openPart, signIn } from './app.ts'
import { callFunction, createOfficer, DEMO_PASSWORD, foundAgency, rows, send, signInElsewhere } from './backend.ts'
import type { Device } from './offlineDevice.ts'

/**
 * Exists only inside the page that `openPart(page, 'offline')` opens, so it may be used only in
 * functions passed to `page.evaluate`.
 */
declare const device: Device

const signInForm = (page: Page) => page.getByRole('button', { name: 'Sign In' })

test('a reload restores the session, even while the profile cannot be read', async ({ page }) => {
  await signIn(page, await createOfficer())
  // A handler that does nothing leaves the request hanging: it neither succeeds nor fails. The
  // home screen has to come without its answer.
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
  // Polling stops at the first match. The pause gives the other tab time to write a second record,
  // which the repeated count would show.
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
  await expect(otherTab.getByRole('alert'), 'nobody else ended it').toHaveCount(0)
})

test('whoever signs out and closes the tab at once stays signed out in the other one', async ({ page, context }) => {
  await signIn(page, await createOfficer())
  const otherTab = await context.newPage()
  await otherTab.goto('/dashboard')
  await expect(officerHome(otherTab)).toBeVisible()
  // Left without an answer, this call holds up the sign-out in the first tab, so that the tab is
  // closed in the middle of it.
  await page.route('**/rest/v1/rpc/log_audit_event', () => {})
  // By the other tab, unless a busy machine takes so long to close this one that it has ended the session itself.
  const ended = context.waitForEvent('response', (response) => response.url().includes('/auth/v1/logout'))
  // The wait for the response begins before the click, since an earlier response would be missed,
  // and covers the whole context, since either tab may send the request.
  await page.getByRole('button', { name: 'Sever Link' }).click()
  await expect(signInForm(otherTab)).toBeVisible()
  await page.close()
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
    // The backend has already ended the old session, but the first tab hears of it only when the
    // next person is in, or after three seconds at most.
    await Promise.race([officerHome(otherTab).waitFor(), otherTab.waitForTimeout(3000)])
    await route.fulfill({ response })
  })
  const ended = page.waitForResponse('**/auth/v1/logout*')
  await page.getByRole('button', { name: 'Sever Link' }).click()
  await fillInSignIn(otherTab, next)
  await ended
  // Leaves time for the late answer to reach the other tab, where it must not end the new session.
  await otherTab.waitForTimeout(500)
  await expect(officerHome(otherTab)).toBeVisible()
})

for (const [end, bringAbout] of [
  ['a forced sign-out', forceOut],
  ['a new password', changePasswordElsewhere],
] as const) {
  test(`${end} reaches the device at once`, async ({ page }) => {
    // Started before the sign-in, so the socket is not missed. The reply on a `profile:` topic
    // shows that the channel is joined; news sent earlier would not arrive over it.
    const isListening = page
      .waitForEvent('websocket')
      .then((line) => line.waitForEvent('framereceived', ({ payload }) => /profile:.*phx_reply/.test(`${payload}`)))
    const email = await createOfficer()
    await signIn(page, email)
    await isListening
    // Only then do administrators have the device in their list.
    const readDevices = () => rows(`user_sessions?select=id,profiles!inner(email)&profiles.email=eq.${email}`)
    await expect.poll(readDevices).toHaveLength(1)
    await bringAbout(email)
    await expect(signInForm(page)).toBeVisible()
    await expect(page.getByRole('alert')).toContainText('You have been signed out')
  })
}

test('whoever is signed out over a half-written form comes to the sign-in page', async ({ page }) => {
  const { email } = await foundAgency()
  await signIn(page, email)
  await page.goto('/dashboard#/sites')
  await page.clock.install()
  await page.getByRole('button', { name: 'Add New Site' }).first().click()
  await page.getByLabel('Site Name').fill('Mill')
  await changePasswordElsewhere(email)
  // Jumps a little over five minutes, so a timer of up to five minutes fires without a real wait.
  await page.clock.fastForward('05:01')
  await expect(signInForm(page)).toBeVisible()
})

test('a forced sign-out reaches the device at its heartbeat where no live connection comes about', async ({ page }) => {
  // Installed before the app loads, so that its timers run on the clock moved below.
  await page.clock.install()
  // The page's socket opens, but nothing is passed on or answered, so no channel gets joined and
  // the news cannot come live.
  await page.routeWebSocket(/realtime/, () => {})
  const email = await createOfficer()
  await signIn(page, email)
  await forceOut(email)
  await page.clock.fastForward('05:01')
  await expect(signInForm(page)).toBeVisible()
})

/**
 * What the functions in `ENDS` need to act on the officer from outside: the officer, the agency
 * and its administrator.
 */
interface Employment {
  officer: { id: string; email: string }
  organizationId: string
  adminEmail: string
}

/**
 * One text names both causes, so a forced sign-out and a new password are expected to show the
 * same sentence.
 */
const GENERAL_REASON = /^You have been signed out: by an administrator.* or changed your password/
const UNSENT = 'What you recorded and could not send yet stays on this device.'
/**
 * Holds the words for the test title, the action that ends the session and the start of the
 * message expected in both tabs.
 */
const ENDS: [string, (employment: Employment) => Promise<unknown>, RegExp][] = [
  [
    'a suspension',
    async ({ organizationId }) =>
      callFunction('suspend-organization', await signInElsewhere('operator@demo.test'), {
        organizationId,
        reason: 'Unpaid',
      }),
    /^Your organization has been suspended/,
  ],
  [
    'a removal',
    ({ officer }) => rows(`profiles?id=eq.${officer.id}`, 'PATCH', { is_active: false }),
    /^Your account has been deactivated/,
  ],
  [
    'a deletion',
    async ({ officer, adminEmail }) =>
      callFunction('delete-account', await signInElsewhere(adminEmail), { userId: officer.id }),
    /^Your account has been deleted/,
  ],
  ['a forced sign-out', ({ officer, adminEmail }) => forceOut(officer.email, adminEmail), GENERAL_REASON],
  ['a new password', ({ officer }) => changePasswordElsewhere(officer.email), GENERAL_REASON],
]

for (const [end, bringAbout, reason] of ENDS) {
  // Five ends at two moments make ten tests.
  for (const isEarly of [false, true]) {
    const moment = isEarly ? 'before the live channels are joined' : 'while it had no line, with unsent work'
    test(`every tab tells why it was signed out: ${end} ${moment}`, async ({ page, context }) => {
      const { organizationId, email: adminEmail, addPerson } = await foundAgency()
      const email = `${crypto.randomUUID().slice(0, 8)}@officer.test`
      const officer = { id: await addPerson(email, 'Ruben Castillo', 'GUARD'), email }
      // Has to be set before the sign-in, as it does not touch sockets that are already open.
      if (isEarly) await context.routeWebSocket(/realtime/, delayMessages)
      await signIn(page, email)
      if (!isEarly) await leaveWorkUnsent(page, officer.id)
      const otherTab = await context.newPage()
      await otherTab.goto('/dashboard')
      for (const tab of [page, otherTab]) await expect(officerHome(tab)).toBeVisible()
      // Offline holds for the browser alone. `bringAbout` calls the backend from the test process,
      // so the session ends while the tabs cannot hear of it. In the early case the network stays
      // on and the joining of the channels is late instead.
      await context.setOffline(!isEarly)
      await bringAbout({ officer, organizationId, adminEmail })
      await context.setOffline(false)
      for (const tab of [page, otherTab]) await expect(tab.getByText(reason)).toBeVisible()
      // Asked of the first tab and of the general reason alone; the other three ends are not
      // checked for this sentence.
      if (!isEarly && reason === GENERAL_REASON) await expect(page.getByText(UNSENT)).toBeVisible()
    })
  }
}

test('nobody deletes the own account before what they recorded has arrived', async ({ page, context }) => {
  const { addPerson } = await foundAgency()
  const email = `${crypto.randomUUID().slice(0, 8)}@officer.test`
  const id = await addPerson(email, 'Ruben Castillo', 'GUARD')
  await signIn(page, email)
  await leaveWorkUnsent(page, id)
  await page.getByRole('button', { name: 'Settings', exact: true }).click()
  await page.getByRole('button', { name: 'Delete', exact: true }).click()
  await page.getByLabel('Confirmation').fill('DELETE')
  const remove = page.getByRole('button', { name: 'Delete Forever' })
  await remove.click()
  await expect(page.getByText('Not Sent Yet')).toBeVisible()
  // From here the held-back entry can leave the device.
  await context.unroute('**/rest/v1/log_entries*')
  // The deletion is refused until the entry has arrived, so the click is repeated. Its short limit
  // lets an attempt end early when the button cannot be clicked.
  await expect(async () => {
    await remove.click({ timeout: 1000 })
    await expect(page.getByText('Your account has been deleted.')).toBeVisible({ timeout: 3000 })
  }).toPass({ timeout: 60_000 })
  // The one recorded entry arrived and is still there after the account was deleted.
  expect(await rows(`log_entries?user_id=eq.${id}&type=neq.SYSTEM&select=id`)).toHaveLength(1)
})

/**
 * Delays only what the page sends. Answers of the backend pass at once, because no handler is set
 * for that direction. Joining a channel therefore takes at least four seconds.
 */
function delayMessages(line: WebSocketRoute): void {
  const backend = line.connectToServer()
  line.onMessage((message) => void setTimeout(() => backend.send(message), 4000))
}

/**
 * Records one entry that stays on the device. The route belongs to the context, so it also holds
 * for tabs opened later, until the caller removes it.
 */
async function leaveWorkUnsent(page: Page, userId: string): Promise<void> {
  await page.context().route('**/rest/v1/log_entries*', (route) => route.abort('internetdisconnected'))
  await openPart(page, 'offline')
  await page.evaluate((id) => device.record(id, 1), userId)
  // Leaving the page before the entry is saved could lose it.
  expect(await page.evaluate(() => device.queue.whenSaved())).toBe(true)
  await page.goto('/dashboard')
}

/**
 * Works once for each person, since it signs in with the first password and replaces it.
 */
async function changePasswordElsewhere(email: string): Promise<void> {
  const { access_token: token } = await signInElsewhere(email, DEMO_PASSWORD)
  await send('/auth/v1/user', token, 'PUT', { password: NEW_PASSWORD })
  // The scope `others` ends the person's sessions except the one of this token, and so the one on
  // the device.
  await fetch(`${BACKEND_URL}/auth/v1/logout?scope=others`, {
    method: 'POST',
    headers: { Authorization: `Bearer ${token}` },
  })
}

/**
 * The officer is signed in here just to learn the user id. People of an agency founded by a test
 * need that agency's administrator as `adminEmail`.
 */
async function forceOut(email: string, adminEmail = 'admin@demo.test'): Promise<void> {
  const [admin, officer] = [await signInElsewhere(adminEmail), await signInElsewhere(email)]
  await send('/rest/v1/rpc/force_logout_user', admin.access_token, 'POST', {
    p_user_id: officer.user.id,
    p_admin_id: admin.user.id,
    p_reason: 'Lost phone',
  })
}
