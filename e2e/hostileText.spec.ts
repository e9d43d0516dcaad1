import { readFileSync } from 'node:fs'
import { expect, type Page, test } from '@playwright/test'
import { button, openOffice, openPhone, PASSWORD, signIn, startPatrol, waitForClosing } from './agencyPeople.ts'
import { DEMO_PASSWORD, readMailLink, rows } from './backend.ts'
import { fillAll, hostile, watch } from './hostileText.ts'
import { license } from './patrolPhone.ts'

test.use({ actionTimeout: 20_000 })

test('what people type stays text wherever it shows', async ({ browser }) => {
  test.setTimeout(300_000)
  const run = crypto.randomUUID().slice(0, 6)
  const [admin, guard] = [`admin${run}@hostile.test`, `guard${run}@hostile.test`]
  const office = await openOffice(browser)
  const phone = await openPhone(browser)
  const look = watch(office.context())
  const lookAtPhone = watch(phone.context())
  const form = office.getByRole('dialog')
  const sees = (page: Page, id: string) =>
    expect(page.getByText(`=${id}`).filter({ visible: true }).first()).toBeVisible()

  await test.step('the sign-in pages', async () => {
    const text = encodeURIComponent(hostile('address'))
    for (const path of ['login', 'auth/accept-invite', 'scan', 'download', 'report/share/x']) {
      const names = ['token', 'email', 'error', 'error_description', 'message', 'redirect', 'next', 'code', 'name']
      await office.goto(`/${path}?${names.map((name) => `${name}=${text}`).join('&')}#error_description=${text}`)
      await office.waitForLoadState('networkidle')
      await look(office, path)
    }
    await office.goto('/login')
    await button(office, 'Create Account').click()
    await fillAll(office, `agency${run}`)
    await office.getByLabel('Email Address').fill(admin)
    await button(office, 'Create Agency').click()
    await button(office, 'Skip').click()
    await look(office, 'new agency')
  })

  await test.step('client, site and checkpoint', async () => {
    await office.locator('#nav-sites').click()
    await office.getByRole('tab', { name: 'Clients' }).click()
    await button(office, 'Add New Client').last().click()
    await fillAll(form, 'client')
    await button(office, 'Save Client').click()
    await waitForClosing(office)
    await sees(office, 'client')
    await look(office, 'clients')
    await office.getByRole('tab', { name: 'Deployments' }).click()
    await button(office, 'Add New Site').last().click()
    await fillAll(form, 'site')
    // Its state must fit the position.
    await form.getByLabel('Address').fill(`${hostile('address')}, Oakland, CA 94607`)
    await form.getByRole('combobox', { name: 'Client' }).click()
    await office.getByRole('option', { name: '=client' }).click()
    await button(office, 'Use Current Location').click()
    await expect(form.getByText('Location verified')).toBeVisible()
    await form.getByRole('tab', { name: 'Protocols' }).click()
    await fillAll(form, 'orders')
    await form.getByRole('tab', { name: 'Checkpoints' }).click()
    await button(office, 'Add New').click()
    await fillAll(form, 'checkpoint')
    await button(office, 'Add Checkpoint').click()
    await button(office, 'Create Site').click()
    await waitForClosing(office)
    await sees(office, 'site')
    await look(office, 'site')
    const paper = office.waitForEvent('popup')
    await button(office, 'View QR').click()
    await button(office, 'Print').click()
    await sees(await paper, 'checkpoint')
    await look(await paper, 'printed code')
    await (await paper).close()
    await office.keyboard.press('Escape')
  })

  await test.step('an invitation and its mail', async () => {
    await office.locator('#nav-personnel').click()
    await button(office, 'Invite Guard').click()
    await fillAll(form, 'guard')
    await form.getByLabel('Email Address').fill(guard)
    await button(office, 'Send Invitation').click()
    await phone.goto(await readMailLink(guard))
    await phone.getByLabel('Password').fill(PASSWORD)
    await phone.getByLabel('Confirm').fill(PASSWORD)
    await lookAtPhone(phone, 'invitation')
    await button(phone, 'Complete Setup').click()
    await expect(phone.getByText('Account Created Successfully')).toBeVisible()
    const [person] = await rows<{ id: string }>(`profiles?email=eq.${guard}`)
    await license(String(person?.id))
    await rows(`profiles?id=eq.${person?.id}`, 'PATCH', { onboarding_status: { guardWelcomeSeen: true } })
  })

  await test.step('a patrol', async () => {
    await signIn(phone, guard)
    await startPatrol(phone, hostile('site'), '=orders')
    const sheet = phone.getByRole('dialog')
    for (const [opener, id, sender] of [
      ['Report incident', 'incident', 'SUBMIT REPORT'],
      ['Check In', 'round', 'Complete Check-In'],
    ] as const) {
      await button(phone, opener).click()
      await fillAll(sheet, id)
      await button(phone, sender).click()
      await waitForClosing(phone)
    }
    await button(phone, 'Tap to dictate, hold for text').click({ delay: 700 })
    await fillAll(sheet, 'note')
    await button(phone, 'Submit note').click()
    await waitForClosing(phone)
    await lookAtPhone(phone, 'patrol')
    await button(phone, 'End current shift').click()
    await button(phone, 'Handoff Notes').click()
    await fillAll(sheet, 'handoff')
    await button(phone, 'Confirm End of Watch').click()
    await expect(phone.getByText(/^Completed patrol at/)).toBeVisible({ timeout: 60_000 })
    await lookAtPhone(phone, "officer's home")
  })

  await test.step('what the office sees of it', async () => {
    for (const [entry, id] of [
      ['command', 'incident'],
      ['incidents', 'incident'],
      ['personnel', 'guard'],
    ] as const) {
      await office.locator(`#nav-${entry}`).click()
      await sees(office, id)
      await look(office, entry)
    }
    await button(office, /^=guard/).click()
    const download = office.waitForEvent('download')
    await button(office, 'Export').click()
    // No field begins as a formula.
    expect(readFileSync(await (await download).path(), 'utf8')).not.toMatch(/(^|[,"\n])[=@]/m)
    await look(office, 'officer')
  })

  await test.step('the report: on screen, mailed, shared', async () => {
    await office.locator('#nav-reports').click()
    await fillAll(office, 'search')
    await look(office, 'search')
    await office.getByRole('searchbox').first().fill('')
    await button(office, /^=guard/).click()
    await sees(office, 'incident')
    await look(office, 'report')
    await button(office, 'Email Report').click()
    await form.last().getByRole('button', { name: 'client@hostile.test' }).click()
    await button(office, 'Send Report').click()
    await expect(office.getByText('Report emailed to')).toBeVisible()
    await button(office, 'Copy Secure Share Link').click()
    await expect(office.getByText('Secure Link Copied')).toBeVisible()
    const reader = await office.context().newPage()
    await reader.goto(await office.evaluate(() => navigator.clipboard.readText()))
    await sees(reader, 'handoff')
    await look(reader, 'shared report')
  })

  await test.step('the site report, saved and printed', async () => {
    await office.locator('#nav-reports').click()
    await button(office, 'Site Report').click()
    await button(office, 'Generate Site Report').click()
    await sees(office, 'site')
    await look(office, 'site report')
    const printed = office.waitForEvent('popup')
    await button(office, 'Export PDF').click()
    const paper = await printed
    await sees(paper, 'incident')
    await look(paper, 'printed site report')
    await paper.close()
    await button(office, 'Share').click()
    const download = office.waitForEvent('download')
    await button(office, 'Email Draft').click()
    const saved = await office.context().newPage()
    await saved.setContent(readFileSync(await (await download).path(), 'utf8'))
    await sees(saved, 'incident')
    await look(saved, 'saved site report')
    await office.keyboard.press('Escape')
    await waitForClosing(office)
  })

  await test.step('a ticket and its answer', async () => {
    await office.locator('#nav-feedback').click()
    await office.getByRole('radio', { name: 'Support Request' }).check()
    await fillAll(office, `ticket${run}`)
    await button(office, 'Send Feedback').click()
    await waitForClosing(office)
    const desk = await openOffice(browser)
    const lookAtDesk = watch(desk.context())
    await signIn(desk, 'operator@demo.test', DEMO_PASSWORD)
    await desk.locator('#nav-super-admin').click()
    const open = (view: string) =>
      desk.getByRole('navigation', { name: 'Console' }).getByRole('button', { name: view }).click()
    await open('Organizations')
    await button(desk, new RegExp(`^=agency${run}`)).click()
    await lookAtDesk(desk, 'agency')
    await open('Feedback & Support')
    await button(desk, new RegExp(`=ticket${run}`)).click()
    await desk.getByRole('textbox', { name: 'Response' }).fill(hostile('answer'))
    await button(desk, 'Send').click()
    await expect(desk.getByText('Response sent and email notification delivered')).toBeVisible()
    await lookAtDesk(desk, 'ticket')
  })

  await test.step('the mails', async () => {
    const mails = await rows<{ payload: { subject: string; html: string } }>(
      'outbox?kind=eq.email&payload->>to=like.*hostile.test*&order=id.desc&limit=20',
    )
    expect(mails.length).toBeGreaterThan(2)
    for (const { payload } of mails) {
      await office.setContent(payload.html)
      await look(office, `mail "${payload.subject.slice(0, 40)}"`)
    }
  })
})
