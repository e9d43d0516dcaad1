import { expect, type Page, test } from '@playwright/test'
import { localKeys } from '../local-backend/keys.ts'
import { DEMO_PASSWORD, rows, send } from './backend.ts'

const button = (page: Page, name: string) => page.getByRole('button', { name, exact: true })

async function signIn(page: Page, email: string) {
  await page.getByLabel('Email Address').fill(email)
  await page.getByLabel('Password', { exact: true }).fill(DEMO_PASSWORD)
  await button(page, 'Sign In').click()
}

test('closing the browser ends the sign-in where the agency asks for it', async ({ page, context }) => {
  const email = `${crypto.randomUUID().slice(0, 8)}@agency.test`
  const data = { name: 'Ana Ruiz', agency_name: 'Close Guards' }
  await send('/auth/v1/signup', localKeys.anonKey, 'POST', { email, password: DEMO_PASSWORD, data })
  // The guided tour would lie over the screen.
  await rows(`profiles?email=eq.${email}`, 'PATCH', { onboarding_status: { admin: true } })
  await page.goto('/login')
  await signIn(page, email)
  const command = page.locator('#nav-command')
  await expect(command).toBeVisible()

  const closeAndOpen = async () => {
    // Cookies without an end go with the browser.
    await context.clearCookies()
    await page.goto('/dashboard')
  }
  await closeAndOpen()
  await expect(command).toBeVisible()

  await page.goto('/dashboard#/settings')
  await button(page, 'Sessions').click()
  await page.getByRole('tab', { name: 'Session Settings' }).click()
  await page.getByRole('switch', { name: 'Require logout on close' }).click()
  await button(page, 'Save Settings').click()
  await expect(page.getByText('Settings saved')).toBeVisible()
  await page.reload()
  await expect(command).toBeVisible()

  await closeAndOpen()
  await expect(button(page, 'Sign In')).toBeVisible()
  await signIn(page, email)
  await expect(command).toBeVisible()
  await page.reload()
  await expect(command).toBeVisible()
})
