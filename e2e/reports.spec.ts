import { readFileSync } from 'node:fs'
import { expect, type Page, test } from '@playwright/test'
import { button, signIn } from './app.ts'
import { rows } from './backend.ts'
import { recordBusyMonth } from './busyMonth.ts'
import { replaceMapProvider } from './mapProvider.ts'

const HOUR_MS = 3_600_000
test.use({ timezoneId: 'America/Los_Angeles' })

async function openReports(page: Page, email: string) {
  await signIn(page, email)
  await page.locator('#nav-reports').click()
}

test('a new report is announced, corrected, downloaded, mailed and shared', async ({ page, browser }) => {
  test.setTimeout(120_000)
  const { email, siteId, organizationId, officers } = await recordBusyMonth()
  await page.context().grantPermissions(['clipboard-read', 'clipboard-write'])
  await openReports(page, email)
  await expect(page.getByText('Showing 1-10 of 93 reports')).toBeVisible()

  const start = Date.parse('2026-04-02T06:00-07:00')
  const [filed] = await rows<{ id: string; shift_id: string }>('shift_reports', 'POST', {
    organization_id: organizationId,
    guard_id: officers[0],
    guard_name: 'Marcus Reed',
    site_id: siteId,
    site_name: 'Bayline Terminal',
    client_name: 'Bayline Logistics',
    status: 'INCIDENT_REVIEW',
    date: '2026-04-02',
    shift_start_time: new Date(start).toISOString(),
    shift_end_time: new Date(start + 10 * HOUR_MS).toISOString(),
    duration_hours: 10,
    summary: '## Executive Summary\nThe pump house was flooded.',
  })
  const banner = page.getByText('New Report: Bayline Terminal')
  await expect(banner).toBeVisible()
  await expect(page.getByText('Marcus Reed completed shift at Bayline Terminal with incidents')).toBeVisible()
  await button(page, 'View').click()
  await expect(banner).toBeHidden()
  const pane = page.getByRole('region', { name: 'Report of Marcus Reed' })
  await expect(pane.getByText('The pump house was flooded.')).toBeVisible()

  // A phone without a network brings it while the office reads: a moment after it has opened the report.
  await page.waitForTimeout(1000)
  await rows('log_entries', 'POST', {
    user_id: officers[0],
    shift_id: filed?.shift_id,
    type: 'INCIDENT',
    content: '[FIRE] The pump burns',
    audience: 'both',
    severity: 'CRITICAL',
    timestamp: new Date(start + HOUR_MS).toISOString(),
  })
  await expect(pane.getByText('The pump burns').first()).toBeVisible()

  // Without the timeline no new text can be written, but the times are stored.
  const timeline = '**/rest/v1/log_entries?*'
  await page.route(timeline, (route) => route.fulfill({ status: 400, json: { message: 'Out of order' } }))
  await button(page, 'Correct Shift Times').click()
  const dialog = page.getByRole('dialog')
  await expect(dialog.getByLabel('Shift End Time')).toHaveValue('2026-04-02T16:00')
  await expect(dialog.getByText('No changes made')).toBeVisible()
  await dialog.getByLabel('Shift End Time').fill('2026-04-02T14:30')
  await expect(dialog.getByText('(was 10h 0m)')).toBeVisible()
  await dialog.getByLabel('Reason for Correction').fill('Forgot to clock out')
  await button(page, 'Save & Update Report').click()
  await expect(page.getByText('The summary could not be updated.')).toBeVisible()
  await expect(dialog).toBeHidden()
  await expect(pane.getByText('Corrected', { exact: true })).toBeVisible()
  await expect(page.getByText('8.5h').first()).toBeVisible()
  await page.unroute(timeline)

  const download = page.waitForEvent('download')
  await button(page, 'Download PDF').click()
  const file = await download
  expect(file.suggestedFilename()).toBe('ShiftReport_Marcus_Reed_2026-04-02.pdf')
  expect(
    readFileSync(await file.path())
      .subarray(0, 5)
      .toString(),
  ).toBe('%PDF-')

  await button(page, 'Email Report').click()
  await page.getByRole('radio', { name: 'karen.liu@bayline.test' }).check()
  await button(page, 'Send Report').click()
  await expect(page.getByText('Report emailed to karen.liu@bayline.test')).toBeVisible()
  const [mail] = await rows<{ payload: { text: string } }>('outbox?kind=eq.email&payload->>text=like.*pump house*')
  expect(mail?.payload.text).toMatch(/^Corrected .*; before: 6\sAM to 4\sPM\n.*The pump house was flooded\./s)

  await button(page, 'Copy Secure Share Link').click()
  await expect(page.getByText('Secure Link Copied')).toBeVisible()
  const link = await page.evaluate(() => navigator.clipboard.readText())
  const stranger = await (await browser.newContext()).newPage()
  await stranger.goto(link)
  await expect(stranger.getByText('The pump house was flooded.')).toBeVisible()
  await expect(stranger.getByRole('heading', { name: 'Marcus Reed' })).toBeVisible()
  await expect(stranger.getByText(/^Corrected .*; before: 6\sAM to 4\sPM$/)).toBeVisible()
  expect(filed?.id).toBeTruthy()

  // Some browsers refuse the clipboard to an answer that came late.
  await page.evaluate(() => {
    const { writeText } = Clipboard.prototype
    Clipboard.prototype.writeText = async () => {
      Clipboard.prototype.writeText = writeText
      throw new DOMException('Not allowed', 'NotAllowedError')
    }
  })
  await button(page, 'Copy Secure Share Link').click()
  const shared = page.getByRole('dialog', { name: 'Secure Link Created' })
  await shared.getByRole('button', { name: 'Copy' }).click()
  const copied = await page.evaluate(() => navigator.clipboard.readText())
  expect(copied).not.toBe(link)
  await expect(shared.getByLabel('Secure Link')).toHaveValue(copied)
  await page.keyboard.press('Escape')

  await button(page, 'Stop Sharing').click()
  await page.getByRole('dialog').getByRole('button', { name: 'Stop Sharing' }).click()
  await expect(page.getByText('Sharing Stopped')).toBeVisible()
  await expect(button(page, 'Stop Sharing')).toHaveCount(0)
  for (const address of [link, copied]) {
    await stranger.goto(address)
    await expect(stranger.getByText(/This report link has expired/)).toBeVisible()
  }
})

