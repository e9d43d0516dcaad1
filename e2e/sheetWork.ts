/** What an officer does with the sheets of the patrol screen, tap by tap. Resolves once the sheet has closed. */
import { expect, type Page } from '@playwright/test'
import type { Officer } from './patrolPage.tsx'

declare const officer: Officer

/** A handler may wait for a dead line, more than once. */
const CLOSING_MS = 60_000
const PICTURE = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg==',
  'base64',
)

const takePictures = (count: number) =>
  Array.from({ length: count }, (_, n) => ({ name: `${n}.png`, mimeType: 'image/png', buffer: PICTURE }))
const press = (page: Page, name: string | RegExp) => page.getByRole('button', { name }).click()
const waitForClosing = (page: Page) => expect(page.getByRole('dialog')).toHaveCount(0, { timeout: CLOSING_MS })

export async function writeNote(page: Page, text: string): Promise<void> {
  await page.evaluate(() => officer.view.setShowTextNoteModal(true))
  await page.getByPlaceholder('What did you observe?').fill(text)
  await page.keyboard.press('Enter')
  await waitForClosing(page)
}

export async function checkIn(page: Page, notes: string): Promise<void> {
  await page.evaluate(() => officer.view.handleLocationCheckIn())
  await page.getByPlaceholder('Add any observations').fill(notes)
  await press(page, 'Complete Check-In')
  await waitForClosing(page)
}

export async function takePhotos(page: Page, note: string, count: number): Promise<void> {
  await page.evaluate(() => officer.view.setShowCameraModal(true))
  await page.getByLabel('Gallery', { exact: true }).setInputFiles(takePictures(count))
  await page.getByPlaceholder("Describe what you're documenting...").fill(note)
  await press(page, /^ANALYZE/)
  // Once the photos are safe, nobody has to wait for the assistant.
  await expect(page.getByRole('button', { name: /^ANALYZE|^UPLOADING/ })).toHaveCount(0, { timeout: CLOSING_MS })
  if (await page.getByRole('dialog').isVisible()) await page.keyboard.press('Escape')
  await waitForClosing(page)
}

export async function reportIncident(page: Page, text: string, count: number, severity: string): Promise<void> {
  await page.evaluate(() => officer.view.setShowIncidentModal(true))
  await page.getByLabel('Evidence files').setInputFiles(takePictures(count))
  await page.getByLabel(severity, { exact: true }).check()
  await page.getByPlaceholder('Describe the incident details...').fill(text)
  await press(page, 'SUBMIT REPORT')
  await waitForClosing(page)
}

export async function endShift(page: Page): Promise<void> {
  await page.evaluate(() => officer.view.setShowEndShiftSummary(true))
  await press(page, 'Confirm End of Watch')
  await page.waitForFunction(() => !officer.patrol.activeSite && !officer.view, undefined, { timeout: CLOSING_MS })
}
