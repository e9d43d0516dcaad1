import { gzipSync } from 'node:zlib'
import { expect, test } from '@playwright/test'
import { MOCK_APP_URL } from '../playwright.config.ts'

const MAX_SCRIPT_KB = 180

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
  expect(bytes / 1024).toBeLessThan(MAX_SCRIPT_KB)
})
