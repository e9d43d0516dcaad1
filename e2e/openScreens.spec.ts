/** An office leaves its screens open all day: what others do meanwhile shows by itself, well before the next refresh. */
import { expect, type Page, test } from '@playwright/test'
import { button, signIn } from './app.ts'
import { foundAgency, rows, send, signInElsewhere } from './backend.ts'

async function openAgency(page: Page, screen: string) {
  const agency = await foundAgency()
  const email = `ruben.${agency.email}`
  const officerId = await agency.addPerson(email, 'Ruben Castillo', 'GUARD')
  const [site] = await rows<{ id: string }>('sites', 'POST', { organization_id: agency.organizationId, name: 'Dock' })
  await signIn(page, agency.email)
  await page.locator(`#nav-${screen}`).click()
  return { ...agency, officerId, officerEmail: email, siteId: String(site?.id) }
}

/** An officer's phone, as far as it writes. */
async function takePhone({ officerEmail, organizationId, officerId, siteId }: Awaited<ReturnType<typeof openAgency>>) {
  const { access_token: token } = await signInElsewhere(officerEmail)
  const write = (path: string, row: object, method = 'POST') => send(`/rest/v1/${path}`, token, method, row)
  const shift = { id: crypto.randomUUID(), organization_id: organizationId, user_id: officerId, site_id: siteId }
  return {
    shift,
    write,
    begin: () => write('shifts', { ...shift, start_time: new Date().toISOString() }),
    /** Both rows of an action. */
    async record(type: string, eventType: string, content: string, metadata: object = {}) {
      const id = crypto.randomUUID()
      const entry = { id, user_id: officerId, site_id: siteId, shift_id: shift.id, type, content, metadata }
      await write('log_entries', { ...entry, audience: 'both' })
      const event = { shift_id: shift.id, organization_id: organizationId, event_type: eventType, content }
      await write('shift_events', { ...event, metadata: { ...metadata, originalLogId: id } })
      return id
    },
  }
}

test('people who go on patrol, join or get a licence', async ({ page }) => {
  const agency = await openAgency(page, 'personnel')
  const { officerId, organizationId, siteId } = agency
  const card = (name: string) => page.getByRole('listitem').filter({ has: button(page, name) })
  await expect(card('Ruben Castillo')).toContainText('Off Duty')
  const lists = /\/(listed_sites|checkpoints)\?select=\*|\/profiles\?select=id%2Cname%2Cemail/
  const reads: string[] = []
  page.on('request', (request) => {
    if (lists.test(request.url())) reads.push(request.url())
  })

  const patrol = { status: 'ON_PATROL', shift_start_time: new Date().toISOString(), site_id: siteId, site_name: 'Dock' }
  await rows('guards', 'POST', { user_id: officerId, ...patrol })
  await expect(card('Ruben Castillo')).toContainText('On Patrol')
  await agency.addPerson(`nora.${agency.email}`, 'Nora Haddad', 'GUARD')
  await expect(card('Nora Haddad')).toBeVisible()
  const licence = { number: 'G1', validation_status: 'pending_review', front_image_url: 'front.jpg' }
  await rows('guard_cards', 'POST', { user_id: officerId, organization_id: organizationId, ...licence })
  await expect(card('Ruben Castillo')).toContainText('Awaiting Review')
  expect(reads.length).toBeGreaterThan(0)
  expect(reads.filter((url) => !url.includes('&id=in.'))).toEqual([])

  await button(page, 'Ruben Castillo').click()
  await expect(page.getByText('+1 510 555 0142')).toHaveCount(0)
  await rows(`profiles?id=eq.${officerId}`, 'PATCH', { phone: '+1 510 555 0142' })
  await expect(page.getByText('+1 510 555 0142')).toBeVisible()

  // Also while another screen is open.
  await page.locator('#nav-reports').click()
  await rows(`guard_cards?user_id=eq.${officerId}`, 'PATCH', { validation_status: 'rejected' })
  await rows(`guards?user_id=eq.${officerId}`, 'PATCH', { status: 'OFF_DUTY' })
  await page.locator('#nav-personnel').click()
  await expect(card('Ruben Castillo')).toContainText('Rejected')
  await expect(card('Ruben Castillo')).toContainText('Off Duty')
})

