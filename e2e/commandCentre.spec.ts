import { expect, type Page, test } from '@playwright/test'
import { signIn } from './app.ts'
import { callFunction, foundAgency, rows, type Session, send, signInElsewhere } from './backend.ts'

type Agency = Awaited<ReturnType<typeof foundAgency>>

async function openCentre(page: Page, email = 'admin@demo.test'): Promise<void> {
  await signIn(page, email)
  await expect(page.getByText('Live', { exact: true })).toBeVisible()
}

const readFigure = async (page: Page, label: string) => {
  const cell = page.locator('dl > div', { has: page.locator('dt', { hasText: label }) }).first()
  return Number((await cell.locator('dd').innerText()).match(/[\d.]+/)?.[0])
}
const feedEntry = (page: Page, text: string) => page.getByRole('region', { name: 'Live feed' }).getByText(text)
const sosCard = (page: Page, text: string) => page.getByRole('alertdialog').filter({ hasText: text })

interface Phone {
  session: Session
  organizationId: string
  shiftId: string
}

async function beginShift({ organizationId, addPerson, ...agency }: Agency): Promise<Phone> {
  const email = `ruben.${agency.email}`
  await addPerson(email, 'Ruben Castillo', 'GUARD')
  const session = await signInElsewhere(email)
  const shift = { user_id: session.user.id, organization_id: organizationId, start_time: new Date().toISOString() }
  const [begun] = (await send('/rest/v1/shifts', session.access_token, 'POST', shift)) as { id: string }[]
  return { session, organizationId, shiftId: String(begun?.id) }
}

/** What an officer's phone writes for a critical incident. */
async function reportCritical({ session, organizationId, shiftId }: Phone, text: string): Promise<void> {
  const id = crypto.randomUUID()
  const write = (table: string, row: object) =>
    send(`/rest/v1/${table}`, session.access_token, 'POST', { organization_id: organizationId, ...row })
  const incident = { category: 'FIRE', severity: 'CRITICAL', description: text }
  const details = `Ruben Castillo at Dock: ${text}`
  const content = `[FIRE] ${text}`
  const entry = { id, user_id: session.user.id, type: 'INCIDENT', content, metadata: incident, audience: 'both' }
  await write('log_entries', entry)
  const alert = { id, type: 'EMERGENCY', details, officerId: session.user.id, metadata: { incidentId: id } }
  await callFunction('raise-alert', session, alert)
  const event = { shift_id: shiftId, event_type: 'INCIDENT', content, metadata: { ...incident, originalLogId: id } }
  await write('shift_events', event)
}

const listenForTones = (page: Page) =>
  page.addInitScript(() => {
    const start = OscillatorNode.prototype.start
    OscillatorNode.prototype.start = function (...times) {
      document.documentElement.dataset.tones = 'heard'
      return start.apply(this, times)
    }
  })

test('a call for help reaches the wall at once and counts once, also after the line was down', async ({
  page,
  context,
}) => {
  await listenForTones(page)
  const agency = await foundAgency()
  await openCentre(page, agency.email)
  const phone = await beginShift(agency)
  const before = await readFigure(page, 'Incidents')

  await reportCritical(phone, 'Smoke in the cellar')
  await expect(sosCard(page, 'Smoke in the cellar')).toBeVisible()
  await expect(feedEntry(page, 'Smoke in the cellar')).toHaveCount(1)
  await expect(page.locator('html')).toHaveAttribute('data-tones', 'heard')
  await expect.poll(() => readFigure(page, 'Incidents')).toBe(before + 1)

  await context.setOffline(true)
  await expect(page.getByText(/These figures are from/)).toBeVisible()
  await expect(page.getByText('No calls for help arrive here')).toBeVisible()
  await reportCritical(phone, 'Door forced')
  expect(await readFigure(page, 'Incidents')).toBe(before + 1)
  await context.setOffline(false)
  await expect(sosCard(page, 'Door forced')).toBeVisible()
  await expect(feedEntry(page, 'Door forced')).toHaveCount(1)
  await expect.poll(() => readFigure(page, 'Incidents')).toBe(before + 2)
  await expect(page.getByText(/These figures are from/)).toBeHidden()

  await page.getByRole('button', { name: 'View incident' }).first().click()
  await expect(page.getByRole('button', { name: 'Mark Reviewed' })).toBeVisible()
  await page.getByRole('button', { name: 'Acknowledge emergency alert' }).first().click()
  await expect(page.getByText(/^Acknowledged by/)).toBeVisible()
})

