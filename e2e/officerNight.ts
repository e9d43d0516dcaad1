/** One officer's night: random work on a phone that loses its network, its page, its session and its power. */
import { expect, type Page, type Route } from '@playwright/test'
import { localKeys } from '../local-backend/keys.ts'
import { APP_URL, BACKEND_URL } from '../playwright.config.ts'
import { callFunction, createOfficer, DEMO_PASSWORD, rows, signInElsewhere } from './backend.ts'
import { startBrowser } from './mortalBrowser.ts'
import type { Officer } from './patrolPage.tsx'

declare const officer: Officer

const PICTURE = `data:image/png;base64,${Buffer.from(
  '89504e470d0a1a0a0000000d4948445200000001000000010802000000907753de0000000c4944415408d763f8cfc000000301010018dd8db00000000049454e44ae426082',
  'hex',
).toString('base64')}`

interface Expected {
  tag: string
  type: string
  /** The entry's time lies between these (ms). */
  from: number
  to: number
  pictures: number
  /** The officer was told that it is safe. */
  isSafe: boolean
}

interface Shift {
  from: number
  to?: number
}

type Browser = Awaited<ReturnType<typeof startBrowser>>

export class OfficerNight {
  readonly expected: Expected[] = []
  readonly shifts: Shift[] = []
  readonly story: string[] = []
  /** What the app logged, to find out what went wrong. */
  readonly console: string[] = []
  email = ''
  id = ''
  private siteId = ''
  private checkpointIds: string[] = []
  private browser!: Browser
  private page!: Page
  private count = 0

  constructor(
    private readonly random: () => number,
    private readonly profile: string,
  ) {}

  async begin(): Promise<void> {
    const staff = await hireLicensedOfficer()
    Object.assign(this, staff)
    const [site] = await rows<{ id: string; checkpoints: { id: string }[] }>(
      `sites?organization_id=eq.${staff.organizationId}&select=id,checkpoints(id)&limit=1`,
    )
    this.siteId = String(site?.id)
    this.checkpointIds = (site?.checkpoints ?? []).map(({ id }) => id)
    await this.switchOn()
    await this.startPatrol()
  }

  /** One stroke of work or of fate. */
  async live(): Promise<void> {
    const events: [number, string, () => Promise<void>][] = [
      [20, 'work', () => this.work()],
      [6, 'two things at once', async () => void (await Promise.all([this.work(), this.work()]))],
      [4, 'cellar', () => this.workInCellar()],
      [4, 'lost answers', () => this.workWith(loseAnswer)],
      [
        1,
        'backend in trouble',
        () => this.workWith((route) => route.fulfill({ status: 503, json: { message: 'Busy' } })),
      ],
      [2, 'reload', () => this.interrupt(async () => void (await this.page.reload()))],
      [1, 'killed', () => this.interrupt(() => this.browser.kill(), true)],
      [1, 'session expires', () => this.expireSession()],
      [1, 'second tab', () => this.workInSecondTab()],
      [1, 'administrator ends the patrol', () => this.beSentHome()],
    ]
    const [, name, run] = this.pick(events.flatMap((event) => Array<typeof event>(event[0]).fill(event)))
    this.story.push(name)
    this.console.push(`--- ${name}`)
    await run()
  }

  async end(): Promise<void> {
    await this.endPatrol()
    const isIdle = async () =>
      this.page.evaluate(async () => ({
        queue: officer.queue.getStatus().queueSize,
        failed: officer.queue.getDeadLetterQueue().map(({ type, lastError }) => `${type}: ${lastError}`),
        media: (await officer.readWaitingMedia()).length,
      }))
    await expect.poll(isIdle, { timeout: 90_000 }).toEqual({ queue: 0, failed: [], media: 0 })
    await this.browser.kill()
  }

  private async switchOn(): Promise<void> {
    this.browser = await startBrowser(this.profile)
    const context = this.browser.page.context()
    await context.grantPermissions(['geolocation'], { origin: APP_URL })
    await context.setGeolocation({ latitude: 40.7, longitude: -74, accuracy: 10 })
    this.page = this.browser.page
    await this.open(this.page)
  }

