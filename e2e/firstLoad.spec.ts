import { gzipSync } from 'node:zlib'
import { expect, test } from '@playwright/test'
import { MOCK_APP_URL } from '../playwright.config.ts'

const MAX_SCRIPT_KB = { signIn: 180, patrol: 250 }

test('the sign-in screen needs little code, whatever else the app has', async ({ page }) => {
  const scripts: Promise<Buffer>[] = []
  page.on('response', (response) => {
    if (response.request().resourceType() === 'script') scripts.push(response.body())
  })
  // This build has no test pages, whose code would cut the chunks in other ways.
  await page.goto(`${MOCK_APP_URL}/login`)
  await expect(page.getByRole('button', { name: 'Sign In', exact: true })).toBeVisible()
  const bytes = (await Promise.all(scripts)).reduce((sum, body) => sum + gzipSync(body).length, 0)
  expect(bytes).toBeGreaterThan(0)
  expect(bytes / 1024).toBeLessThan(MAX_SCRIPT_KB.signIn)
  // The code of later screens is still coming, and its answers end with the test.
  await page.goto('about:blank')
  await Promise.allSettled(scripts)
})

test('so does the app that an officer opens again on patrol', async ({ page }) => {
  await page.addInitScript(() => {
    for (const key of ['tq_user', 'tq_active_site']) localStorage.setItem(key, '')
  })
  // The page lists what such a start needs. This build has no backend, and would go on to the sign-in.
  await page.route('**/*.js', (route) => route.abort())
  await page.goto(MOCK_APP_URL)
  const files = await page
    .locator('script[src], link[rel=modulepreload]')
    .evaluateAll((elements) => elements.map((element) => element.getAttribute('src') ?? element.getAttribute('href')))
  expect(files).toContainEqual(expect.stringContaining('home-patrol'))
  const bodies = await Promise.all(
    [...new Set(files)].map(async (file) => (await page.request.get(MOCK_APP_URL + file)).body()),
  )
  const bytes = bodies.reduce((sum, body) => sum + gzipSync(body).length, 0)
  expect(bytes / 1024).toBeLessThan(MAX_SCRIPT_KB.patrol)
})
