/*
 * Lets several people use the same phone or computer one after another, and one person use two
 * devices, then checks where the recorded work ends up and what a sign-out leaves behind. People
 * are hired with a distinctive note, which they write down on patrol. That note, their name,
 * address and id later serve as the words that `findTraces` looks for in the browser. Work held
 * back by a route or by a lost network shows whether it is sent later under the right author and
 * agency.
 */
import { expect, type Page, test } from '@playwright/test'
import { openOffice, openPhone, setUpPatrol, startPatrol, waitForClosing } from './agencyPeople.ts'
import { administratorHome, button, fillInSignIn, officerHome, signIn } from './app.ts'
import { foundAgency, rows } from './backend.ts'
import { findTraces } from './browserStores.ts'
import { license } from './patrolPhone.ts'

test.use({ actionTimeout: 20_000 })

type Agency = Awaited<ReturnType<typeof foundAgency>>

const addSite = ({ organizationId }: Agency, name: string) =>
  rows('sites', 'POST', {
    ...{ organization_id: organizationId, name, client_name: `Client of ${name}` },
    ...{ location_lat: 37.8044, location_lng: -122.2712, instructions: 'Walk the quay first.' },
  })

async function hire(agency: Agency, name: string, role = 'GUARD') {
  // The random part keeps addresses apart between runs; the role gives the domain, so an `ADMIN`
  // is at `admin.test`.
  const email = `${crypto.randomUUID().slice(0, 8)}@${role.toLowerCase()}.test`
  const id = await agency.addPerson(email, name, role)
  await license(id)
  await rows(`profiles?id=eq.${id}`, 'PATCH', {
    onboarding_status: { admin: true, guard: false, guardWelcomeSeen: true },
  })
  // The note is both what the person records and what is searched for. Its words `saw a light` are
  // also what `readAuthors` filters by, so they have to change together.
  return { id, email, name, note: `${name} saw a light` }
}
type Person = Awaited<ReturnType<typeof hire>>

async function write(page: Page, { note }: Person): Promise<void> {
  await button(page, 'Check In').click()
  await page.getByPlaceholder('Add any observations').fill(note)
  await button(page, 'Complete Check-In').click()
  await waitForClosing(page)
}

async function signOut(page: Page): Promise<void> {
  // Below 1280 pixels the button is behind the menu. A page without a fixed size counts as 0 and
  // so as narrow.
  if ((page.viewportSize()?.width ?? 0) < 1280) await button(page, 'Open menu').click()
  await button(page, 'Sever Link').click()
  // Waits for whichever comes first, the sign-in form or the question. The check that follows does
  // not wait, so it depends on this line.
  await expect(button(page, 'Sign In').or(button(page, 'Sign Out'))).toBeVisible()
  // During a watch it is asked first.
  if (await button(page, 'Sign Out').isVisible()) await button(page, 'Sign Out').click()
  await expect(button(page, 'Sign In')).toBeVisible()
  // Screens write down where they stood when they close.
  await page.waitForTimeout(1500)
}

/** What tells of people: their names, addresses, ids and words. */
const describe = (...people: Person[]) => people.flatMap(({ id, email, name, note }) => [id, email, name, note])