  private async open(page: Page): Promise<void> {
    page.on('console', (line) =>
      this.console.push(`${new Date().toISOString().slice(11, 23)} ${line.text()}`.slice(0, 400)),
    )
    page.on('dialog', (dialog) => void dialog.accept().catch(() => {}))
    await page.goto(`${APP_URL}/e2e/patrol.html`)
    await this.comeIn(page)
  }

  /** Signs in where necessary, and waits until the phone knows whether a patrol runs. */
  private async comeIn(page: Page): Promise<void> {
    await page.waitForFunction(() => 'officer' in window && officer.auth && !officer.auth.isLoading)
    const account = [this.email, DEMO_PASSWORD] as const
    // A dead session may show only after the person it belongs to is on screen.
    await expect(async () => {
      await page.evaluate(async (given) => {
        if (!officer.auth.currentUser) await officer.auth.login(...given)
      }, account)
      await page.waitForFunction(
        (isOnPatrol) =>
          officer.auth.currentUser?.guardCard && officer.patrol.isSessionRestored && (officer.view || !isOnPatrol),
        this.isOnPatrol,
        { timeout: 5000 },
      )
    }).toPass({ timeout: 60_000 })
  }

  private pick<Item>(items: Item[]): Item {
    return items[Math.floor(this.random() * items.length)] as Item
  }

  private get isOnPatrol(): boolean {
    const shift = this.shifts.at(-1)
    return shift !== undefined && shift.to === undefined
  }

  private async startPatrol(): Promise<void> {
    const from = Date.now()
    const started = await this.page.evaluate((siteId) => {
      const site = officer.data.sites.find(({ id }) => id === siteId)
      if (!site) throw new Error('The site is missing')
      return Promise.all([officer.patrol.startPatrol(site), officer.patrol.startPatrol(site)])
    }, this.siteId)
    expect(started, 'a double tap starts one patrol').toEqual([true, false])
    this.shifts.push({ from })
    await this.page.waitForFunction(() => officer.view)
  }

  private async endPatrol(): Promise<void> {
    const shift = this.shifts.at(-1) as Shift
    shift.to = Date.now()
    const ended = await this.page.evaluate(() => Promise.all([officer.patrol.endShift(), officer.patrol.endShift()]))
    expect(ended).toEqual([true, true])
  }

  /** Does one thing that leaves an entry, and notes what has to be found of it. */
  private async work(page = this.page): Promise<void> {
    const tag = `#${++this.count}#`
    const pictures = Math.floor(this.random() * 3)
    const [type, perform] = this.pick<[string, () => Promise<unknown>]>([
      [
        'SCAN',
        () =>
          page.evaluate((scan) => officer.view?.handleScanComplete(scan.id, null, { tag: scan.tag }), {
            tag,
            id: this.pick(this.checkpointIds),
          }),
      ],
      ['OBSERVATION', () => page.evaluate((text) => officer.view?.handleObservation(text, 'safety'), tag)],
      ['OBSERVATION', () => page.evaluate((text) => officer.view?.submitText(text), tag)],
      ['SYSTEM', () => page.evaluate(checkIn, tag)],
      ['IMAGE', () => page.evaluate(takePhotos, { tag, picture: PICTURE, count: pictures + 1 })],
      [
        'INCIDENT',
        () =>
          page.evaluate(reportIncident, {
            tag,
            picture: PICTURE,
            count: pictures,
            severity: this.pick(['LOW', 'HIGH', 'CRITICAL'] as const),
          }),
      ],
    ])
    const entry: Expected = { tag, type, from: Date.now(), to: Number.POSITIVE_INFINITY, pictures: 0, isSafe: false }
    this.expected.push(entry)
    const stored = await perform()
    if (type === 'IMAGE') entry.pictures = pictures + 1
    if (type === 'INCIDENT') entry.pictures = Number(stored)
    entry.isSafe = true
    entry.to = Date.now()
  }

  private async workInCellar(): Promise<void> {
    const context = this.page.context()
    await context.setOffline(true)
    for (let things = 1 + this.random() * 4; things > 0; things--) await this.work()
    await context.setOffline(false)
  }

