/*
 * Checks, in a build without a backend, what surrounds the single screens: public pages, error
 * page, sidebar and download page. Tests start through open, which stores user and theme in the
 * browser before the app's scripts run and then visits a path. Its init scripts stay on the page,
 * so a second open adds to the first, and one without a role does not sign out a user stored
 * earlier.
 */
import { expect, type Page, test } from '@playwright/test'
import { MOCK_APP_URL } from '../playwright.config.ts'
import { button } from './app.ts'
import { findBarriers } from './screenChecks.ts'

// Without a backend, whoever is stored on the device is signed in.
test.use({ baseURL: MOCK_APP_URL, contextOptions: { reducedMotion: 'reduce' } })

const WIDTHS = [390, 820, 1440]
const heading = (page: Page, name: string) => page.getByRole('heading', { name, exact: true })

async function open(page: Page, path: string, { role = '', theme = 'dark' } = {}) {
  // The function runs inside the browser and cannot see this closure, so role and theme travel as
  // its argument. It runs again at each reload.
  await page.addInitScript(
    ([storedRole, storedTheme]) => {
      // The page to which a visitor is sent on has no storage.
      if (location.protocol !== 'http:') return
      sessionStorage.setItem('tq_splash_shown', 'true')
      localStorage.setItem('tq_theme', String(storedTheme))
      // The greeting of new officers would lie over the screen.
      const onboardingStatus = { guardWelcomeSeen: true }
      const user = { id: 'u1', name: 'Ana Ruiz', email: 'ana@agency.test', role: storedRole, onboardingStatus }
      if (storedRole) localStorage.setItem('tq_user', JSON.stringify(user))
    },
    [role, theme],
  )
  await page.goto(path)
}

/**
 * Comparing with an empty list instead of counting makes a failure print the findings themselves.
 */
async function expectNoFinding(page: Page, part?: string) {
  expect(await findBarriers(page, part)).toEqual([])
}

test('screens whose files are gone: one reload, then the error page, then another try', async ({ page }) => {
  const files = '**/assets/TermsPage*.js'
  let visits = 0
  page.on('domcontentloaded', () => visits++)
  // The route lapses after one abort. The first visit fails, the app reloads by itself, and that
  // second visit gets the file, hence 2.
  await page.route(files, (route) => route.abort(), { times: 1 })
  await open(page, '/terms')
  await expect(heading(page, 'Terms of Service')).toBeVisible()
  expect(visits).toBe(2)

  // Two aborts cover the reload made here and the one the app adds, so the count goes from 2 to 4.
  // More would mean that the app keeps reloading.
  await page.route(files, (route) => route.abort(), { times: 2 })
  await page.reload()
  await expect(heading(page, 'Something went wrong')).toBeVisible()
  expect(visits).toBe(4)
  await page.getByText('View error details').click()
  await expect(page.getByText(/^TypeError: .*TermsPage/)).toBeVisible()
  await expectNoFinding(page)
  // Both aborts are used up, so this request for the file gets through.
  await button(page, 'Try Again').click()
  await expect(heading(page, 'Terms of Service')).toBeVisible()
})

test('an error anywhere leads to the error page, and from there home', async ({ page }) => {
  await open(page, '/dashboard/sites/s1', { role: 'ADMIN' })
  await expect(page.locator('#nav-command')).toBeVisible()
  // With void, evaluate does not wait for the promise. Returned, it would fail the test here
  // instead of reaching the page as an unhandled rejection.
  await page.evaluate(() => void Promise.reject(new TypeError('Failed to fetch')))
  await page.evaluate(() => void Promise.reject('The roster is gone'))
  await page.getByText('View error details').click()
  await expect(page.getByText('Error: The roster is gone')).toBeVisible()
  await button(page, 'Go to Dashboard').click()
  await expect(page.locator('#nav-command')).toBeVisible()
  await expect(page).toHaveURL('/dashboard')
})

for (const theme of ['dark', 'light']) {
  test(`public pages and the sidebar are accessible in the ${theme} theme`, async ({ page }) => {
    await open(page, '/terms', { theme })
    for (const title of ['Terms of Service', 'Privacy Policy']) {
      await page.getByRole('link', { name: title }).click()
      // A heading scrolled out of sight would still count as visible, so the check asks for the
      // viewport.
      await expect(heading(page, title)).toBeInViewport()
      for (const width of WIDTHS) {
        await page.setViewportSize({ width, height: 900 })
        await expectNoFinding(page)
      }
    }
    // The window is still 1440 px wide from the last of WIDTHS, so the sidebar stands beside the
    // screen and needs no menu button.
    for (const role of ['GUARD', 'ADMIN']) {
      await open(page, '/dashboard', { role, theme })
      await expect(page.getByRole('navigation')).toBeVisible()
      await expectNoFinding(page, 'aside')
    }
  })
}

