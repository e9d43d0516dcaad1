/*
 * Works through forms, lists and emergency calls mostly by keys, and checks after each change of
 * screen or dialog where the focus has gone. tabTo walks to a control as a user would, pressEach
 * chains such walks with Enter, and callForHelp lets an alert break in on whatever is open. Both
 * tests found an agency of their own first.
 */
import { expect, type Page, test } from '@playwright/test'
import { signIn } from './app.ts'
import { foundAgency, rows } from './backend.ts'

test.use({ contextOptions: { reducedMotion: 'reduce' }, viewport: { width: 1440, height: 900 } })

/** Goes on with Tab from where the focus is, as somebody without a mouse does. */
async function tabTo(page: Page, name: string | RegExp): Promise<void> {
  const control = (['button', 'combobox', 'textbox', 'switch'] as const)
    .map((role) => page.getByRole(role, { name }))
    .reduce((all, one) => all.or(one))
  // evaluateAll below does not wait, so the control must be on the page before the walk starts.
  await expect(control.first()).toBeVisible()
  // The limit ends a walk that goes round inside a dialog without meeting the control. The focus
  // is tested before each Tab, so a control that already has it costs no key.
  for (let stop = 0; stop < 100; stop++) {
    if (await control.evaluateAll((found) => found.includes(document.activeElement as never))) return
    await page.keyboard.press('Tab')
  }
  throw new Error(`Tab does not reach ${name}`)
}

async function pressEach(page: Page, ...names: (string | RegExp)[]): Promise<void> {
  for (const name of names) {
    await tabTo(page, name)
    await page.keyboard.press('Enter')
  }
}

const callForHelp = (page: Page, call: { id: string; metadata?: object }) =>
  page.evaluate((given) => {
    // Replaces the stored list, so a call stands alone. It must be stored before the event that
    // tells the page to look.
    const alert = { ...given, type: 'EMERGENCY', details: 'Noor Haddad at the gate', read: false }
    localStorage.setItem('tq_admin_alerts', JSON.stringify([alert]))
    dispatchEvent(new Event('tq_alert_update'))
  }, call)

test('reports by mail are changed and deleted by keyboard alone, and the focus keeps its place', async ({ page }) => {
  const { email, organizationId } = await foundAgency()
  const report = {
    organization_id: organizationId,
    report_type: 'shift_summary',
    frequency: 'weekly',
    recipients: [email],
  }
  // Two reports, so that one remains to take the focus after the other is deleted.
  for (const name of ['Day summary', 'Night summary']) await rows('scheduled_reports', 'POST', { ...report, name })
  await signIn(page, email)
  await pressEach(page, 'Global Logic', 'Email Reports', 'Edit')

  await expect(page.getByRole('dialog')).toBeVisible()
  await tabTo(page, 'Day of Week')
  for (const key of ['Enter', 'ArrowDown', 'Enter']) await page.keyboard.press(key)
  await tabTo(page, 'Recipient')
  // Left without Enter: the call interrupts the typing, and the address must still end up in the
  // list.
  await page.keyboard.type('noor@mill.test')
  await callForHelp(page, { id: 'call' })
  await expect(page.getByRole('alertdialog')).toBeVisible()
  await page.keyboard.press('Escape')
  await expect(page.getByRole('listitem').filter({ hasText: 'noor@mill.test' }), 'typed before the call').toBeVisible()
  // Enter on a disabled button does nothing, so the test waits until the call can be acknowledged.
  await expect(page.locator(':focus')).toBeEnabled()
  await page.keyboard.press('Enter')
  await pressEach(page, 'Save Changes')
  await expect(page.getByRole('dialog')).toHaveCount(0)
  const stored = `scheduled_reports?organization_id=eq.${organizationId}`
  // Only one of the two reports was edited, so just one may have a day other than 1.
  expect(await rows(`${stored}&day_of_week=neq.1`)).toHaveLength(1)

  await pressEach(page, 'Delete')
  const dialog = page.getByRole('alertdialog').or(page.getByRole('dialog'))
  await expect(dialog).toBeVisible()
  await pressEach(page, /^Delete/)
  await expect(dialog).toHaveCount(0)
  await expect(page.getByRole('button', { name: 'Delete' })).toHaveCount(1)
  // From a focus lost to the top of the page, Tab would reach the page's first control instead of
  // one in the list.
  await page.keyboard.press('Tab')
  await expect(page.getByRole('listitem').locator(':focus')).toBeVisible()
})

test('the focus leads into screens, forms and calls for help, and comes back', async ({ page }) => {
  const { email, addPerson } = await foundAgency()
  await addPerson(`noor.${email}`, 'Noor Haddad', 'GUARD')
  await signIn(page, email)
  const focused = page.locator(':focus')
  const siteName = page.getByLabel('Site Name')
  await expect(page.getByRole('heading', { name: 'Command Center' })).toBeVisible()
  await page.keyboard.press('s')
  await expect(focused).toHaveAccessibleName('Sites')
  await pressEach(page, 'Add New Site')
  await tabTo(page, 'Site Name')
  await page.keyboard.type('North Pier')

  await callForHelp(page, { id: 'first' })
  await expect(page.getByRole('alertdialog')).toBeVisible()
  // Escape must not dismiss a call; the focus stays on the button that acknowledges it.
  await page.keyboard.press('Escape')
  await expect(focused).toHaveAccessibleName('Acknowledge emergency alert')
  await expect(focused).toBeEnabled()
  await page.keyboard.press('Enter')
  await expect(siteName).toBeFocused()
  await callForHelp(page, { id: 'second' })
  await page.getByRole('button', { name: 'Acknowledge emergency alert' }).click()
  await expect(siteName, 'whoever goes on typing').toBeFocused()
  await callForHelp(page, { id: 'third', metadata: { incidentId: 'smoke' } })
  // Leaving for the incident would lose the typed name, so the app asks first. Keep Editing leaves
  // the call open, and it is acknowledged afterwards.
  await page.getByRole('button', { name: 'View incident' }).click()
  await page.getByRole('button', { name: 'Keep Editing' }).click()
  await expect(siteName).toBeFocused()
  await page.getByRole('button', { name: 'Acknowledge emergency alert' }).click()

  // With text typed, the first Escape asks, the second answers like Keep Editing, and the third
  // asks again so that Discard can be chosen.
  await page.keyboard.press('Escape')
  await expect(focused).toHaveText('Keep Editing')
  await page.keyboard.press('Escape')
  await expect(siteName).toBeFocused()
  await expect(siteName).toHaveValue('North Pier')
  await page.keyboard.press('Escape')
  await pressEach(page, 'Discard')
  // The form is gone, so the focus belongs on the button that opened it.
  await expect(focused).toHaveAccessibleName('Add New Site')

  await page.keyboard.press('g')
  await expect(focused).toHaveAccessibleName('Guards')
  await pressEach(page, 'Noor Haddad')
  await expect(focused).toHaveText('Guard Profile')
  await pressEach(page, /^Back$/)
  await expect(focused).toHaveAccessibleName('Noor Haddad')
})