  private async workWith(fault: (route: Route) => Promise<void>): Promise<void> {
    const isWrite = (route: Route) => !['GET', 'HEAD', 'OPTIONS'].includes(route.request().method())
    const answer = (route: Route) => (isWrite(route) && this.random() < 0.6 ? fault(route) : route.continue())
    await this.page.route(/\/(rest|functions|storage)\/v1\//, answer)
    await this.work()
    await this.work()
    await this.page.unrouteAll({ behavior: 'ignoreErrors' })
  }

  /** Something happens to the page while the officer works. */
  private async interrupt(strike: () => Promise<void>, isFatal = false): Promise<void> {
    const working = this.work().catch(() => {})
    await new Promise((done) => setTimeout(done, this.random() * 500))
    await strike()
    await working
    await (isFatal ? this.switchOn() : this.comeIn(this.page))
  }

  private async expireSession(): Promise<void> {
    const token = await this.page.evaluate(() => {
      const session = Object.entries(localStorage).find(([name]) => name.endsWith('-auth-token'))?.[1]
      return JSON.parse(String(session)).access_token as string
    })
    const headers = { Authorization: `Bearer ${token}`, apikey: localKeys.anonKey }
    await fetch(`${BACKEND_URL}/auth/v1/logout?scope=global`, { method: 'POST', headers })
    await this.work().catch(() => {})
    await this.page.evaluate(() => officer.auth.logout())
    await this.comeIn(this.page)
  }

  private async workInSecondTab(): Promise<void> {
    const tab = await this.page.context().newPage()
    await this.open(tab)
    await Promise.all([this.work(tab), this.work(), this.work(tab)])
    await tab.close()
  }

  private async beSentHome(): Promise<void> {
    const shift = this.shifts.at(-1) as Shift
    const admin = await signInElsewhere('admin@demo.test')
    shift.to = Date.now()
    await callFunction('end-shift', admin, { targetUserId: this.id })
    await this.page.waitForFunction(() => !officer.patrol.activeSite && !officer.view)
    await this.startPatrol()
  }
}

export async function hireLicensedOfficer(): Promise<{ email: string; id: string; organizationId: string }> {
  const email = await createOfficer()
  const [profile] = await rows<{ id: string; organization_id: string }>(
    `profiles?email=eq.${email}&select=id,organization_id`,
  )
  if (!profile) throw new Error('The officer has no profile')
  const expiration = new Date(Date.now() + 1e10).toISOString()
  const card = {
    number: 'G1',
    type: 'UNARMED',
    front_image_url: 'front.jpg',
    validation_status: 'validated',
    expiration,
  }
  await rows('guard_cards', 'POST', { user_id: profile.id, ...card })
  return { email, id: profile.id, organizationId: profile.organization_id }
}

async function loseAnswer(route: Route): Promise<void> {
  await route.fetch()
  await route.abort('connectionreset')
}

// These run on the phone.

async function checkIn(notes: string) {
  await officer.view?.handleLocationCheckIn()
  await new Promise((done) => setTimeout(done, 50))
  const fix = officer.view?.pendingCheckInLocation
  if (!fix) throw new Error('No position')
  await officer.view?.handleCheckInSubmit(notes, fix)
}

async function takePhotos({ tag, picture, count }: { tag: string; picture: string; count: number }) {
  if (count === 1) await officer.view?.handleImageAnalysis(picture, tag)
  else await officer.view?.handleMultiImageAnalysis(Array(count).fill(picture), tag)
}

/** Resolves to the number of pictures that could be attached: without a network there are none. */
async function reportIncident({
  tag,
  picture,
  count,
  severity,
}: {
  tag: string
  picture: string
  count: number
  severity: 'LOW' | 'HIGH' | 'CRITICAL'
}) {
  const { view, upload, auth } = officer
  const userId = auth.currentUser?.id
  const photos: string[] = []
  for (let number = 0; number < count && navigator.onLine; number++) {
    const path = `${userId}/incidents/${crypto.randomUUID()}.png`
    const result = await upload('incidents', path, picture, userId)
    if (!result.error) photos.push(result.path)
  }
  await view?.handleIncidentSubmit({
    category: 'FIRE',
    severity,
    description: tag,
    actionTaken: '',
    photos,
    videos: [],
  })
  return photos.length
}