test('three officers share the phone of a guardhouse, and each row belongs to its author', async ({ browser }) => {
  // A busy machine needs three times as long as an idle one.
  test.setTimeout(360_000)
  const agency = await foundAgency()
  const site = `Pier ${crypto.randomUUID().slice(0, 6)}`
  await addSite(agency, site)
  const [ada, ben, cem] = [
    await hire(agency, 'Ada Quist'),
    await hire(agency, 'Ben Orr'),
    await hire(agency, 'Cem Ulu'),
  ]
  const phone = await openPhone(browser)
  // The backend takes no entry of theirs all day.
  await phone.route('**/rest/v1/log_entries*', (route) => route.abort('internetdisconnected'))

  // Ada's entry cannot leave the phone, so her sign-out has to tell her that it stays there.
  await signIn(phone, ada.email)
  await startPatrol(phone, site)
  await write(phone, ada)
  await signOut(phone)
  await expect(phone.getByText(/^What you recorded and could not send yet stays on this device/)).toBeVisible()
  // Only that the watch there goes on. The session ends a moment after the screen has told it.
  await expect.poll(() => findTraces(phone, [site, ...describe(ada)])).toEqual([`page: ${site}`])

  await signIn(phone, ben.email)
  await startPatrol(phone, site)
  await write(phone, ben)
  // The form goes back in the browser's history a moment after it has closed: a reload in that moment never ends.
  await phone.waitForFunction(() => !window.history.state?.heldBy)
  // Ben forgets to sign out, and Cem finds his patrol on the phone.
  await phone.reload()
  await signOut(phone)
  await expect.poll(() => findTraces(phone, [site, ...describe(ada, ben)])).toEqual([`page: ${site}`])

  await signIn(phone, cem.email)
  await startPatrol(phone, site)
  await write(phone, cem)
  // The unsent entries of Ada and Ben are still waiting on this phone, yet nothing of theirs may
  // be found while Cem uses it.
  expect(await findTraces(phone, describe(ada, ben))).toEqual([])
  // Entries can reach the backend from here on.
  await phone.unrouteAll()
  const readAuthors = () =>
    rows(`log_entries?organization_id=eq.${agency.organizationId}&content=like.*saw a light*&select=content,user_id`)
  // Ties the note to the id of its writer, so an entry sent under another person's name does not
  // match.
  const row = ({ id, note }: Person) => ({ user_id: id, content: expect.stringContaining(note) })
  // Compares the whole list: while Cem is signed in, his entry alone may arrive, although three
  // are waiting.
  await expect.poll(readAuthors, { timeout: 60_000 }).toEqual([row(cem)])
  await signOut(phone)

  // Each one's entry leaves when its author signs in again. Rows of the others are there by then,
  // so the check looks for one among them.
  for (const person of [ben, ada]) {
    await signIn(phone, person.email)
    await expect.poll(readAuthors, { timeout: 60_000 }).toContainEqual(row(person))
    await signOut(phone)
  }
  // Three entries written, three rows: none was lost and none was sent twice.
  expect(await readAuthors()).toHaveLength(3)
  // Ada's watch still runs, too.
  await expect.poll(() => findTraces(phone, [site, ...describe(ada, ben, cem)])).toEqual([`page: ${site}`])
})

test("a post's tablet says that the watch runs on another phone, and no device keeps a locked one alive", async ({
  browser,
}) => {
  test.setTimeout(120_000)
  const agency = await foundAgency()
  const site = `Pier ${crypto.randomUUID().slice(0, 6)}`
  await addSite(agency, site)
  const ada = await hire(agency, 'Ada Quist')
  // Two separate contexts, so the devices share no stored data.
  const [tablet, phone] = [await openPhone(browser), await openPhone(browser)]
  for (const page of [tablet, phone]) await signIn(page, ada.email)
  await startPatrol(phone, site)
  // The tablet was signed in before the watch began on the phone; the reload lets it pick that up.
  await tablet.reload()
  await expect(tablet.getByText(`What is recorded here goes to Ada Quist at ${site}.`)).toBeVisible()
  await button(tablet, 'End current shift').click()
  await expect(tablet.getByRole('dialog').getByText('This watch runs on another phone')).toBeVisible()
  await tablet.keyboard.press('Escape')
  await waitForClosing(tablet)
  await button(tablet, 'Report incident').click()
  await expect(tablet.getByPlaceholder('Describe the incident details...')).toBeVisible()
  // Opening a form and leaving it records nothing, so signing out here must still be offered.
  await tablet.keyboard.press('Escape')
  await waitForClosing(tablet)
  await expect(button(tablet, 'Sign Out Here'), 'as long as nothing is recorded').toBeVisible()
  // Holding the button for 1.5 seconds opens the text field; a short tap would start dictation.
  await button(tablet, 'Tap to dictate, hold for text').click({ delay: 1500 })
  await tablet.getByPlaceholder('What did you observe?').fill(ada.note)
  await button(tablet, 'Submit note').click()
  await expect(button(tablet, 'Sign Out Here')).toBeHidden()

  // Locks the shift in the backend, without the phone taking part.
  await rows(`shifts?user_id=eq.${ada.id}`, 'PATCH', { status: 'LOCKED', locked_at: new Date().toISOString() })
  // The time at which the officer's row last changed serves as the sign of life. It is read after
  // the lock and before the reload, so a change by the phone in between or after would show.
  const readSign = () => rows(`guards?user_id=eq.${ada.id}&select=updated_at`)
  const lastSign = await readSign()
  await phone.reload()
  await expect(phone.getByText('Shift Locked')).toBeVisible()
  await phone.waitForTimeout(2000)
  expect(await readSign()).toEqual(lastSign)
})

