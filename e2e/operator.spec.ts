import { expect, type Page, type Route, test } from '@playwright/test'
import { signIn } from './app.ts'
import { foundAgency, rows } from './backend.ts'

async function openConsole(page: Page, view: string) {
  await signIn(page, 'operator@demo.test')
  await page.locator('#nav-super-admin').click()
  await page.getByRole('navigation', { name: 'Console' }).getByRole('button', { name: view }).click()
}

test('people of a suspended agency learn it in the open app, and come back after it', async ({ page, browser }) => {
  const name = `Pier Guards ${crypto.randomUUID().slice(0, 6)}`
  const { email, organizationId: organization_id, addPerson } = await foundAgency(name)
  const officer = await addPerson(`ruben.${email}`, 'Ruben Castillo', 'GUARD')
  await rows('guards', 'POST', { user_id: officer, organization_id, status: 'ON_PATROL' })
  await rows('admin_alerts', 'POST', { type: 'EMERGENCY', details: 'Help', officer_id: officer, organization_id })
  const office = await (await browser.newContext()).newPage()
  await signIn(office, email)
  await expect(office.locator('#nav-command')).toBeVisible()

  await openConsole(page, 'Organizations')
  await page.getByRole('searchbox').fill(name)
  await expect(page.getByText('1 organization found')).toBeVisible()
  await page.getByRole('button', { name }).click()
  await page.getByRole('button', { name: 'Suspend' }).click()
  await expect(page.getByRole('dialog')).toContainText(
    'Users will not be able to access the platform. 1 officer is on patrol and 1 call for help is open.',
  )
  await page.getByRole('dialog').getByRole('button', { name: 'Suspend' }).click()
  await expect(page.getByText('Organization Suspended')).toBeVisible()
  await expect(office.getByText(/^Your organization has been suspended/)).toBeVisible()

  await page.getByRole('button', { name: 'Unsuspend' }).click()
  await expect(page.getByText('Organization Restored')).toBeVisible()
  await signIn(office, email)
  await expect(office.locator('#nav-command')).toBeVisible()
})

test("a ticket reaches the operators, and their answer the administrator's mail", async ({ page, browser }) => {
  const subject = `Gate 4 ${crypto.randomUUID().slice(0, 6)}`
  const { email } = await foundAgency('Mill Watch')
  await rows(`profiles?email=eq.${email}`, 'PATCH', { email: 'new@mailbox.test' })
  const office = await (await browser.newContext()).newPage()
  await signIn(office, email)
  await office.locator('#nav-feedback').click()
  await office.getByRole('radio', { name: 'Support Request' }).check()
  await office.getByLabel('Subject').fill(subject)
  await office.getByLabel('Message').fill('The scanner shows <b>nothing</b>.')
  await expect(office.getByText(`along with your email (${email})`)).toBeVisible()
  await office.getByRole('dialog').getByRole('button', { name: 'Send Feedback' }).click()
  await expect(office.getByText('Your support request has been submitted.')).toBeVisible()

  await openConsole(page, 'Feedback & Support')
  await page.getByRole('searchbox').fill(subject)
  const found = page.getByRole('button', { name: subject })
  await expect(found).toBeVisible()
  const [ticket] = await rows<{ id: string }>(`feedback_tickets?subject=eq.${subject}`)
  const colleague = {
    responder_id: crypto.randomUUID(),
    responder_name: 'Kai Lund',
    responder_email: 'kai@platform.test',
  }
  const earlier = { ticket_id: ticket?.id, message: 'A colleague will write to you.' }
  await rows('feedback_responses', 'POST', { ...colleague, ...earlier })
  await found.click()
  await expect(page.getByText('The scanner shows <b>nothing</b>.')).toBeVisible()
  await expect(page.getByText(earlier.message)).toBeVisible()

  const reply = page.getByRole('textbox', { name: 'Response' })
  await reply.fill('Please clean the lens.')
  const meanwhile = { ticket_id: ticket?.id, message: 'A new scanner is on its way.' }
  await rows('feedback_responses', 'POST', { ...colleague, ...meanwhile })
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  await expect(page.getByText(/^Nothing was sent or changed yet/)).toBeVisible()
  await expect(page.getByText(meanwhile.message)).toBeVisible()
  await expect(reply).toHaveValue('Please clean the lens.')
  await rows(`feedback_tickets?id=eq.${ticket?.id}`, 'PATCH', { status: 'closed' })
  await page.getByRole('button', { name: 'Close Ticket' }).click()
  const question = page.getByRole('dialog')
  await question.getByRole('button', { name: 'Close Ticket' }).click()
  await expect(question.getByText(/^Nothing was sent or changed yet/)).toBeVisible()
  await question.getByRole('button', { name: 'Cancel' }).click()
  await expect(page.getByLabel('Status:')).toHaveText('Closed')
  expect(await rows(`feedback_responses?ticket_id=eq.${ticket?.id}`)).toHaveLength(2)

  const cut = (route: Route) => route.abort()
  await page.route('**/functions/v1/send-email', cut)
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  await expect(page.getByText('Response saved. Email notification could not be delivered.')).toBeVisible()
  await expect(reply).toHaveValue('Please clean the lens.')
  await page.unroute('**/functions/v1/send-email', cut)
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  await expect(page.getByText('Response sent and email notification delivered')).toBeVisible()
  expect(await rows(`feedback_responses?ticket_id=eq.${ticket?.id}`)).toHaveLength(3)
  // A reminder in the same words is an answer of its own.
  await reply.fill('Please clean the lens.')
  await page.getByRole('button', { name: 'Send', exact: true }).click()
  await expect.poll(() => rows(`feedback_responses?ticket_id=eq.${ticket?.id}`)).toHaveLength(4)
  await expect
    .poll(async () =>
      (await rows<{ payload: { to: string[]; text: string } }>('outbox?kind=eq.email&order=id.desc&limit=20')).some(
        ({ payload }) => payload.to.includes(email) && payload.text.includes('Please clean the lens.'),
      ),
    )
    .toBe(true)

  await rows(`feedback_tickets?id=eq.${ticket?.id}`, 'PATCH', { status: 'resolved' })
  for (const state of ['hidden', 'visible']) {
    await page.evaluate((value) => {
      Object.defineProperty(document, 'visibilityState', { value, configurable: true })
      document.dispatchEvent(new Event('visibilitychange'))
    }, state)
  }
  await expect(page.getByLabel('Status:')).toHaveText('Resolved')
})

