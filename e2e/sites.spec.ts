import { readFileSync } from 'node:fs'
import { expect, type Page, test } from '@playwright/test'
import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader'
import { APP_URL } from '../playwright.config.ts'
import { button, signIn } from './app.ts'
import { createOfficer, foundAgency, rows, send, signInElsewhere } from './backend.ts'

interface Row {
  id: string
  organization_id: string
}

/** A site of its own for each run of a test, with one checkpoint. */
async function addSite(email = 'admin@demo.test') {
  const name = `Yard ${crypto.randomUUID().slice(0, 8)}`
  const [admin] = await rows<Row>(`profiles?email=eq.${email}&select=organization_id`)
  const [site] = await rows<Row>('sites', 'POST', {
    organization_id: admin?.organization_id,
    name,
    client_name: 'Calder Builders',
    address: '900 Market Street, Oakland, CA 94607',
    location_lat: 37.8,
    location_lng: -122.28,
    contact_name: 'Rita Moss',
    contact_phone: '(555) 123-4567',
  })
  const [checkpoint] = await rows<Row>('checkpoints', 'POST', { site_id: site?.id, name: 'Gate & "Yard"' })
  return { name, siteId: String(site?.id), checkpointId: String(checkpoint?.id) }
}

/** Other tests call for help in the demo agency meanwhile. */
const hideCalls = (page: Page) =>
  page.addInitScript(() => {
    const style = document.createElement('style')
    style.textContent = '[aria-label="Emergency alerts"] { display: none }'
    document.addEventListener('DOMContentLoaded', () => document.head.append(style))
  })

async function openSite(page: Page, email: string, name: string) {
  await signIn(page, email)
  await page.locator('#nav-sites').click()
  await page.getByRole('button', { name: new RegExp(`^${name}`) }).click()
  await expect(page.getByRole('heading', { name })).toBeVisible()
}

test('labels that scanners read, in each size and in the dark theme', async ({ page, context }) => {
  const wasmBinary = readFileSync('node_modules/zxing-wasm/dist/reader/zxing_reader.wasm')
  prepareZXingModule({ overrides: { wasmBinary: wasmBinary.buffer as ArrayBuffer } })
  await context.addInitScript(() => {
    localStorage.setItem('tq_theme', 'dark')
    window.print = () => {}
  })
  const { name, siteId, checkpointId } = await addSite()
  await hideCalls(page)
  await openSite(page, 'admin@demo.test', name)
  const link = `${APP_URL}/scan?cp=${checkpointId}&site=${siteId}&name=Gate%20%26%20%22Yard%22`

  const readPrint = async (print: Page) => {
    await print.emulateMedia({ media: 'print', colorScheme: 'dark' })
    const codes = await readBarcodes(await print.screenshot(), { formats: ['QRCode'] })
    await print.emulateMedia({ media: 'screen' })
    return codes.map(({ text }) => text)
  }
  await button(page, /^View QR/).click()
  const plainPage = page.waitForEvent('popup')
  await button(page, 'Print').click()
  expect(await readPrint(await plainPage)).toEqual([link])
  await button(page, 'Close dialog').click()

  await button(page, 'Manage').click()
  await button(page, 'Gate & "Yard"').hover()
  const labelPage = page.waitForEvent('popup')
  await button(page, /^Print QR/).click()
  const label = await labelPage
  for (const [size, inches] of Object.entries({ small: 1.5, medium: 2, large: 3 })) {
    await label.getByRole('combobox').selectOption(size)
    const image = label.getByRole('img', { name: 'QR Code for Gate & "Yard"' })
    await expect.poll(async () => (await image.boundingBox())?.width).toBe(inches * 96)
    expect(await readPrint(label)).toEqual([link])
  }
})

