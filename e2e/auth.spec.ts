import { expect, type Page, test } from '@playwright/test'
import { CONFIRMING_DOMAIN, MOCK_APP_URL } from '../playwright.config.ts'
import { administratorHome, button, fillInSignIn, NEW_PASSWORD, officerHome } from './app.ts'
import { callFunction, createOfficer, DEMO_PASSWORD, readMailLink, rows, send, signInElsewhere } from './backend.ts'
import { findBarriers } from './screenChecks.ts'

const press = (page: Page, name: string) => button(page, name).click()
const newAddress = (domain = 'new.test') => `${crypto.randomUUID().slice(0, 8)}@${domain}`

/** Signs a new administrator out, past the tour. */
async function leave(page: Page) {
  await press(page, 'Skip')
  await press(page, 'Sever Link')
}

async function signUpAgency(page: Page, email: string) {
  await page.goto('/login')
  await press(page, 'Create Account')
  await page.getByLabel('Agency / Org Name').fill('Nightwatch Ltd')
  await page.getByLabel('Admin Full Name').fill('Ana Ruiz')
  await page.getByLabel('Email Address').fill(email)
  await page.getByLabel('Password').fill(NEW_PASSWORD)
  await page.getByLabel('Confirm').fill(NEW_PASSWORD)
  await press(page, 'Create Agency')
}

async function setUp(page: Page, password = NEW_PASSWORD) {
  await page.getByLabel('Password').fill(password)
  await page.getByLabel('Confirm').fill(password)
  await press(page, 'Complete Setup')
}

/** An administrator invites somebody; the answer is the link in the mail. */
async function invite(email: string, name = 'Dana Whitfield') {
  const admin = await signInElsewhere('admin@demo.test')
  await callFunction('send-invite-email', admin, { to: email, name, role: 'GUARD' })
  return readMailLink(email)
}

async function readProfile(email: string) {
  const [profile] = await rows<{ role: string; organization_id: string; organizations: { name: string } }>(
    `profiles?email=eq.${email}&select=role,organization_id,organizations(name)`,
  )
  return profile
}

test.describe('an agency signs up', () => {
  test('and lands in its dashboard', async ({ page }) => {
    const email = newAddress()
    await signUpAgency(page, email)
    await expect(administratorHome(page)).toBeVisible()
    expect(await readProfile(email)).toMatchObject({ role: 'ADMIN', organizations: { name: 'Nightwatch Ltd' } })
    await page.reload()
    await expect(administratorHome(page)).toBeVisible()
  })

  test('and confirms its address first', async ({ page }) => {
    const email = newAddress(CONFIRMING_DOMAIN)
    await signUpAgency(page, email)
    await expect(page.getByText('Confirm Your Email')).toBeVisible()
    await press(page, 'Sign In')
    await expect(page.getByRole('alert')).toContainText('Email not confirmed')

    await page.goto(await readMailLink(email))
    await expect(administratorHome(page)).toBeVisible()
  })

  test('and may confirm its address on another device', async ({ page, browser }) => {
    const email = newAddress(CONFIRMING_DOMAIN)
    await signUpAgency(page, email)
    await expect(page.getByText('Confirm Your Email')).toBeVisible()
    const phone = await browser.newPage()
    await phone.goto(await readMailLink(email))
    await expect(phone.getByText('Email Confirmed')).toBeVisible()
    await phone.close()
    await press(page, 'Sign In')
    await expect(administratorHome(page)).toBeVisible()
  })
})

test('an agency signs up with Google and lands in its dashboard', async ({ page }) => {
  const email = newAddress()
  await page.route('**/auth/v1/authorize?*', (route) =>
    route.continue({ url: `${route.request().url()}&login_hint=${email}` }),
  )
  await page.goto('/login?view=signup')
  const google = page.getByRole('button', { name: 'Continue with Google' })
  await expect(google).toBeDisabled()
  await page.getByLabel('Agency / Org Name').fill('Nightwatch Ltd')
  await google.click()
  await expect(administratorHome(page)).toBeVisible()
  expect(await readProfile(email)).toMatchObject({ role: 'ADMIN', organizations: { name: 'Nightwatch Ltd' } })
})

