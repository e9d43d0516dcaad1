/** A licensed officer, and their phone with the patrol page. */
import { expect, type Page } from '@playwright/test'
import { addArguments, button, openPart } from './app.ts'
import { DEMO_PASSWORD, foundAgency, rows } from './backend.ts'
import { MAP_BROWSER_ARGUMENTS } from './mapProvider.ts'
import type { Officer } from './patrolPage.tsx'

declare const officer: Officer

/** For `test.use`: the phone in an officer's hand, which shows maps. */
export const HELD_PHONE = {
  launchOptions: addArguments(...MAP_BROWSER_ARGUMENTS),
  permissions: ['geolocation'],
  contextOptions: { reducedMotion: 'reduce' as const },
  viewport: { width: 390, height: 844 },
  hasTouch: true,
}

/** From the home to the patrol screen. The browser tells each position once: another accuracy makes a new one. */
export async function beginPatrol(page: Page, siteId: string, place: Staff['place'], accuracy = 10): Promise<void> {
  await page.getByRole('button', { name: 'Initiate Patrol' }).tap()
  await page.context().setGeolocation({ ...place, accuracy })
  await page.getByLabel('Patrol Location').selectOption(siteId)
  await button(page, 'Continue to Briefing').tap()
  await page.getByRole('checkbox', { name: 'I have read all site instructions' }).tap()
  await button(page, 'Authorize Deployment').tap()
  await expect(button(page, 'End current shift')).toBeVisible()
}

export async function openPatrolPage(page: Page): Promise<void> {
  page.once('dialog', (dialog) => void dialog.accept().catch(() => {}))
  // A sheet that closes in this moment leads back in the history, which breaks the start off.
  await openPart(page, 'patrol').catch(() => openPart(page, 'patrol'))
}

/** Signs in where necessary, and waits until the phone knows whether a patrol runs. */
export async function enter(page: Page, email: string, isOnPatrol: boolean): Promise<void> {
  await page.waitForFunction(() => 'officer' in window && officer.auth && !officer.auth.isLoading)
  // A dead session may show only after the person it belongs to is on screen.
  await expect(async () => {
    await page.evaluate(
      async (account) => {
        if (!officer.auth.currentUser) await officer.auth.login(...account)
      },
      [email, DEMO_PASSWORD] as const,
    )
    const isReady = (wantsPatrol: boolean) =>
      officer.auth.currentUser?.guardCard && officer.patrol.isSessionRestored && (officer.view || !wantsPatrol)
    await page.waitForFunction(isReady, isOnPatrol, { timeout: 5000 })
    expect(await page.evaluate(() => officer.isSessionRefused())).toBe(false)
  }).toPass({ timeout: 60_000 })
}

/** Resolves to what each tap on "start" has led to. */
export async function tapStart(page: Page, siteId: string, taps = 1): Promise<boolean[]> {
  await page.waitForFunction((id) => officer.data.sites.some((site) => site.id === id), siteId)
  return page.evaluate(
    async ([id, count]) => {
      // As the set-up does: the list has no checkpoints.
      const [site] = await officer.fetchSitesById([id]).catch(() => [])
      if (!site) return Array.from({ length: count }, () => false)
      return Promise.all(Array.from({ length: count }, () => officer.patrol.startPatrol(site)))
    },
    [siteId, taps] as const,
  )
}

export const tapEnd = (page: Page, taps = 1): Promise<boolean[]> =>
  page.evaluate((count) => Promise.all(Array.from({ length: count }, () => officer.patrol.endShift())), taps)

export interface Staff {
  email: string
  id: string
  /** The address of the agency's administrator. */
  administrator: string
  siteId: string
  /** The middle of the site. */
  place: { latitude: number; longitude: number }
  checkpointIds: string[]
}

export async function license(userId: string): Promise<void> {
  const expiration = new Date(Date.now() + 1e10).toISOString()
  const card = {
    number: 'G1',
    type: 'UNARMED',
    front_image_url: 'front.jpg',
    validation_status: 'validated',
    expiration,
  }
  await rows('guard_cards', 'POST', { user_id: userId, ...card })
}

/** In an agency of its own: an open call for help lies over the screens of all its administrators. */
export async function hireLicensedOfficer(): Promise<Staff> {
  const agency = await foundAgency()
  const organization_id = agency.organizationId
  const email = `ruben.${agency.email}`
  const id = await agency.addPerson(email, 'Ruben Castillo', 'GUARD')
  await license(id)
  const place = { latitude: 37.8044, longitude: -122.2712 }
  const pier = { name: 'Pier 7', address: '900 Market Street', instructions: 'Walk the quay first.' }
  const position = { location_lat: place.latitude, location_lng: place.longitude }
  const [site] = await rows<{ id: string }>('sites', 'POST', { organization_id, ...pier, ...position })
  const siteId = String(site?.id)
  const names = ['Office door', 'Quay gate', 'Crane', 'Cold store']
  const gates = names.map((name) => ({ organization_id, site_id: siteId, name }))
  const checkpoints = await rows<{ id: string }>('checkpoints', 'POST', gates)
  const checkpointIds = checkpoints.map((checkpoint) => checkpoint.id)
  return { email, id, administrator: agency.email, siteId, place, checkpointIds }
}