test('an owner patrols, goes back to the office, and leaves the computer to another agency', async ({ browser }) => {
  test.setTimeout(180_000)
  const [agency, other] = [await foundAgency(), await foundAgency()]
  const site = `Pier ${crypto.randomUUID().slice(0, 6)}`
  await addSite(agency, site)
  const officer = await hire(agency, 'Ada Quist')
  const owner = await hire(agency, 'Noor Haddad', 'ADMIN')
  const computer = await openOffice(browser)

  await signIn(computer, owner.email)
  await button(computer, 'Initiate Deployment').click()
  // The patrol is done at the size of a phone. The office size comes back before the sign-out,
  // which then finds its button without the menu.
  await computer.setViewportSize({ width: 390, height: 844 })
  await setUpPatrol(computer, site)
  await button(computer, 'Skip').click()
  await write(computer, owner)
  await button(computer, 'End current shift').click()
  await button(computer, 'Confirm End of Watch').click()
  await expect(computer.getByText(`Completed patrol at ${site}`)).toBeVisible({ timeout: 60_000 })
  await computer.setViewportSize({ width: 1440, height: 900 })
  await computer.goto('/dashboard')
  await expect(administratorHome(computer)).toBeVisible()
  // Asks for time logs of anyone but the owner: the hours of this patrol must not be booked on
  // another person.
  expect(await rows(`time_logs?organization_id=eq.${agency.organizationId}&user_id=neq.${owner.id}`)).toEqual([])
  const call = { organization_id: agency.organizationId, officer_id: officer.id, type: 'EMERGENCY' }
  await rows('admin_alerts', 'POST', { ...call, details: officer.note })
  // The alert brings the words of a second person onto the computer, so the search after the
  // sign-out covers more than the owner's own data.
  await expect(computer.getByRole('alertdialog')).toContainText(officer.note)
  await signOut(computer)
  const traces = [site, ...describe(owner, officer)]
  expect(await findTraces(computer, traces)).toEqual([])

  await fillInSignIn(computer, other.email)
  await expect(administratorHome(computer)).toBeVisible()
  // Gives an alert left over from the first agency time to show up.
  await computer.waitForTimeout(2000)
  await expect(computer.getByRole('alertdialog')).toHaveCount(0)
  expect(await findTraces(computer, traces)).toEqual([])
  // The patrol of the person before must not decide which home the next one gets.
  await expect(officerHome(computer)).toHaveCount(0)
})

test('what waited on the phone of an officer who has joined another agency goes to the one of its shift', async ({
  browser,
}) => {
  test.setTimeout(180_000)
  const [agency, other] = [await foundAgency(), await foundAgency()]
  const site = `Pier ${crypto.randomUUID().slice(0, 6)}`
  await addSite(agency, site)
  const ada = await hire(agency, 'Ada Quist')
  const phone = await openPhone(browser)
  await signIn(phone, ada.email)
  await startPatrol(phone, site)
  // The incident has to be recorded while the officer still belongs to the first agency, and sent
  // only after the move.
  await phone.context().setOffline(true)
  await button(phone, 'Report incident').click()
  // A screenshot provides a real JPEG to attach.
  const buffer = await phone.screenshot({ type: 'jpeg' })
  await phone.getByLabel('Evidence files').setInputFiles({ name: 'safe.jpg', mimeType: 'image/jpeg', buffer })
  await phone.getByLabel('HIGH', { exact: true }).check()
  await phone.getByPlaceholder('Describe the incident details...').fill(ada.note)
  await button(phone, 'SUBMIT REPORT').click()
  await waitForClosing(phone)

  // The move happens in the backend while the phone is offline, so the phone sends its work as a
  // member of the other agency.
  await rows(`profiles?id=eq.${ada.id}`, 'PATCH', { organization_id: other.organizationId })
  await phone.context().setOffline(false)
  const readIncident = async () =>
    (
      await rows<{ organization_id: string; metadata: { photos: string[]; isUploadPending?: boolean } }>(
        `log_entries?user_id=eq.${ada.id}&type=eq.INCIDENT&select=organization_id,metadata`,
      )
    )[0]
  // The entry may be missing or still without its photo at first, so the count is polled.
  await expect.poll(async () => (await readIncident())?.metadata.photos.length, { timeout: 60_000 }).toBe(1)
  const incident = await readIncident()
  expect(incident?.organization_id).toBe(agency.organizationId)
  // The path of the photo names the person and then the agency, which must be the one of the shift
  // here, too.
  expect(incident?.metadata.photos[0]).toContain(`${ada.id}/${agency.organizationId}/`)
  expect(await rows(`admin_alerts?officer_id=eq.${ada.id}&select=organization_id`)).toEqual([
    { organization_id: agency.organizationId },
  ])
  // `cs.` asks for rows whose recipient list contains the address.
  const readMails = ({ email }: Agency) => rows(`outbox?kind=eq.email&payload->to=cs.["${email}"]`)
  await expect.poll(() => readMails(agency)).toHaveLength(1)
  // Read after the first agency's mail has come, so that an empty list means more than that
  // nothing has been sent yet.
  expect(await readMails(other)).toEqual([])
})