test('the feed finds incidents that many later entries have pushed out of it', async ({ page }) => {
  const agency = await foundAgency()
  const { session, organizationId } = await beginShift(agency)
  const entry = { user_id: session.user.id, organization_id: organizationId, audience: 'both' }
  const minutesAgo = (minutes: number) => new Date(Date.now() - minutes * 60_000).toISOString()
  await rows('log_entries', 'POST', { ...entry, type: 'INCIDENT', content: 'Broken lock', timestamp: minutesAgo(90) })
  const later = Array.from({ length: 60 }, (_, n) => ({
    ...entry,
    type: 'SYSTEM',
    content: 'Quiet round',
    metadata: { n },
  }))
  await rows('log_entries', 'POST', later)
  await openCentre(page, agency.email)
  await expect(feedEntry(page, 'Quiet round').first()).toBeVisible()
  await expect(feedEntry(page, 'Broken lock')).toHaveCount(0)
  await page.getByRole('combobox', { name: 'Activity' }).click()
  await page.getByRole('option', { name: 'Incidents' }).click()
  await expect(feedEntry(page, 'Broken lock')).toBeVisible()
  await expect(feedEntry(page, 'Quiet round')).toHaveCount(0)
})

test('a wall whose machine slept shows soon after waking what happened meanwhile', async ({ page }) => {
  await listenForTones(page)
  const lines: { isDead: boolean }[] = []
  await page.routeWebSocket(/\/realtime\//, (socket) => {
    const line = { isDead: false }
    lines.push(line)
    const server = socket.connectToServer()
    socket.onMessage((message) => line.isDead || server.send(message))
    server.onMessage((message) => line.isDead || socket.send(message))
  })
  await page.clock.install()
  const agency = await foundAgency()
  await openCentre(page, agency.email)
  const phone = await beginShift(agency)
  const before = await readFigure(page, 'Incidents')

  // Nobody tells a sleeping machine that its connection is gone.
  for (const line of lines) line.isDead = true
  await reportCritical(phone, 'Glass breaking')
  await page.clock.setSystemTime(Date.now() + 30_000)
  await expect(sosCard(page, 'Glass breaking')).toHaveCount(1)
  await expect(feedEntry(page, 'Glass breaking')).toHaveCount(1)
  await expect.poll(() => readFigure(page, 'Incidents')).toBe(before + 1)
  await expect(page.locator('html')).toHaveAttribute('data-tones', 'heard')
})

test('no figure turns to zero while the backend is in trouble', async ({ page }) => {
  await openCentre(page)
  const labels = ['Active Guards', 'Compliance', 'Incidents', 'Avg Duration', 'Scans', 'Hours']
  const readAll = async () => Promise.all(labels.map((label) => readFigure(page, label)))
  const before = await readAll()
  expect(before.every((figure) => figure > 0)).toBe(true)

  await page.route('**/rest/v1/**', (route) => route.fulfill({ status: 500, json: { message: 'Overloaded' } }))
  const toggle = page.getByRole('button', { name: /auto-refresh/ })
  await toggle.click()
  await toggle.click()
  await expect(page.getByText(/These figures are from/)).toBeVisible({ timeout: 40_000 })
  const [guards, ...others] = await readAll()
  // Other tests' officers begin and end their shifts meanwhile.
  expect(guards).toBeGreaterThan(0)
  expect(others).toEqual(before.slice(1))
  await page.reload()
  await expect(page.getByText('Live Feed')).toBeVisible()
  expect((await readAll()).slice(1)).toEqual(before.slice(1))
  for (const label of ['Officers', 'Sites']) expect(await readFigure(page, label)).not.toBe(0)
})