test('says what is wrong and keeps what was typed', async ({ page, context }) => {
  const email = await createOfficer()
  await page.goto('/login')
  const failures = [
    ['wrong-Password-1', 'Invalid login credentials'],
    ['short', 'Password must be at least 8 characters'],
  ]
  for (const [password, text] of failures) {
    await fillInSignIn(page, email, password)
    await expect(page.getByRole('alert')).toHaveText(String(text))
    await expect(page.getByLabel('Email Address')).toHaveValue(email)
    await expect(page.getByLabel('Password')).toHaveValue(String(password))
  }
  await page.route('**/auth/v1/token*', (route) => route.fulfill({ status: 502, json: {} }))
  await fillInSignIn(page, email)
  const isDown = 'The server is not answering right now. Please try again in a moment.'
  await expect(page.getByRole('alert')).toHaveText(isDown)
  await page.unrouteAll()

  await context.setOffline(true)
  await expect(page.getByText("You're offline. Check your connection to sign in.")).toBeVisible()
  await fillInSignIn(page, email)
  await expect(page.getByText('Unable to connect. Please check your internet.')).toBeVisible()
  await expect(page.getByLabel('Password')).toHaveValue(DEMO_PASSWORD)
  await context.setOffline(false)
  await expect(page.getByText("You're offline.")).toBeHidden()
  await press(page, 'Sign In')
  await expect(officerHome(page)).toBeVisible()
})

test('whoever asks for a new password on a line that hangs is told that it may have gone through', async ({ page }) => {
  await page.clock.install()
  await page.route('**/auth/v1/recover*', () => {})
  await page.goto('/login')
  await page.getByLabel('Email Address').fill(newAddress())
  await press(page, 'Forgot password?')
  await expect(page.getByText('Sending...')).toBeVisible()
  await page.clock.fastForward(20_000)
  await expect(page.getByRole('alert')).toContainText('The email may be on its way')
  await expect(button(page, 'Forgot password?')).toBeEnabled()
})

test('refuses a weak password and tells of a mistyped one before anything is sent', async ({ page }) => {
  const requests: string[] = []
  page.on('request', (request) => requests.push(request.url()))
  await page.goto('/login?view=signup&agency=Nightwatch&name=Ana%20Ruiz&email=ana%40new.test&role=SUPER_ADMIN')
  await expect(page.getByLabel('Agency / Org Name')).toHaveValue('Nightwatch')
  await page.getByLabel('Password').fill('abcdefgh')
  await page.getByLabel('Confirm').fill('abcdefg')
  await expect(page.getByText("Passwords don't match")).toBeHidden()
  await page.getByLabel('Confirm').blur()
  await expect(page.getByText("Passwords don't match")).toBeVisible()
  await page.getByLabel('Password').fill('abcdefg')
  await expect(page.getByText("Passwords don't match"), 'mended in the first field').toBeHidden()
  await page.getByLabel('Password').fill('abcdefgh')
  await page.getByLabel('Confirm').fill('abcdefgh')
  await expect(page.getByText("Passwords don't match")).toBeHidden()

  await press(page, 'Create Agency')
  await expect(page.getByRole('alert')).toHaveText(
    'Please choose a stronger password (at least 8 characters with a mix of letters, numbers, and symbols)',
  )
  expect(requests.filter((url) => url.includes('signup?'))).toEqual([])
  await press(page, 'Back to Login')
  await expect(page.getByLabel('Email Address')).toHaveValue('ana@new.test')
})

