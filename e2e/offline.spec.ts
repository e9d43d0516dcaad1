import { type BrowserContext, expect, type Page, type Route, test } from '@playwright/test'
import { APP_URL, BACKEND_URL } from '../playwright.config.ts'
import { fillInSignIn, openPart, readAccessToken } from './app.ts'
import { callFunction, DEMO_PASSWORD, hireOfficer, type Officer, rows, signInElsewhere } from './backend.ts'
import { startBrowser } from './mortalBrowser.ts'
import type { Device, RecordedEntry } from './offlineDevice.ts'

declare const device: Device

const TIMELINE = '**/rest/v1/log_entries*'

async function open(page: Page): Promise<void> {
  await openPart(page, 'offline')
  await page.waitForFunction(() => 'device' in window)
}

const signIn = (page: Page, { email }: Officer) =>
  page.evaluate((account) => device.signIn(...account), [email, DEMO_PASSWORD] as const)
/** The phone of a new officer, signed in. */
async function enter(page: Page): Promise<Officer> {
  const officer = await hireOfficer()
  await open(page)
  await signIn(page, officer)
  return officer
}
const record = (page: Page, { id }: Officer, count = 1) =>
  page.evaluate((given) => device.record(...given), [id, count] as const)
const readStatus = (page: Page) => page.evaluate(() => device.queue.getStatus())

/** Everything recorded, and nothing else, is on the officer's timeline as what it was and when it was. */
async function expectArrival({ id }: Officer, recorded: RecordedEntry[]) {
  const query = `log_entries?user_id=eq.${id}&select=id,type,audience,content,timestamp&order=id`
  await expect.poll(async () => (await rows(query)).length, { timeout: 40_000 }).toBe(recorded.length)
  const arrived = (await rows<{ timestamp: string }>(query)).map((row) => ({
    ...row,
    timestamp: Date.parse(row.timestamp),
  }))
  const expected = recorded.map((entry) => ({ ...entry, type: 'OBSERVATION', audience: 'officer' }))
  expect(arrived).toEqual(expected.sort((one, other) => (one.id < other.id ? -1 : 1)))
}

async function expectEmptyQueue(page: Page) {
  await expect.poll(async () => (await readStatus(page)).queueSize, { timeout: 30_000 }).toBe(0)
  expect(await page.evaluate(() => device.queue.getDeadLetterCount())).toBe(0)
}

test.describe('the network is cut', () => {
  const faults: [string, (route: Route, context: BrowserContext) => Promise<void>][] = [
    ['before a write', (route) => route.abort('internetdisconnected')],
    [
      'during a write',
      async (route, context) => {
        await context.setOffline(true)
        await route.abort('connectionreset')
        await context.setOffline(false)
      },
    ],
    [
      'after the backend has written, before its answer arrives',
      async (route) => {
        await route.fetch()
        await route.abort('connectionreset')
      },
    ],
  ]
  for (const [moment, fault] of faults) {
    test(moment, async ({ page, context }) => {
      const officer = await enter(page)
      await page.route(TIMELINE, (route) => fault(route, context), { times: 1 })
      const recorded = await record(page, officer)
      expect(await readStatus(page)).toMatchObject({ queueSize: 1 })
      await expectEmptyQueue(page)
      await expectArrival(officer, recorded)
    })
  }
})

test('a reload in the middle of a replay loses and doubles nothing', async ({ page, context }) => {
  const officer = await enter(page)
  await context.setOffline(true)
  const recorded = await record(page, officer, 40)
  let sentCount = 0
  const reloaded = new Promise<void>((done) => {
    void page.route(TIMELINE, async (route) => {
      const response = await route.fetch()
      if (++sentCount !== 15) return route.fulfill({ response })
      await page.unroute(TIMELINE)
      await page.reload()
      done()
    })
  })
  await context.setOffline(false)
  await reloaded
  await page.waitForFunction(() => 'device' in window)
  await expectEmptyQueue(page)
  await expectArrival(officer, recorded)
})

