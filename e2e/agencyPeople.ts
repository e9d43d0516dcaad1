/** What the people of a new agency do with the app, as they see it. */
import { type Browser, expect, type Page } from '@playwright/test'
import { button } from './app.ts'

/** Where the site is, and the officer's phone. */
export const PIER = { latitude: 37.8044, longitude: -122.2712, accuracy: 12 }
/** Handlers may wait for a dead line, more than once. */
const CLOSING_MS = 60_000

export const waitForClosing = (page: Page) => expect(page.getByRole('dialog')).toHaveCount(0, { timeout: CLOSING_MS })

export async function openOffice(browser: Browser): Promise<Page> {
  const context = await browser.newContext({
    viewport: { width: 1440, height: 900 },
    reducedMotion: 'reduce',
    permissions: ['geolocation', 'clipboard-read', 'clipboard-write'],
    geolocation: PIER,
  })
  await context.addInitScript(() => {
    window.print = () => {}
  })
  return context.newPage()
}

/** A phone keeps the app for places without a network. */
export async function openPhone(browser: Browser): Promise<Page> {
  const context = await browser.newContext({
    viewport: { width: 390, height: 844 },
    reducedMotion: 'reduce',
    hasTouch: true,
    isMobile: true,
    serviceWorkers: 'allow',
    permissions: ['geolocation', 'camera'],
    geolocation: PIER,
  })
  return context.newPage()
}

export async function addClient(page: Page, name: string, email: string): Promise<void> {
  await page.locator('#nav-sites').click()
  await page.getByRole('tab', { name: 'Clients' }).click()
  await button(page, 'Add New Client').last().click()
  await page.getByLabel('Client Name').fill(name)
  await page.getByLabel('Email').fill(email)
  await button(page, 'Save Client').click()
  await waitForClosing(page)
}

export async function addSite(page: Page, name: string, client: string, checkpoints: string[]): Promise<void> {
  const form = page.getByRole('dialog')
  await page.getByRole('tab', { name: 'Deployments' }).click()
  await button(page, 'Add New Site').last().click()
  await form.getByLabel('Site Name').fill(name)
  await form.getByRole('combobox', { name: 'Client' }).click()
  await page.getByRole('option', { name: client }).click()
  await form.getByLabel('Address').fill('900 Market Street, Oakland, CA 94607')
  await form.getByRole('tab', { name: 'Protocols' }).click()
  await form.getByLabel('Standing Orders').fill('Walk the quay first.')
  await form.getByRole('tab', { name: 'Checkpoints' }).click()
  for (const checkpoint of checkpoints) {
    await button(page, 'Add New').click()
    await form.getByLabel('Checkpoint Name').fill(checkpoint)
    await button(page, 'Add Checkpoint').click()
  }
  // The form leads back to what was forgotten.
  await button(page, 'Create Site').click()
  await expect(page.getByText('Site contact name and phone are required.').first()).toBeVisible()
  await form.getByLabel('Contact Name').fill('Rita Moss')
  await form.getByLabel('Contact Phone').fill('5551234567')
  await button(page, 'Use Current Location').click()
  await expect(form.getByText('Location verified')).toBeVisible()
  await button(page, 'Create Site').click()
  await waitForClosing(page)
}

/** Prints the code of a checkpoint; resolves to the picture on the paper. */
export async function printCode(page: Page, checkpoint: string): Promise<string> {
  await page.getByRole('listitem').filter({ hasText: checkpoint }).getByRole('button', { name: 'View QR' }).click()
  const printPage = page.waitForEvent('popup')
  await button(page, 'Print').click()
  const paper = await printPage
  const picture = await paper.getByRole('img').getAttribute('src')
  await paper.close()
  await page.keyboard.press('Escape')
  await waitForClosing(page)
  return String(picture)
}

/** From now on the phone's camera sees this picture. */
export async function holdBeforeCamera(page: Page, picture: string): Promise<void> {
  await page.evaluate(async (address) => {
    const image = new Image()
    image.src = address
    await image.decode()
    const canvas = Object.assign(document.createElement('canvas'), { width: 1280, height: 720 })
    const draw = () => {
      const surface = canvas.getContext('2d')
      if (!surface) return
      surface.fillStyle = 'white'
      surface.fillRect(0, 0, canvas.width, canvas.height)
      surface.drawImage(image, 440, 160, 400, 400)
    }
    draw()
    setInterval(draw, 50)
    navigator.mediaDevices.getUserMedia = async () => canvas.captureStream(20)
  }, picture)
}

export async function photographCard(page: Page, side: 'front' | 'back'): Promise<void> {
  await button(page, `Tap to Scan ${side}`).click()
  const shutter = button(page, 'Take picture')
  const picture = page.getByRole('img', { name: `${side} of card` })
  // The shutter does nothing before the first frame.
  await expect(async () => {
    if (await shutter.isVisible()) await shutter.click({ timeout: 5000 })
    await expect(picture).toBeVisible({ timeout: 5000 })
  }).toPass()
}

export async function startPatrol(page: Page, site: string, orders?: string): Promise<void> {
  await button(page, /^Initiate Patrol/).click()
  await setUpPatrol(page, site, orders)
  await button(page, 'Skip').click()
}

export async function setUpPatrol(page: Page, site: string, orders = 'Walk the quay first.'): Promise<void> {
  await page.getByLabel('Patrol Location').selectOption(site)
  // A made position keeps the time at which it was set, and old ones do not count.
  await expect(async () => {
    await page.context().setGeolocation(PIER)
    await expect(button(page, 'Continue to Briefing')).toBeEnabled({ timeout: 5000 })
  }).toPass()
  await button(page, 'Continue to Briefing').click()
  await expect(page.getByText(orders).first()).toBeAttached()
  await page.getByRole('checkbox').check()
  await button(page, 'Authorize Deployment').click()
}

export async function scan(page: Page, code: string): Promise<void> {
  await holdBeforeCamera(page, code)
  await button(page, 'Scan').click()
  await button(page, 'Confirm Scan').click({ timeout: CLOSING_MS })
  await waitForClosing(page)
  // The patrol's bar takes presses within 300 ms for one. No officer scans that fast.
  await page.waitForTimeout(300)
}
