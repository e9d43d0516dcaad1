/** What every test does with the app: it signs in, and presses buttons. */
import type { Page } from '@playwright/test'
import { DEMO_PASSWORD } from './backend.ts'

export const button = (page: Page, name: string | RegExp) =>
  page.getByRole('button', { name, exact: typeof name === 'string' })

/** Opens the app's front door and goes through it. */
export async function signIn(page: Page, email: string, password = DEMO_PASSWORD): Promise<void> {
  await page.goto('/login')
  await fillInSignIn(page, email, password)
  await page.waitForURL('**/dashboard**')
}

/** Sends the form that is on the screen. What comes of it is for the test to see. */
export async function fillInSignIn(page: Page, email: string, password = DEMO_PASSWORD): Promise<void> {
  await page.getByLabel('Email Address').fill(email)
  await page.getByLabel('Password', { exact: true }).fill(password)
  await button(page, 'Sign In').click()
}