test.describe('an invitation', () => {
  test('leads an officer through the set-up to the officer home', async ({ page }) => {
    const email = newAddress()
    await page.goto(await invite(email))
    await expect(page.getByText('invited you to join as a Security Officer')).toBeVisible()
    await expect(page.getByLabel('Your Full Name')).toHaveValue('Dana Whitfield')
    await expect(page.getByLabel('Email Address')).toHaveValue(email)
    await expect(page.getByLabel('Email Address')).not.toBeEditable()
    await setUp(page)

    await expect(page.getByText('Account Created Successfully')).toBeVisible()
    await page.reload()
    await expect(page.getByText('This invitation has already been used')).toBeVisible()
    await press(page, 'Go to Login')
    await fillInSignIn(page, email, NEW_PASSWORD)
    await expect(officerHome(page)).toBeVisible()
    expect(await readProfile(email)).toMatchObject({
      role: 'GUARD',
      organization_id: (await readProfile('admin@demo.test'))?.organization_id,
    })
  })

  test('is accepted by the one who opens the mail that confirms the address', async ({ page, context }) => {
    const email = newAddress(CONFIRMING_DOMAIN)
    await page.goto(await invite(email))
    await setUp(page)
    await expect(page.getByText('Confirm Your Email')).toBeVisible()
    expect(await readProfile(email)).toMatchObject({ organization_id: null })
    await page.close()

    const tab = await context.newPage()
    await tab.goto(await readMailLink(email))
    await expect(officerHome(tab)).toBeVisible()
    expect(await readProfile(email)).toMatchObject({
      organization_id: (await readProfile('admin@demo.test'))?.organization_id,
    })
  })

  test('leads to a password also for whoever opens a slow mail on another device', async ({ page, browser }) => {
    const email = newAddress(CONFIRMING_DOMAIN)
    await page.goto(await invite(email))
    await setUp(page)
    await expect(page.getByText('Confirm Your Email')).toBeVisible()
    await press(page, 'Continue Setup')
    await setUp(page)
    await expect(page.getByText('Email Sent Again')).toBeVisible()

    const laptop = await browser.newPage()
    await laptop.goto(await readMailLink(email))
    await expect(laptop.getByText('Email Confirmed')).toBeVisible()
    await press(laptop, 'Send New Password Link')
    await expect(laptop.getByText('Check Your Email')).toBeVisible()
    await laptop.goto(await readMailLink(email))
    await laptop.getByLabel('New Password').fill('another-Password-2')
    await laptop.getByLabel('Confirm Password').fill('another-Password-2')
    await press(laptop, 'Update Password')
    await press(laptop, 'Accept Invitation')
    await expect(officerHome(laptop)).toBeVisible()
    await laptop.close()
  })

  test('that nobody can look up may be good', async ({ page }) => {
    const link = await invite(newAddress())
    await page.route('**/functions/v1/validate-invite', (route) => route.fulfill({ status: 503, json: {} }))
    await page.goto(link)
    await expect(page.getByText('Your invitation could not be looked up.')).toBeVisible()
    await page.unrouteAll()
    await press(page, 'Retry')
    await expect(page.getByLabel('Email Address')).toBeVisible()
  })

  const contact = 'Please contact your administrator for a new invitation link.'
  const deadLinks = [
    {
      kind: 'used',
      change: { status: 'accepted' },
      reason: 'This invitation has already been used',
      hint: "This invitation has already been accepted. If you've already created your account, please sign in below.",
    },
    {
      kind: 'expired',
      change: { expires_at: '2020-01-01T00:00:00Z' },
      reason: 'This invitation has expired',
      hint: 'Invitations expire after 7 days. Please request a new invitation from your administrator.',
    },
    { kind: 'revoked', change: { status: 'revoked' }, reason: 'This invitation has been revoked', hint: contact },
    { kind: 'invented', change: null, reason: 'Invalid invitation token', hint: contact },
  ]
  for (const { kind, change, reason, hint } of deadLinks) {
    test(`that is ${kind} opens nothing`, async ({ page }) => {
      const email = newAddress()
      const link = change ? await invite(email) : '/auth/accept-invite?token=invented'
      if (change) await rows(`invitations?email=eq.${email}`, 'PATCH', change)
      await page.goto(link)
      await expect(page.getByRole('heading', { name: 'Invalid Invitation' })).toBeVisible()
      await expect(page.getByText(reason)).toBeVisible()
      await expect(page.getByText(hint)).toBeVisible()
      await press(page, 'Go to Login')
      await expect(page.getByRole('button', { name: 'Sign In' })).toBeVisible()
    })
  }

  test('signs another person out only when it is genuine and they agree, and keeps their unsent work', async ({
    page,
  }) => {
    const guard = await createOfficer()
    await page.goto('/login')
    await fillInSignIn(page, guard)
    await expect(officerHome(page)).toBeVisible()
    const readStorage = () =>
      page.evaluate(() => [localStorage.getItem('tq_offline_dead_letter'), localStorage.getItem('tq_audio_prefs')])
    await page.evaluate(() => {
      localStorage.setItem('tq_offline_dead_letter', '[]')
      localStorage.setItem('tq_audio_prefs', '{}')
    })

    await page.goto('/auth/accept-invite?token=invented')
    await expect(page.getByRole('heading', { name: 'Invalid Invitation' })).toBeVisible()
    expect(await readStorage()).toEqual(['[]', '{}'])
    await press(page, 'Go to Login')
    await expect(officerHome(page)).toBeVisible()

    const email = newAddress()
    const link = await invite(email)
    await page.goto(link)
    await press(page, 'Stay Signed In')
    await expect(officerHome(page)).toBeVisible()
    await page.goto(link)
    await press(page, 'Sign Out and Go On')
    await expect(page.getByLabel('Email Address')).toHaveValue(email)
    expect(await readStorage()).toEqual(['[]', null])
  })

  test('moves an existing account only after its owner has agreed', async ({ page }) => {
    // Five sign-ins and set-ups.
    test.slow()
    const email = newAddress()
    await signUpAgency(page, email)
    await expect(administratorHome(page)).toBeVisible()
    const link = await invite(email)
    await page.goto(link)
    await expect(page.getByRole('heading', { name: 'Switch Organization' })).toBeVisible()
    await press(page, 'Stay in Current Organization')
    await expect(administratorHome(page)).toBeVisible()
    expect(await readProfile(email)).toMatchObject({ role: 'ADMIN', organizations: { name: 'Nightwatch Ltd' } })

    await leave(page)
    // What the profile says changes no sign-in.
    await rows(`profiles?email=eq.${email}`, 'PATCH', { email: newAddress() })
    await page.goto(link)
    await setUp(page, 'Wrong-Password-1')
    await expect(page.getByRole('alert')).toHaveText(
      'An account with this email already exists. Please sign in with your existing password to accept the invitation.',
    )
    await press(page, 'Continue Setup')
    await setUp(page)
    await press(page, 'Accept & Switch Organization')
    await expect(officerHome(page)).toBeVisible()
  })
})

