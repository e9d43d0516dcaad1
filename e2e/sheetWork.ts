/** What an officer does on the patrol screen and in its sheets, tap by tap. Resolves once the sheet has closed. */
import { expect, type Page } from '@playwright/test'
import type { Officer } from './patrolPage.tsx'

declare const officer: Officer

/** A handler may wait for a dead line, more than once. */
const CLOSING_MS = 60_000
const DOUBLE_TAP_MS = 300
const PICTURE = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAAEAAAABCAYAAAAfFcSJAAAADUlEQVR42mNkYPhfDwAChwGA60e6kgAAAABJRU5ErkJggg==',
  'base64',
)

export const takePictures = (count: number) =>
  Array.from({ length: count }, (_, n) => ({ name: `${n}.png`, mimeType: 'image/png', buffer: PICTURE }))

/**
 * The patrol screen that is shown now. What began there must end there: after a reload or a new sign-in, steps that are
 * left over would else go on in the next sheet.
 */
async function findScreen(page: Page) {
  const visit = await page.evaluate(() => document.querySelector('[data-visit]')?.getAttribute('data-visit'))
  if (!visit) throw new Error('No patrol is on screen')
  const here = `body:has([data-visit="${visit}"])`
  const body = page.locator(here)
  return {
    label: (name: string) => body.getByLabel(name, { exact: true }),
    field: (placeholder: string) => body.getByPlaceholder(placeholder),
    async press(name: string | RegExp) {
      // A tap that follows the last one at once counts as a slip of the finger.
      await page.waitForTimeout(DOUBLE_TAP_MS)
      await body.getByRole('button', { name, exact: true }).click()
    },
    /** The finger stays down until the text field has come. */
    async holdForText() {
      const button = body.locator('#tour-log-note')
      await expect(async () => {
        await button.dispatchEvent('pointerdown', { button: 0 })
        await expect(body.getByRole('dialog')).toBeVisible({ timeout: 3000 })
      }).toPass({ timeout: CLOSING_MS })
      await button.dispatchEvent('pointerup')
    },
    /** What the phone has kept of a report that it broke off. */
    async dropKeptFiles() {
      await page.waitForTimeout(500)
      const remove = body.getByRole('button', { name: /^Remove / })
      while ((await remove.count()) > 0) await remove.first().click()
    },
    isSheetOpen: () => body.getByRole('dialog').isVisible(),
    waitForButtonsToGo: (name: RegExp) =>
      expect(body.getByRole('button', { name })).toHaveCount(0, { timeout: CLOSING_MS }),
    waitForClosing: () =>
      expect(page.locator(`${here}:not(:has([role=dialog]))`)).toBeAttached({ timeout: CLOSING_MS }),
  }
}

export async function writeNote(page: Page, text: string): Promise<void> {
  const screen = await findScreen(page)
  await screen.holdForText()
  await screen.field('What did you observe?').fill(text)
  await screen.field('What did you observe?').press('Enter')
  await screen.waitForClosing()
}

export async function checkIn(page: Page, notes: string): Promise<void> {
  const screen = await findScreen(page)
  await screen.press('Check In')
  await screen.field('Add any observations').fill(notes)
  await screen.press('Complete Check-In')
  await screen.waitForClosing()
}

export async function takePhotos(page: Page, note: string, count: number): Promise<void> {
  const screen = await findScreen(page)
  await screen.press('Photo')
  await expect(screen.label('Gallery')).toBeAttached()
  await screen.dropKeptFiles()
  await screen.label('Gallery').setInputFiles(takePictures(count))
  await screen.field("Describe what you're documenting...").fill(note)
  await screen.press(/^ANALYZE/)
  // Once the photos are safe, nobody has to wait for the assistant.
  await screen.waitForButtonsToGo(/^ANALYZE|^UPLOADING/)
  if (await screen.isSheetOpen()) await page.keyboard.press('Escape')
  await screen.waitForClosing()
}

export async function reportIncident(page: Page, text: string, count: number, severity: string): Promise<void> {
  const screen = await findScreen(page)
  await screen.press('Report incident')
  await expect(screen.label('Evidence files')).toBeAttached()
  await screen.dropKeptFiles()
  await screen.label('Evidence files').setInputFiles(takePictures(count))
  await screen.label(severity).check()
  await screen.field('Describe the incident details...').fill(text)
  await screen.press('SUBMIT REPORT')
  await screen.waitForClosing()
}

/** A walk around the site, with work on the way. */
export async function walkRound(page: Page, work: () => Promise<void>): Promise<void> {
  const screen = await findScreen(page)
  await screen.press('Patrol')
  await work()
  await screen.press('End Pt.')
}

export async function endShift(page: Page): Promise<void> {
  const screen = await findScreen(page)
  await screen.press('End current shift')
  await screen.press('Confirm End of Watch')
  await page.waitForFunction(() => !officer.patrol.activeSite && !officer.view, undefined, { timeout: CLOSING_MS })
}