test('two administrators edit one site while an officer scans', async ({ page, browser }) => {
  const { name, siteId, checkpointId } = await addSite()
  const colleague = await createOfficer()
  await rows(`profiles?email=eq.${colleague}`, 'PATCH', { role: 'ADMIN', onboarding_status: { admin: true } })
  const otherPage = await (await browser.newContext()).newPage()
  await hideCalls(page)
  await hideCalls(otherPage)
  await openSite(page, 'admin@demo.test', name)
  await openSite(otherPage, colleague, name)
  await button(page, 'Edit').click()
  await button(otherPage, 'Manage').click()

  const officer = await signInElsewhere('officer@demo.test')
  const scannedAt = new Date().toISOString()
  await send(`/rest/v1/checkpoints?id=eq.${checkpointId}`, officer.access_token, 'PATCH', { last_scanned: scannedAt })

  await page.getByLabel('Site Name').fill(`${name} East`)
  await otherPage.getByText('Gate & "Yard"').last().click()
  await otherPage.getByLabel('Checkpoint Name').fill('Main gate')
  await button(otherPage, 'Save Changes').first().click()
  await button(otherPage, 'Save Changes').click()
  await expect(otherPage.getByRole('dialog')).toBeHidden()
  await button(page, 'Save Changes').click()
  await expect(page.getByRole('dialog')).toBeHidden()

  // Each sees what the other has changed.
  await expect(page.getByText('Main gate')).toBeVisible()
  await expect(otherPage.getByRole('heading', { name: `${name} East` })).toBeVisible()
  const [site] = await rows(`sites?id=eq.${siteId}&select=name,checkpoints(name,last_scanned)`)
  expect(site).toEqual({
    name: `${name} East`,
    checkpoints: [{ name: 'Main gate', last_scanned: expect.stringContaining(scannedAt.slice(0, 19)) }],
  })
  // The name was stored when its field was left; the audit trail tells of it all the same.
  const trail = `audit_logs?resource_id=eq.${siteId}&action=eq.site_updated&select=changes`
  await expect.poll(() => rows(trail)).toContainEqual({ changes: { name: { old: name, new: `${name} East` } } })
})

test('Back and an alert ask before typed text is lost, and leave no dead entry behind', async ({ page }) => {
  const { email, organizationId } = await foundAgency()
  await rows('clients', 'POST', { organization_id: organizationId, name: 'Calder Builders' })
  const { name } = await addSite(email)
  await openSite(page, email, name)
  await button(page, 'Calder Builders').click()
  await button(page, 'Edit').click()
  const contact = page.getByLabel('Contact Name')
  await contact.fill('Ines Park')
  await page.goBack()
  await button(page, 'Keep Editing').click()
  await expect(contact).toHaveValue('Ines Park')
  await page.goBack()
  await expect(button(page, 'Discard')).toBeVisible()
  await page.goBack()
  await expect(button(page, 'Discard'), 'the question was taken back').toBeHidden()
  await expect(contact).toHaveValue('Ines Park')
  await page.goBack()
  await button(page, 'Discard').click()
  await expect(page.getByRole('dialog')).toBeHidden()
  await expect(page.getByRole('heading', { name: 'Calder Builders' })).toBeVisible()

  // Closed by its own button, the form takes its entry along.
  await button(page, 'Edit').click()
  await contact.fill('Ines Park')
  await button(page, 'Cancel').click()
  await expect(page.getByRole('dialog')).toBeHidden()
  await expect.poll(() => page.evaluate(() => window.history.state?.heldBy)).toBeUndefined()
  await page.goBack()
  await expect(page.getByRole('heading', { name })).toBeVisible()

  // A site saves each field that is left, but none for the question, nor for the buttons that close the form.
  for (const closing of ['Discard', 'Cancel', 'Close']) {
    await button(page, 'Edit').click()
    await page.getByLabel('Site Name').fill('Wrong Pier')
    if (closing === 'Discard') await page.keyboard.press('Escape')
    await page.getByRole('dialog').getByRole('button', { name: closing, exact: true }).click()
    if (closing === 'Close') await button(page, 'Discard').click()
    await expect(page.getByRole('dialog')).toBeHidden()
  }
  expect(await rows(`sites?organization_id=eq.${organizationId}&select=name`)).toEqual([{ name }])

  await button(page, 'Add New Site').click()
  await page.getByLabel('Site Name').fill('North Pier')
  // A call for help is the one alert that lies over a form.
  await page.evaluate(() => {
    const metadata = { incidentId: 'cut' }
    const alert = { id: 'cut', type: 'EMERGENCY', details: 'Fence cut', read: false, timestamp: Date.now(), metadata }
    localStorage.setItem('tq_admin_alerts', JSON.stringify([alert]))
    dispatchEvent(new Event('tq_alert_update'))
  })
  await button(page, 'View incident').click()
  await button(page, 'Discard').click()
  await expect(page).toHaveURL(/#\/incidents$/)
})
