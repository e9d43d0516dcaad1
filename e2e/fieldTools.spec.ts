import { expect, type Page, test } from '@playwright/test'
import { openPart, signIn } from './app.ts'
import { findBarriers } from './screenChecks.ts'

const SCREEN = { width: 390, height: 844 }
const KEYBOARD_PX = 300

test.use({ contextOptions: { reducedMotion: 'reduce' }, viewport: SCREEN })

/** Each sheet with the field that is written in and its main button. */
const SHEETS = [
  ['end', 'Any observations or instructions for the incoming officer...', 'Confirm End of Watch'],
  ['incident', 'Describe the incident details...', 'SUBMIT REPORT'],
  ['incident', 'e.g. Area secured, maintenance notified...', 'SUBMIT REPORT'],
  ['camera', "Describe what you're documenting...", 'ADD MEDIA TO SUBMIT'],
  ['checkin', 'Add any observations or details about this location...', 'Complete Check-In'],
  ['note', 'What did you observe?', 'Submit note'],
] as const

async function enter(page: Page, theme = 'dark') {
  await page.addInitScript((chosen) => localStorage.setItem('tq_theme', chosen), theme)
  await signIn(page, 'officer@demo.test')
}

async function open(page: Page, sheet: string) {
  // Another address before the mark, or the page would stay.
  await openPart(page, `fieldTools&${crypto.randomUUID()}#${sheet}`)
  await expect(page.getByRole('dialog')).toBeVisible()
}

test('every sheet keeps its field and its main button above the keyboard', async ({ page }) => {
  test.slow()
  await enter(page)
  for (const [sheet, placeholder, button] of SHEETS) {
    await open(page, sheet)
    if (sheet === 'end') await page.getByRole('button', { name: 'Handoff Notes' }).click()
    const field = page.getByPlaceholder(placeholder)
    await field.focus()
    await page.evaluate((covered) => {
      const viewport = window.visualViewport as VisualViewport
      Object.defineProperty(viewport, 'height', { configurable: true, get: () => window.innerHeight - covered })
      viewport.dispatchEvent(new Event('resize'))
    }, KEYBOARD_PX)
    const readEnds = async () => {
      const boxes = await Promise.all(
        [field, page.getByRole('button', { name: button })].map((part) => part.boundingBox()),
      )
      return boxes.map((box) => (box ? box.y + box.height : Number.POSITIVE_INFINITY))
    }
    await expect(async () => {
      const [fieldEnd = 0, buttonEnd = 0] = await readEnds()
      expect(buttonEnd, `${sheet}: button`).toBeLessThanOrEqual(SCREEN.height - KEYBOARD_PX)
      expect(fieldEnd, `${sheet}: ${placeholder}`).toBeLessThanOrEqual(SCREEN.height - KEYBOARD_PX)
    }).toPass({ timeout: 5000 })
    // Nothing lies over the field.
    await field.click({ trial: true, timeout: 5000 })
  }
})

for (const theme of ['dark', 'light']) {
  test(`every sheet is accessible in the ${theme} theme`, async ({ page }) => {
    test.slow()
    await enter(page, theme)
    for (const sheet of ['end', 'incident', 'camera', 'checkin', 'note']) {
      await open(page, sheet)
      expect(await findBarriers(page, '[role="dialog"]'), sheet).toEqual([])
    }
  })
}
