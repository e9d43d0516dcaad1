import { expect, type Page, test } from '@playwright/test'
import { CONFIRMING_DOMAIN } from '../playwright.config.ts'
import { administratorHome, button, fillInSignIn, NEW_PASSWORD, officerHome, signIn } from './app.ts'
import { callFunction, createOfficer, DEMO_PASSWORD, readMailLink, rows, send, signInElsewhere } from './backend.ts'

const newPasswordCard = (page: Page) => page.getByRole('heading', { name: 'Set New Password' })

async function askForPassword(page: Page, email: string) {
  await page.goto('/login')
  await page.getByLabel('Email Address').fill(email)
  await button(page, 'Forgot password?').click()
  await expect(page.getByText('Check Your Email')).toBeVisible()
  return readMailLink(email)
}

test('the keyboard alone signs in, and stays at the form after a refusal', async ({ page }) => {
  const email = await createOfficer()
  await page.goto('/login')
  await page.getByLabel('Email Address').focus()
  await page.keyboard.type(email)
  await page.keyboard.press('Tab')
  await page.keyboard.type('wrong-Password-1')
  await page.keyboard.press('Enter')
  await expect(page.getByRole('alert')).toHaveText('Invalid login credentials')
  await expect(page.getByLabel('Password')).toBeFocused()
  await page.keyboard.press('ControlOrMeta+a')
  await page.keyboard.type(DEMO_PASSWORD)
  await page.keyboard.press('Enter')
  await expect(officerHome(page)).toBeVisible()
})

test('whoever comes by Google without an agency is told so and names one', async ({ page }) => {
  const email = `${crypto.randomUUID().slice(0, 8)}@new.test`
  await page.route('**/auth/v1/authorize?*', (route) =>
    route.continue({ url: `${route.request().url()}&login_hint=${email}` }),
  )
  await page.goto('/login')
  await button(page, 'Continue with Google').click()
  await expect(page.getByRole('heading', { name: 'No Organization Yet' })).toBeVisible()
  await expect(button(page, 'Create Agency')).toBeDisabled()
  await page.getByLabel('Agency / Org Name').fill('Late Agency')
  await button(page, 'Create Agency').click()
  await expect(administratorHome(page)).toBeVisible()
  const [profile] = await rows(`profiles?email=eq.${email}&select=role,organizations(name)`)
  expect(profile).toEqual({ role: 'ADMIN', organizations: { name: 'Late Agency' } })
})

test('whoever signs in without the link of the invitation finds it', async ({ page }) => {
  const email = `${crypto.randomUUID().slice(0, 8)}@new.test`
  const admin = await signInElsewhere('admin@demo.test')
  await callFunction('send-invite-email', admin, { to: email, name: 'Kim Novak', role: 'GUARD' })
  await page.route('**/auth/v1/authorize?*', (route) =>
    route.continue({ url: `${route.request().url()}&login_hint=${email}` }),
  )
  await page.goto('/login')
  await button(page, 'Continue with Google').click()
  await button(page, 'Join Harborline Security').click()
  await expect(officerHome(page)).toBeVisible()
})

test('an invitation that is taken back before the set-up makes no account', async ({ page }) => {
  const email = `${crypto.randomUUID().slice(0, 8)}@new.test`
  const admin = await signInElsewhere('admin@demo.test')
  await callFunction('send-invite-email', admin, { to: email, name: 'Dana Whitfield', role: 'GUARD' })
  await page.goto(await readMailLink(email))
  await page.getByLabel('Password').fill(NEW_PASSWORD)
  await page.getByLabel('Confirm').fill(NEW_PASSWORD)
  await rows(`invitations?email=eq.${email}`, 'PATCH', { status: 'revoked' })
  await button(page, 'Complete Setup').click()
  await expect(page.getByRole('alert')).toHaveText('This invitation has been revoked')
  await expect(signInElsewhere(email, NEW_PASSWORD)).rejects.toThrow(/Invalid login credentials/)
})

