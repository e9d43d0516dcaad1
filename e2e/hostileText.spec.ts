/*
 * Plays through the life of one agency, from sign-up to patrol, reports, support ticket and mails,
 * typing text from hostile into its forms and looking for it wherever it comes out again. The
 * steps depend on their order: the site needs the client, the patrol needs the site and the
 * invited officer, and the reports need the patrol. A hard check, sees, proves that the text has
 * arrived; the look functions then check softly that it stayed text, so one finding does not end
 * the run.
 */
import { readFileSync } from 'node:fs'
import { expect, type Page, test } from '@playwright/test'
import { openOffice, openPhone, startPatrol, waitForClosing } from './agencyPeople.ts'
import { button, NEW_PASSWORD, signIn } from './app.ts'
import { readMailLink, rows } from './backend.ts'
import { fillAll, hostile, watch } from './hostileText.ts'
import { license } from './patrolPhone.ts'

// A missing control fails its step after 20 seconds instead of using up the time of the whole
// test.
test.use({ actionTimeout: 20_000 })

test('what people type stays text wherever it shows', async ({ browser }) => {
  test.setTimeout(300_000)
  // Keeps accounts and agency names of repeated runs apart in the same database.
  const run = crypto.randomUUID().slice(0, 6)
  const [admin, guard] = [`admin${run}@hostile.test`, `guard${run}@hostile.test`]
  const office = await openOffice(browser)
  const phone = await openPhone(browser)
  // Listening starts before the first visit and covers the whole context, so popups and new tabs
  // opened from it later are heard too.
  const look = watch(office.context())
  const lookAtPhone = watch(phone.context())
  // A locator is looked up anew at each use, so this one stands for whichever dialog is open at
  // the time.
  const form = office.getByRole('dialog')
  // Matches part of a text: "=site" finds the whole hostile text of that id, and "=guard" also
  // finds "=guarded". Hidden copies are left out, and of several visible ones the first will do.
  const sees = (page: Page, id: string) =>
    expect(page.getByText(`=${id}`).filter({ visible: true }).first()).toBeVisible()

  /** The own profile saves by itself what is typed; a certification has a title. */
  const fillProfile = async (page: Page, id: string) => {
    await page.locator('input[type=file]').last().setInputFiles('docs/pictures/home.png')
    // Waits until the form has taken the picture before the certification is added.
    await expect(button(page, 'Image Selected')).toBeVisible()
    await fillAll(page, id)
    await button(page, 'Add Certification').click()
    await expect(button(page, new RegExp(`^Remove =${id}`))).toBeVisible()
  }
  /** No field begins as a formula. */
  const exportCsv = async () => {
    // The wait begins before the click, since a quick download could otherwise be over before
    // anybody listens.
    const download = office.waitForEvent('download')
    await button(office, 'Export').click()
    const text = readFileSync(await (await download).path(), 'utf8')
    // Proves that typed text is in the file at all; without it, the next check would also pass on
    // an empty export. The apostrophe makes a spreadsheet read the field as text.
    expect(text).toContain("'=")
    // Looks at the start of each line and after each comma, past an optional quote. `,"=site`
    // would fail, `,"'=site` passes. An unquoted negative number after a comma would fail as well.
    expect(text).not.toMatch(/(^|,)"?[=+@-]/m)
  }

  await test.step('the sign-in pages', async () => {
    // The text holds "%_", which is no valid escape in an address, so it must be encoded to arrive
    // whole.
    const text = encodeURIComponent(hostile('address'))
    for (const path of ['login', 'auth/accept-invite', 'scan', 'download', 'report/share/x']) {
      const names = ['token', 'email', 'error', 'error_description', 'message', 'redirect', 'next', 'code', 'name']
      await office.goto(`/${path}?${names.map((name) => `${name}=${text}`).join('&')}#error_description=${text}`)
      // look expects to find nothing and would pass at once on a blank page, so the page first
      // gets time to load and show its messages.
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
    // fillAll reaches only the fields in sight, so each tab is opened and filled on its own. The
    // patrol later starts with these orders.
    await fillAll(form, 'orders')
    await form.getByRole('tab', { name: 'Checkpoints' }).click()
    await button(office, 'Add New').click()
    await fillAll(form, 'checkpoint')
    await button(office, 'Add Checkpoint').click()
    await button(office, 'Create Site').click()
    await waitForClosing(office)
    await sees(office, 'site')
    await look(office, 'site')
    // The promise is created before the click that opens the window. Once settled, it yields the
    // same page at each await below.
    const paper = office.waitForEvent('popup')
    await button(office, /^View QR/).click()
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
    // Replaces the address from fillAll, which would be the same in each run, so that the mail
    // read below belongs to this invitation.
    await form.getByLabel('Email Address').fill(guard)
    await button(office, 'Send Invitation').click()
    await phone.goto(await readMailLink(guard))
    await phone.getByLabel('Password').fill(NEW_PASSWORD)
    await phone.getByLabel('Confirm').fill(NEW_PASSWORD)
    await lookAtPhone(phone, 'invitation')
    await button(phone, 'Complete Setup').click()
    await expect(phone.getByText('Account Created Successfully')).toBeVisible()
    const [person] = await rows<{ id: string }>(`profiles?email=eq.${guard}`)
    await license(String(person?.id))
    // Set before the first sign-in, because the greeting of new officers would lie over the patrol
    // screen.
    await rows(`profiles?id=eq.${person?.id}`, 'PATCH', { onboarding_status: { guardWelcomeSeen: true } })
  })

  await test.step('a patrol', async () => {
    await signIn(phone, guard, NEW_PASSWORD)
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
    // Holds the button for 700 ms, as a short tap would start dictation instead of opening the
    // text form.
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
    for (const entry of ['Shifts', 'Reports']) {
      await button(phone, entry).click()
      await fillAll(phone, 'site')
      await lookAtPhone(phone, entry)
    }
    await button(phone, 'Profile').click()
    await fillProfile(phone, 'guard')
    await lookAtPhone(phone, "officer's profile")
    const [person] = await rows<{ id: string }>(`profiles?email=eq.${guard}`)
    // Puts the licence back to pending, so that the office has something to approve in the next
    // step.
    await rows(`guard_cards?user_id=eq.${person?.id}`, 'PATCH', { validation_status: 'pending_review' })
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
    await button(office, 'Edit').click()
    // From here on the name begins with "=guarded". The later pattern /^=guard/ still fits it,
    // while the searches use the new name.
    await form.getByLabel('Name').fill(hostile('guarded'))
    await button(office, 'Save Changes').click()
    await waitForClosing(office)
    await button(office, /^Guard License/).click()
    await fillAll(form, 'card')
    await button(office, 'Approve').click()
    await sees(office, 'card')
    await look(office, 'licence')
    await office.keyboard.press('Escape')
    await waitForClosing(office)
    await exportCsv()
    await look(office, 'officer')
  })

  await test.step('settings, the audit log, a scheduled mail', async () => {
    await office.locator('#nav-settings').click()
    // The trailing 2 tells the new name from the one given at sign-up; the operator later searches
    // for the new one.
    await fillAll(office, `agency${run}2`)
    await button(office, 'Save Organization Name').click()
    await expect(office.getByText('Organization name saved.')).toBeVisible()
    await button(office, 'My Profile').click()
    await fillProfile(office, 'admin')
    await look(office, 'own profile')
    await button(office, 'Email Reports').click()
    await button(office, 'New Report').click()
    await fillAll(form, 'schedule')
    // Placed unescaped in an attribute, the quote would end the value and data-hostile would
    // become an attribute of its own, which look finds. The ending keeps the address within the
    // filter of the mail step.
    await form.getByLabel('Recipient', { exact: true }).fill('schedule"data-hostile="@hostile.test')
    await button(office, 'Add').click()
    await button(office, 'Create Report').click()
    await button(office, 'Yes, Include Them').click()
    await waitForClosing(office)
    await button(office, /^Send Now/).click()
    await expect(office.getByText(/^Report sent to/)).toBeVisible()
    await button(office, /^Show History/).click()
    await look(office, 'scheduled mail')
    await button(office, 'Audit Log').click()
    await sees(office, 'site')
    await exportCsv()
    await fillAll(office, 'site')
    await look(office, 'audit log')
  })

  await test.step('the searches', async () => {
    for (const [entry, tab, id] of [
      ['sites', 'Deployments', 'site'],
      ['sites', 'Clients', 'client'],
      ['personnel', '', 'guarded'],
      ['incidents', '', 'incident'],
    ] as const) {
      await office.locator(`#nav-${entry}`).click()
      if (tab) await office.getByRole('tab', { name: tab }).click()
      // The text contains wildcards, a comma, a backslash and quotes. A search that gave them a
      // meaning could miss the entry. What stands in the field itself does not count for sees,
      // which reads only text content.
      await office.getByRole('searchbox').fill(hostile(id))
      await sees(office, id)
      await look(office, `search: ${entry} ${tab}`)
    }
  })

  await test.step('the report: on screen, mailed, shared', async () => {
    await office.locator('#nav-reports').click()
    await fillAll(office, 'search')
    await look(office, 'search')
    // No record carries the id "search", so the field is emptied before an officer's report is
    // chosen.
    await office.getByRole('searchbox').first().fill('')
    await button(office, /^=guard/).click()
    await sees(office, 'incident')
    await look(office, 'report')
    await button(office, 'Email Report').click()
    await form.last().getByRole('radio', { name: 'client@hostile.test' }).check()
    await button(office, 'Send Report').click()
    await expect(office.getByText('Report emailed to')).toBeVisible()
    await button(office, 'Copy Secure Share Link').click()
    await expect(office.getByText('Secure Link Copied')).toBeVisible()
    const reader = await office.context().newPage()
    // The new tab belongs to the office's context, so look also knows what the shared page
    // requests.
    await reader.goto(await office.evaluate(() => navigator.clipboard.readText()))
    await sees(reader, 'incident')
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
    // Renders the saved file as a page, where markup in it would take effect and its requests
    // would be heard.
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
    // The operator's page gets its own watch, because requests are collected per context.
    const lookAtDesk = watch(desk.context())
    await signIn(desk, 'operator@demo.test')
    await desk.locator('#nav-super-admin').click()
    const open = (view: string) =>
      desk.getByRole('navigation', { name: 'Console' }).getByRole('button', { name: view }).click()
    /** Finds the text itself, but not by a wildcard in place of its first character. */
    const find = async (view: string, id: string) => {
      await open(view)
      const field = desk.getByRole('searchbox')
      // replace changes only the first "=". In an SQL LIKE pattern "_" stands for any one
      // character, so a search that let it through would find "=ticket…" by "_ticket…".
      await field.fill(hostile(id).replace('=', '_'))
      // Waiting for the empty result also makes sure that what appears after the next fill comes
      // from the second search.
      await expect(desk.getByText(/^No (organizations|users|tickets) found$/)).toBeVisible()
      await field.fill(hostile(id))
      await expect(desk.getByText(hostile(id), { exact: true }).first()).toBeVisible()
      await lookAtDesk(desk, `search: ${view}`)
    }
    await find('Organizations', `agency${run}2`)
    await button(desk, new RegExp(`^=agency${run}`)).click()
    await lookAtDesk(desk, 'agency')
    await find('User Search', 'guarded')
    await open('Audit Logs')
    await sees(desk, 'guarded')
    await lookAtDesk(desk, 'platform log')
    await find('Feedback & Support', `ticket${run}`)
    await button(desk, new RegExp(`=ticket${run}`)).click()
    await desk.getByRole('textbox', { name: 'Response' }).fill(hostile('answer'))
    await button(desk, 'Send').click()
    await expect(desk.getByText('Response sent and email notification delivered')).toBeVisible()
    await lookAtDesk(desk, 'ticket')
  })

  await test.step('the mails', async () => {
    const mails = await rows<{
      payload: { subject: string; html: string; attachments?: { content: string }[] }
    }>('outbox?kind=eq.email&payload->>to=like.*hostile.test*&order=id.desc&limit=20')
    // With no mails the loop below would check nothing and still pass.
    expect(mails.length).toBeGreaterThan(2)
    for (const { payload } of mails) {
      for (const { content } of payload.attachments ?? []) {
        // latin1 turns each byte into one character, so a binary PDF can be searched as text.
        // "/URI (" is where a PDF writes the target of a link.
        const file = Buffer.from(content, 'base64').toString('latin1')
        expect.soft(file, 'a link in the attachment').not.toMatch(/\/URI \((\/\/elsewhere|javascript)/)
      }
      // Shows the mail's HTML in a live page, where an image or script that got through would act
      // as it does in a browser.
      await office.setContent(payload.html)
      await look(office, `mail "${payload.subject.slice(0, 40)}"`)
    }
  })
})