test('two tabs send what both recorded', async ({ page, context }) => {
  const officer = await enter(page)
  const otherTab = await context.newPage()
  await open(otherTab)
  let writes = 0
  await context.route(TIMELINE, async (route) => {
    if (route.request().method() === 'POST') writes++
    await route.continue()
  })
  await context.setOffline(true)
  const recorded = (await Promise.all([record(page, officer, 20), record(otherTab, officer, 20)])).flat()
  const failedWrites = writes
  await context.setOffline(false)
  await expectEmptyQueue(page)
  await expectEmptyQueue(otherTab)
  await expectArrival(officer, recorded)
  expect(writes - failedWrites, 'each entry is sent by one tab only').toBe(recorded.length)
})

test('a session that dies while offline leaves everything for the next sign-in', async ({ page, context }) => {
  const officer = await enter(page)
  const key = await readAccessToken(page)
  await context.setOffline(true)
  const recorded = await record(page, officer, 5)
  await fetch(`${BACKEND_URL}/auth/v1/logout?scope=local`, {
    method: 'POST',
    headers: { Authorization: `Bearer ${key}` },
  })
  await context.setOffline(false)
  await page.evaluate(() => device.queue.syncAll())
  expect(await readStatus(page)).toMatchObject({ queueSize: 5 })
  await signIn(page, officer)
  await expectEmptyQueue(page)
  await expectArrival(officer, recorded)
})

test('an agency is suspended while its officer works: what was not sent arrives after it', async ({ page }) => {
  const officer = await hireOfficer()
  const [agency] = await rows<{ id: string }>('organizations', 'POST', { name: 'Pier Guards' })
  const organizationId = agency?.id
  await rows(`profiles?id=eq.${officer.id}`, 'PATCH', { organization_id: organizationId })
  const operator = await signInElsewhere('operator@demo.test')
  await open(page)
  await signIn(page, officer)
  await page.route(TIMELINE, (route) => route.abort('internetdisconnected'))
  const recorded = await record(page, officer, 3)
  expect(await page.evaluate(() => device.queue.whenSaved())).toBe(true)
  await page.goto('/dashboard')
  await expect(page.getByRole('button', { name: 'Start Patrol' }).first()).toBeVisible()

  await callFunction('suspend-organization', operator, { organizationId, reason: 'Unpaid' })
  await expect(page.getByText(/^Your organization has been suspended/)).toBeVisible()
  await page.unroute(TIMELINE)
  await fillInSignIn(page, officer.email)
  await expect(page.getByText(/^Your organization has been suspended/)).toBeVisible()
  await expectArrival(officer, [])

  await callFunction('super-admin-api', operator, { action: 'unsuspend_organization', organizationId })
  await fillInSignIn(page, officer.email)
  await expectArrival(officer, recorded)
})

test("another person on the same phone does not send the first one's work", async ({ page, context }) => {
  const [officer, colleague] = [await hireOfficer(), await hireOfficer()]
  await open(page)
  await signIn(page, officer)
  await context.setOffline(true)
  const recorded = await record(page, officer, 3)
  await context.setOffline(false)
  await page.evaluate(() => device.signOut())
  await signIn(page, colleague)
  const ownWork = await record(page, colleague, 2)
  expect(await page.evaluate(() => device.queue.syncAll())).toMatchObject({ synced: 0, failed: 0, remaining: 3 })
  await expect.poll(async () => (await readStatus(page)).queueSize).toBe(0)
  await expectArrival(colleague, ownWork)
  await expectArrival(officer, [])
  await page.evaluate(() => device.signOut())
  await expect.poll(async () => (await readStatus(page)).queueSize, 'for the sign-in page').toBe(3)
  await signIn(page, officer)
  await expectEmptyQueue(page)
  await expectArrival(officer, recorded)
})