test('a busy month of a site is told as the database counts it, and its document carries its pictures', async ({
  page,
  browser,
}) => {
  test.setTimeout(180_000)
  const { email, siteId } = await recordBusyMonth()
  await page.context().addInitScript(() => {
    window.print = () => window.dispatchEvent(new Event('afterprint'))
  })
  await openReports(page, email)
  await button(page, 'Site Report').click()
  const dialog = page.getByRole('dialog')
  await dialog.getByLabel('Start Date').fill('2026-03-01')
  await dialog.getByLabel('End Date').fill('2026-03-31')
  await button(page, 'Generate Site Report').click()

  const shifts = await rows<{ duration_hours: number; compliance_score: number }>(
    `shift_reports?site_id=eq.${siteId}&date=gte.2026-03-01&date=lte.2026-03-31&select=duration_hours,compliance_score`,
  )
  const count = async (type: string) =>
    (await rows(`log_entries?site_id=eq.${siteId}&type=eq.${type}&select=id`)).length
  const sum = (key: keyof (typeof shifts)[number]) => shifts.reduce((total, shift) => total + shift[key], 0)
  const figures = {
    Shifts: shifts.length,
    Hours: sum('duration_hours'),
    Compliance: `${Math.round(sum('compliance_score') / shifts.length)}%`,
    Incidents: await count('INCIDENT'),
    Scans: await count('SCAN'),
  }
  expect(figures.Scans).toBeGreaterThan(7000)
  for (const [label, value] of Object.entries(figures)) {
    const cell = dialog.locator('div', { has: page.locator(`> dt:text-is("${label}")`) }).locator('> dd')
    await expect(cell, label).toHaveText(String(value))
  }

  const printed = page.waitForEvent('popup')
  await button(page, 'Export PDF').click()
  const paper = await printed
  // It may have closed already, or still wait for its pictures.
  await expect.poll(() => paper.isClosed(), { timeout: 60_000 }).toBe(true)

  await button(page, 'Share').click()
  await expect(dialog.getByLabel('Client Email')).toHaveValue('karen.liu@bayline.test')
  await button(page, 'Share Report').click()
  // Thirteen pictures are made ready for it.
  await expect(page.getByText('Site report emailed to karen.liu@bayline.test')).toBeVisible({ timeout: 60_000 })

  const draft = page.waitForEvent('download')
  await button(page, 'Email Draft').click()
  expect((await draft).suggestedFilename()).toBe('SiteReport_Bayline_Terminal_2026-03-01_to_2026-03-31.html')
  await expect(page.getByText('Email Draft Ready')).toBeVisible()

  await page.setViewportSize({ width: 390, height: 844 })
  const saved = page.waitForEvent('download')
  await button(page, 'Export PDF').click()
  const file = readFileSync(await (await saved).path(), 'utf8')
  const offline = await (await browser.newContext({ offline: true })).newPage()
  await offline.setContent(file)
  const pictures = offline.locator('figure img')
  await expect(pictures).toHaveCount(13)
  for (const picture of await pictures.all()) {
    expect(await picture.evaluate((image: HTMLImageElement) => image.naturalWidth)).toBeGreaterThan(0)
  }
})

test('an opened report names site and day in full on a phone, has the handoff notes, and its maps leave the events their room', async ({
  page,
}) => {
  await replaceMapProvider(page)
  await openReports(page, 'admin@demo.test')
  // Other tests file reports in this agency meanwhile.
  await page.getByPlaceholder('Search reports...').fill('Marcus Reed')
  await page.setViewportSize({ width: 390, height: 844 })
  await page
    .getByRole('button', { name: /Marcus Reed.*Incident.*Bayline/i })
    .first()
    .click()
  const subject = page.getByText(/^Bayline Distribution Center • /)
  expect(await subject.evaluate((line) => line.scrollWidth - line.clientWidth)).toBe(0)
  await expect(page.getByText('one panel is bent outward')).toBeVisible()
  await page.getByRole('tab', { name: 'Events' }).click()
  const scan = page.getByRole('listitem').filter({ hasText: 'Verified Checkpoint: Main Gate' }).first()
  await expect(scan.getByRole('img', { name: 'Location Verification' })).toBeVisible()
  expect((await scan.boundingBox())?.height).toBeLessThan(170)
  await page.goBack()
  await expect(page.getByPlaceholder('Search reports...'), 'the list as it was left').toHaveValue('Marcus Reed')
  await expect(subject).toBeHidden()
})