test('Back closes the opened ticket and agency; a begun answer and the address of the tab stay', async ({ page }) => {
  const name = `Quay Guards ${crypto.randomUUID().slice(0, 6)}`
  const { id: user_id, email: user_email, organizationId } = await foundAgency(name)
  const sender = { user_id, user_email, user_name: 'Dana Whitfield', user_role: 'ADMIN' }
  const agency = { organization_id: organizationId, organization_name: name }
  const subject = `Lamps ${user_email}`
  await rows('feedback_tickets', 'POST', { ...sender, ...agency, type: 'support', subject, message: 'All dark.' })
  const ticket = page.getByRole('button', { name: subject })
  const reply = page.getByRole('textbox', { name: 'Response' })
  const opened = page.getByRole('heading', { name })
  const readPlace = () => page.evaluate(() => [location.hash, history.state?.heldBy])

  await openConsole(page, 'Feedback & Support')
  await ticket.click()
  await reply.fill('Please press the')
  await page.goBack()
  await expect(reply).toBeHidden()
  await ticket.click()
  await expect(reply).toHaveValue('Please press the')

  await page.getByRole('button', { name, exact: true }).last().click()
  await expect(opened).toBeVisible()
  await page.goBack()
  await expect(page.getByRole('heading', { name: 'Organizations' })).toBeVisible()
  expect(await readPlace(), 'nothing is left that Back would have to pass').toEqual(['#organizations', undefined])

  await page.getByRole('button', { name }).click()
  await expect(opened).toBeVisible()
  await page.getByRole('navigation', { name: 'Console' }).getByRole('button', { name: 'Audit Logs' }).click()
  await expect.poll(readPlace).toEqual(['#audit', undefined])
})

test('the console says when the backend is out of reach, and recovers', async ({ page }) => {
  await signIn(page, 'operator@demo.test')
  const console = page.locator('#nav-super-admin')
  await expect(console).toBeVisible()
  // Figures that were read once would stay on screen.
  const block = (route: Route) => route.abort()
  await page.route('**/{rest,functions}/v1/**', block)
  await console.click()
  await expect(page.getByText('Failed to load stats')).toBeVisible()
  await page.unroute('**/{rest,functions}/v1/**', block)
  await page.getByRole('button', { name: 'Retry' }).click()
  await expect(page.getByText('Total Organizations')).toBeVisible()
})

test('the made-up shift runs to its end, a code that is none included', async ({ page }) => {
  await page.clock.install()
  await signIn(page, 'admin@demo.test')
  await expect(page.locator('#nav-command')).toBeVisible()
  await page.goto('/simulation')
  await page.getByRole('button', { name: 'Run Full Shift Simulation' }).click()
  await page.clock.runFor(36_000)
  await expect(page.getByRole('dialog', { name: 'Shift Ended' })).toBeVisible()
  await expect(page.getByText(/Invalid QR code scanned/).first()).toBeVisible()
})

test('the release gate still shows its messages after a reload', async ({ page }) => {
  await signIn(page, 'officer@demo.test')
  await expect(page.locator('#nav-overview')).toBeVisible()
  await page.goto('/test-orchestrator')
  await page.getByRole('button', { name: 'Run Automated Suite' }).click()
  await expect(page.getByText('PASS', { exact: true })).toHaveCount(3)
  await page.reload()
  await expect(page.getByText('Automated Test: What site am I at?')).toBeVisible()
})