test.describe('a reset link', () => {
  test('asks for the new password whoever is signed in, and again after a reload', async ({ page, context }) => {
    // Eight page loads.
    test.slow()
    const email = await createOfficer()
    // The office writes to another address than that of the sign-in.
    await rows(`profiles?email=eq.${email}`, 'PATCH', { email: `private.${email}` })
    const link = await askForPassword(page, email)
    await signIn(page, email)
    await expect(officerHome(page)).toBeVisible()

    const tab = await context.newPage()
    // The sign-in has made it useless.
    await tab.goto(link)
    await button(tab, 'Send New Password Link').click()
    await expect(tab.getByText('Check Your Email')).toBeVisible()
    await tab.goto(await readMailLink(email))
    await expect(newPasswordCard(tab)).toBeVisible()
    await tab.reload()
    await expect(newPasswordCard(tab)).toBeVisible()
    await tab.goto('/dashboard')
    await expect(newPasswordCard(tab)).toBeVisible()
  })

  test('sets the password although the first answer is lost and the second tap is a double one', async ({ page }) => {
    const email = await createOfficer()
    await page.goto(await askForPassword(page, email))
    // The password is stored, but the phone never hears of it: the next try must not fail for being the same.
    await page.getByLabel('New Password').fill(NEW_PASSWORD)
    await page.getByLabel('Confirm Password').fill(NEW_PASSWORD)
    await page.route('**/auth/v1/user', async (route) => {
      if (route.request().method() !== 'PUT') return route.continue()
      await route.fetch()
      await route.abort()
    })
    await button(page, 'Update Password').click()
    await expect(page.getByRole('alert')).toBeVisible()
    await page.unroute('**/auth/v1/user')
    // A double tap: the notice goes, and "Cancel" moves under the finger.
    const box = await button(page, 'Update Password').boundingBox()
    const place = [(box?.x ?? 0) + 20, (box?.y ?? 0) + 40] as const
    await page.mouse.click(...place)
    await page.mouse.click(...place)
    await expect(page.getByText('Password updated. Redirecting...')).toBeVisible()
    await expect(officerHome(page)).toBeVisible()
    await signInElsewhere(email, NEW_PASSWORD)
  })

  test('that opens in another browser, or a second time, says so and offers a new one', async ({ page, browser }) => {
    const email = await createOfficer()
    const link = await askForPassword(page, email)
    const phone = await browser.newPage()
    await phone.goto(link)
    await expect(phone.getByText('works only in the browser that asked for it')).toBeVisible()
    await phone.goto(link)
    await expect(phone.getByText('This link has expired or was used before.')).toBeVisible()
    await phone.getByLabel('Email Address').fill(email)
    await button(phone, 'Send New Password Link').click()
    await expect(phone.getByText('Check Your Email')).toBeVisible()
    await phone.goto(await readMailLink(email))
    await expect(newPasswordCard(phone)).toBeVisible()
    await phone.close()
  })
})

test('whoever confirms an address that somebody had registered before chooses a password', async ({ page }) => {
  const email = `${crypto.randomUUID().slice(0, 8)}@${CONFIRMING_DOMAIN}`
  await page.goto('/login?view=signup&agency=Nightwatch&name=Ana%20Ruiz')
  await page.getByLabel('Email Address').fill(email)
  await page.getByLabel('Password').fill(NEW_PASSWORD)
  await page.getByLabel('Confirm').fill(NEW_PASSWORD)
  await button(page, 'Create Agency').click()
  await expect(page.getByText('Confirm Your Email')).toBeVisible()
  await page.route('**/auth/v1/token?grant_type=pkce', async (route) => {
    const response = await route.fetch()
    const session = await response.json()
    const user = { ...session.user, created_at: '2026-01-05T08:00:00Z' }
    await route.fulfill({ response, json: { ...session, user } })
  })
  await page.goto(await readMailLink(email))
  await expect(newPasswordCard(page)).toBeVisible()
})

test('a device whose session was ended learns it at its next start', async ({ page }) => {
  const email = await createOfficer()
  await signIn(page, email)
  await expect(officerHome(page)).toBeVisible()
  const [{ id } = { id: '' }] = await rows<{ id: string }>(`profiles?email=eq.${email}&select=id`)
  await expect.poll(async () => (await rows(`user_sessions?user_id=eq.${id}&is_active=is.true`)).length).toBe(1)
  const admin = await signInElsewhere('admin@demo.test')
  const end = { p_user_id: id, p_admin_id: admin.user.id, p_reason: 'Lost phone' }
  await send('/rest/v1/rpc/force_logout_user', admin.access_token, 'POST', end)
  await page.reload()
  await expect(button(page, 'Sign In')).toBeVisible()
})

test('an address inside the app is kept over the sign-in, for the same person', async ({ page }) => {
  const email = await createOfficer()
  const address = '/dashboard?incident=i-1#/incidents'
  await page.goto(address)
  await fillInSignIn(page, email)
  await expect(officerHome(page)).toBeVisible()
  expect(page.url()).toContain(address)
})

test('the light theme is there before the app, and a browser that stores nothing signs in', async ({ page }) => {
  await page.addInitScript(() => localStorage.setItem('tq_theme', 'light'))
  await page.route('**/assets/*.js', (route) => route.abort())
  await page.goto('/login')
  await expect(page.locator('html')).not.toHaveClass(/dark/)
  await page.unroute('**/assets/*.js')

  await page.addInitScript(() => {
    for (const name of ['localStorage', 'sessionStorage']) {
      Object.defineProperty(window, name, {
        configurable: true,
        get() {
          throw new DOMException('Access is denied', 'SecurityError')
        },
      })
    }
  })
  await signIn(page, await createOfficer())
  await expect(officerHome(page)).toBeVisible()
})