test('a forgotten password: from the request to the dashboard', async ({ page, context }) => {
  const email = newAddress()
  await signUpAgency(page, email)
  await expect(administratorHome(page)).toBeVisible()
  await leave(page)
  const elsewhere = await signInElsewhere(email, NEW_PASSWORD)

  await press(page, 'Forgot password?')
  await expect(page.getByRole('alert')).toHaveText('Enter your email address above, then click "Forgot password?"')
  await page.getByLabel('Email Address').fill(email)
  await context.setOffline(true)
  await press(page, 'Forgot password?')
  await expect(page.getByRole('alert').last()).toHaveText('Unable to connect. Please check your internet.')
  await context.setOffline(false)
  await press(page, 'Forgot password?')
  await expect(page.getByText('Check Your Email')).toBeVisible()

  const tab = await context.newPage()
  await tab.goto(await readMailLink(email))
  await expect(tab.getByRole('heading', { name: 'Set New Password' })).toBeVisible()
  const save = tab.getByRole('button', { name: 'Update Password' })
  await tab.getByLabel('New Password').fill('abcdefgh')
  await tab.getByLabel('Confirm Password').fill('abcdefg')
  await expect(tab.getByText('Passwords do not match')).toBeVisible()
  await expect(save).toBeDisabled()
  await tab.getByLabel('Confirm Password').fill('abcdefgh')
  await save.click()
  await expect(tab.getByText('Password updated. Redirecting...')).toBeVisible()
  for (const either of [tab, page]) await expect(administratorHome(either)).toBeVisible()

  const renewal = send('/auth/v1/token?grant_type=refresh_token', elsewhere.access_token, 'POST', elsewhere)
  await expect(renewal).rejects.toThrow('Invalid Refresh Token')
  await signInElsewhere(email, 'abcdefgh')
})

test('without a backend, the demo buttons fill the form', async ({ page }) => {
  await page.goto(`${MOCK_APP_URL}/login?view=signup`)
  await expect(page.getByText('Demo Mode')).toBeVisible()
  await press(page, 'Demo_Guard')
  await expect(page.getByLabel('Password')).not.toHaveValue('')
  await expect(page.getByText('Forgot password?')).toBeHidden()
  await press(page, 'Sign In')
  await expect(officerHome(page)).toBeVisible()
})

for (const colorScheme of ['dark', 'light'] as const) {
  test(`the forms are accessible in the ${colorScheme} theme`, async ({ page }) => {
    await page.emulateMedia({ colorScheme, reducedMotion: 'reduce' })
    await page.addInitScript((theme) => localStorage.setItem('tq_theme', theme), colorScheme)
    await page.setViewportSize({ width: 390, height: 844 })
    await page.goto('/login')
    await fillInSignIn(page, 'officer@demo.test', 'short')
    await expect(page.getByRole('alert')).toBeVisible()
    expect(await findBarriers(page)).toEqual([])
    await press(page, 'Create Account')
    await page.getByLabel('Password').fill('Abcdefg1')
    expect(await findBarriers(page)).toEqual([])
  })
}