test('a screen that this build does not offer leads to the first one', async ({ page }) => {
  await open(page, '/dashboard#/live', { role: 'ADMIN' })
  await expect(heading(page, 'COMMAND CENTER')).toBeVisible()
  await expect(page.getByText('No activity in the last 48 hours')).toBeVisible()
  // A count of 0 also holds on a page that is still empty, so this comes after the waits for
  // content.
  await expect(page.locator('#nav-live, #nav-analytics')).toHaveCount(0)
})

test('the way home from a public page', async ({ page }) => {
  await open(page, '/privacy')
  await page.getByRole('link', { name: 'Back to Home' }).click()
  await expect(page).toHaveURL('/login')
  await open(page, '/privacy', { role: 'GUARD' })
  await page.getByRole('link', { name: 'Back to Home' }).click()
  await expect(page).toHaveURL('/dashboard')
})

test('below 1280 px the sidebar is a drawer', async ({ page }) => {
  await page.setViewportSize({ width: 390, height: 844 })
  await open(page, '/dashboard', { role: 'GUARD' })
  const drawer = page.getByRole('complementary')
  const openDrawer = async () => {
    await button(page, 'Toggle menu').click()
    await expect(drawer).toBeInViewport()
  }
  await openDrawer()
  // boundingBox reads once without retrying. Reduced motion matters here, as a drawer still
  // sliding in would report another x.
  expect(await drawer.boundingBox()).toEqual({ x: 0, y: 0, width: 288, height: 844 })
  await button(page, 'Shift Log').click()
  await expect(drawer).toBeHidden()
  await openDrawer()
  await expect(page.locator('#nav-shifts')).toHaveAttribute('aria-current', 'page')
  // The drawer ends at x = 288, so 360 lies beside it but inside the 390 px window.
  await page.mouse.click(360, 400)
  await expect(drawer).toBeHidden()
  await openDrawer()
  await button(page, 'Close menu').click()
  await expect(drawer).toBeHidden()

  // Enter reopens the drawer only if closing it has put the focus back on the menu button.
  await page.keyboard.press('Enter')
  await expect(drawer).toBeFocused()
  await page.keyboard.press('Tab')
  await expect(button(page, 'Close menu')).toBeFocused()
  await page.keyboard.press('Escape')
  await expect(drawer).toBeHidden()
  await expect(button(page, 'Toggle menu')).toBeFocused()

  await page.setViewportSize({ width: 1280, height: 844 })
  await expect(drawer).toBeVisible()
  expect((await drawer.boundingBox())?.width).toBe(256)
})

test('the download page hands over to the marketing site, but never leaves the phone shell', async ({ page }) => {
  await page.route('https://www.example.com/**', (route) => route.fulfill({ body: 'Install page' }))
  // This visit gives the history an entry before the download page. Going back must land here, not
  // on a page that sends the visitor on again.
  await open(page, '/terms')
  await open(page, '/download')
  await page.waitForURL('https://www.example.com/**')
  await expect(page.getByText('Install page')).toBeVisible()
  await page.goBack()
  await expect(heading(page, 'Terms of Service')).toBeVisible()

  // Capacitor takes its platform from this object, which must therefore exist before the app's
  // scripts run.
  await page.addInitScript(() => {
    const App = { addListener: async () => ({}), removeAllListeners: async () => {} }
    Object.assign(window, { CapacitorCustomPlatform: { name: 'ios', plugins: { App } } })
  })
  await open(page, '/download', { role: 'GUARD' })
  await expect(heading(page, "You're All Set")).toBeVisible()
  await expectNoFinding(page)
  // A full page load would bring a new window without this mark, so finding it later proves that
  // the app changed screens by itself.
  await page.evaluate(() => Object.assign(window, { isSamePage: true }))
  await button(page, 'Back to Dashboard').click()
  await expect(page).toHaveURL('/dashboard')
  expect(await page.evaluate(() => 'isSamePage' in window)).toBe(true)
})