test('begun and ended shifts, and notes as their officer leaves them', async ({ page }) => {
  const phone = await takePhone(await openAgency(page, 'command'))
  const feed = page.getByRole('region', { name: 'Live feed' })
  const choose = async (kind: string) => {
    await page.getByRole('combobox', { name: 'Activity' }).click()
    await page.getByRole('option', { name: kind }).click()
  }
  await expect(page.getByText('Live', { exact: true })).toBeVisible()
  await choose('Shifts')
  await phone.begin()
  await phone.record('SYSTEM', 'SHIFT_START', 'Patrol Started at Dock', { action: 'PATROL_START' })
  await expect(feed.getByText('Ruben Castillo started shift at Dock')).toHaveCount(1)
  await choose('Ends')
  await phone.record('SYSTEM', 'SHIFT_END', 'Patrol Ended at Dock', { action: 'PATROL_END' })
  await expect(feed.getByText('Patrol Ended at Dock')).toHaveCount(1)

  await choose('All')
  const id = await phone.record('OBSERVATION', 'NOTE', 'Mr Miller was drunk')
  await expect(feed.getByText('Mr Miller was drunk')).toHaveCount(1)
  await phone.write(`log_entries?id=eq.${id}`, { content: 'A resident needed help' }, 'PATCH')
  await expect(feed.getByText('A resident needed help')).toHaveCount(1)
  await phone.write(`log_entries?id=eq.${id}`, {}, 'DELETE')
  await expect(feed.getByText(/resident|Miller/)).toHaveCount(0)
  await page.reload()
  await expect(feed.getByText(/started shift/)).toBeVisible()
  await expect(feed.getByText(/resident|Miller/)).toHaveCount(0)
})

test('photos that come after their incident, and a colleague’s review', async ({ page }) => {
  const phone = await takePhone(await openAgency(page, 'incidents'))
  await phone.begin()
  const incident = { category: 'PROPERTY', severity: 'LOW', description: 'Window broken' }
  const id = await phone.record('INCIDENT', 'INCIDENT', '[PROPERTY] Window broken', incident)
  const row = page.getByRole('row').filter({ hasText: 'Window broken' }).first()
  await expect(row).toContainText('Pending')
  await expect(page.getByText('Showing 1 of 1 incident')).toBeVisible()
  await phone.record('OBSERVATION', 'NOTE', 'Only a ball')
  await page.reload()
  await row.click()
  await expect(button(page, 'Mark Reviewed')).toBeVisible()

  const change = (metadata: object) =>
    rows(`log_entries?id=eq.${id}`, 'PATCH', { metadata: { ...incident, ...metadata } })
  await change({ photos: ['a.jpg', 'b.jpg'] })
  await expect(page.getByText('Evidence (2 photos)')).toBeVisible()
  await change({ photos: ['a.jpg', 'b.jpg'], reviewed: true, reviewedByName: 'Abe Whitlock' })
  await expect(row).toContainText('Reviewed')
  await expect(page.getByText(/Abe Whitlock/)).toBeVisible()
  await expect(page.getByText('Only a ball')).toBeVisible()
  await rows(`log_entries?id=eq.${id}`, 'DELETE')
  await expect(page.getByText('No incidents found')).toBeVisible()
})

test('an incident that waits for review is found behind pages of reviewed ones', async ({ page }) => {
  const phone = await takePhone(await openAgency(page, 'incidents'))
  await phone.begin()
  const id = await phone.record('INCIDENT', 'INCIDENT', 'Gate left open', { description: 'Gate left open' })
  const [waiting] = await rows<object>(`log_entries?id=eq.${id}`, 'GET')
  const reviewed = Array.from({ length: 45 }, (_, n) => {
    return { ...waiting, id: crypto.randomUUID(), metadata: { description: `Lamp ${n} out`, reviewed: true } }
  })
  await rows('log_entries', 'POST', reviewed)
  await rows(`log_entries?id=eq.${id}`, 'PATCH', { timestamp: new Date(Date.now() - 3_600_000).toISOString() })
  await page.reload()
  await expect(page.getByText('Showing 20 of 46 incidents')).toBeVisible()
  await page.getByRole('tab', { name: /^Pending/ }).click()
  await expect(page.getByRole('row').filter({ hasText: 'Gate left open' })).toBeVisible()
})

test('hours that the office corrects change on the open home of the officer', async ({ page }) => {
  const agency = await foundAgency()
  const email = `ruben.${agency.email}`
  const guard_id = await agency.addPerson(email, 'Ruben Castillo', 'GUARD')
  const at = (hours: number) => new Date(Date.now() - hours * 3_600_000).toISOString()
  const shift = { guard_id, organization_id: agency.organizationId, status: 'COMPLETED', date: at(12).slice(0, 10) }
  await rows('shift_reports', 'POST', { ...shift, shift_start_time: at(12), shift_end_time: at(2), duration_hours: 10 })
  await signIn(page, email)
  await expect(page.locator('main')).toContainText(/Hours\s*10/i)
  await rows(`shift_reports?guard_id=eq.${guard_id}`, 'PATCH', { shift_end_time: at(5), duration_hours: 7 })
  await expect(page.locator('main')).toContainText(/Hours\s*7/i)
})