test('a browser killed right after "saved" has everything when it starts again', async () => {
  const profile = test.info().outputPath('profile')
  const first = await startBrowser(profile)
  const officer = await enter(first.page)
  await first.page.context().setOffline(true)
  const recorded = await record(first.page, officer, 10)
  expect(await first.page.evaluate(() => device.queue.whenSaved())).toBe(true)
  const saveReport = (id: string) => device.saveReport(id, 'All quiet')
  expect(await first.page.evaluate(saveReport, officer.id)).toBe('ShiftReportSavedLocallyError')
  await first.kill()

  const second = await startBrowser(profile)
  await open(second.page)
  // The session lay in local storage, which had no time to reach the disk.
  await signIn(second.page, officer)
  await expectEmptyQueue(second.page)
  const reports = `shift_reports?guard_id=eq.${officer.id}&select=summary`
  await expect.poll(() => rows(reports)).toEqual([{ summary: 'All quiet' }])
  await second.kill()
  await expectArrival(officer, recorded)
})

test("a hotel's sign-in page in place of every answer counts as no network", async ({ page, context }) => {
  const officer = await enter(page)
  let status = 200
  const answerWithPage = (route: Route) =>
    route.fulfill({
      status,
      contentType: 'text/html',
      body: '<h1>Welcome! Enter your room number and access token</h1>',
    })
  await context.route('**/*v1/**', answerWithPage)
  const recorded = await record(page, officer, 3)
  for (status of [200, 404, 511]) {
    expect(await page.evaluate(() => device.queue.syncAll())).toMatchObject({ success: false, failed: 0, remaining: 3 })
  }
  await context.unroute('**/*v1/**', answerWithPage)

  // The hotel's patience ends in the middle of a replay.
  await page.route(TIMELINE, answerWithPage, { times: 2 })
  await expectEmptyQueue(page)
  await expectArrival(officer, recorded)
})

test.describe('the storage is full:', () => {
  test('local storage alone costs nothing', async ({ page, context }) => {
    const officer = await enter(page)
    await page.evaluate(fillLocalStorage)
    await context.setOffline(true)
    const recorded = await record(page, officer, 30)
    expect(await page.evaluate(() => device.queue.whenSaved())).toBe(true)
    await context.setOffline(false)
    await page.reload()
    await page.waitForFunction(() => 'device' in window)
    // The client library finds no room to keep a session in.
    await signIn(page, officer)
    await expectEmptyQueue(page)
    await expectArrival(officer, recorded)
  })

  test('without any room the officer is told, and the page still sends everything', async ({ page, context }) => {
    const officer = await enter(page)
    await page.evaluate(fillLocalStorage)
    const devtools = await context.newCDPSession(page)
    await devtools.send('Storage.overrideQuotaForOrigin', { origin: APP_URL, quotaSize: 1 })
    await context.setOffline(true)
    const recorded = await record(page, officer, 30)
    expect(await page.evaluate(() => device.queue.whenSaved())).toBe(false)
    expect((await readStatus(page)).storageWarning).toBe(
      'Storage full — 30 queued items are not saved on this device. Connect to sync data now.',
    )
    await context.setOffline(false)
    await expectEmptyQueue(page)
    await expectArrival(officer, recorded)
  })
})

test('500 actions of a long night arrive, each once', async ({ page, context }) => {
  const officer = await enter(page)
  await context.setOffline(true)
  const recorded = await record(page, officer, 500)
  await context.setOffline(false)
  await expectArrival(officer, recorded)
  await expectEmptyQueue(page)
})

function fillLocalStorage() {
  for (let size = 1_000_000; size >= 1; size = Math.floor(size / 2)) {
    try {
      for (let part = 0; ; part++) localStorage.setItem(`fill-${size}-${part}`, 'x'.repeat(size))
    } catch {
      // No room for another part of this size.
    }
  }
}
