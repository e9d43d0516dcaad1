/**
 * `npm run bench`: what each start and screen asks of the backend, in the demo agency and in one that has grown; how long
 * a patrol there takes to begin on a weak line, how it gets through its busiest day and how long its monthly mails compute;
 * and what a single request costs the local backend.
 */
import { type Browser, type BrowserContext, chromium, type Page } from '@playwright/test'
import { build, preview } from 'vite'
import { fillInSignIn } from '../../e2e/app.ts'
import { settle } from '../../e2e/everyScreen.ts'
import { MAP_BROWSER_ARGUMENTS, replaceMapProvider } from '../../e2e/mapProvider.ts'
import { startLocalBackend } from '../../local-backend/server.ts'
import { findChromium } from '../chromium.mjs'
import { playBusyDay } from './busyDay.ts'
import { addGrownAgency, GROWN_AGENCY, GROWN_PLACE } from './grownAgency.ts'
import { measureMails } from './mails.ts'
import { measureRequests } from './requests.ts'

const DEMO_AGENCY = { name: 'demo agency', admin: 'admin@demo.test', officer: 'officer@demo.test' }
const OFFICE = { viewport: { width: 1440, height: 900 }, serviceWorkers: 'block' } as const
const PHONE = {
  viewport: { width: 390, height: 844 },
  hasTouch: true,
  isMobile: true,
  serviceWorkers: 'block',
} as const
const PLACE = { permissions: ['geolocation'], geolocation: { ...GROWN_PLACE, accuracy: 10 } }
const WEAK_LINE = { offline: false, latency: 300, downloadThroughput: 250_000 / 8, uploadThroughput: 250_000 / 8 }
const QUIET_MS = 700
const PATIENCE_MS = 120_000

const outDir = '.local/dist-bench'
const backend = await startLocalBackend({ port: 0, memory: true, seed: true, compresses: true })
console.log('Making the grown agency...')
await addGrownAgency(backend.context.database)
Object.assign(process.env, { VITE_BACKEND_URL: backend.url, VITE_BACKEND_ANON_KEY: backend.anonKey })
await build({ logLevel: 'error', build: { outDir, emptyOutDir: true } })
const app = await preview({ build: { outDir }, preview: { port: 0 } })
const appUrl = String(app.resolvedUrls?.local[0])
const browser = await chromium.launch({ executablePath: findChromium() ?? undefined, args: MAP_BROWSER_ARGUMENTS })

const demo = await measureAgency(browser, DEMO_AGENCY)
const grown = await measureAgency(browser, GROWN_AGENCY)
console.log(`\n${''.padEnd(28)}${DEMO_AGENCY.name.padEnd(34)}${GROWN_AGENCY.name}`)
for (const [name, cost] of demo) console.log(name.padEnd(28) + cost.padEnd(34) + grown.get(name))
console.log(`\nOn a phone at 250 kbit/s, in the agency with ${GROWN_AGENCY.name}:`)
await beginPatrol(browser)

await browser.close()
await app.close()
console.log('\nOn its busiest day:')
await playBusyDay(backend)
console.log('\nIts monthly mails compute for:')
await measureMails(backend)
await backend.close()
console.log('\nA single request:')
await measureRequests()
process.exit()

/** Each start and screen with its cost in words. */
async function measureAgency(within: Browser, agency: typeof DEMO_AGENCY): Promise<Map<string, string>> {
  const costs = new Map<string, string>()
  const people = [
    ['Office', agency.admin, OFFICE, ['command', 'sites', 'personnel', 'reports', 'incidents', 'agent', 'settings']],
    ['Phone', agency.officer, PHONE, ['overview', 'shifts', 'guard-reports', 'guard-profile', 'guard-settings']],
  ] as const
  for (const [who, email, device, screens] of people) {
    const context = await signInOnce(await within.newContext(device), email)
    const page = await context.newPage()
    const measure = await createMeter(page)
    costs.set(`${who}: start`, await measure(() => page.goto(appUrl)))
    for (const screen of screens.slice(1)) {
      const entry = page.locator(`#nav-${screen}`)
      // There, the menu is a drawer, whose entries exist only while it is open.
      if (device === PHONE) await page.getByRole('button', { name: 'Toggle menu' }).click()
      costs.set(`${who}: ${screen}`, await measure(() => entry.click()))
    }
    await context.close()
  }
  return costs
}

async function signInOnce(context: BrowserContext, email: string): Promise<BrowserContext> {
  const page = await context.newPage()
  await page.goto(`${appUrl}login`)
  await fillInSignIn(page, email)
  await page.waitForURL('**/dashboard**')
  await settle(page)
  await page.close()
  return context
}

/** Counts what a step asks of the backend, until nothing is under way and nothing moves any more. */
async function createMeter(page: Page): Promise<(step: () => Promise<unknown>) => Promise<string>> {
  const devTools = await page.context().newCDPSession(page)
  await devTools.send('Network.enable')
  const waiting = new Set<string>()
  let requests = 0
  let bytes = 0
  devTools.on('Network.requestWillBeSent', ({ requestId, request }) => {
    if (!request.url.startsWith(backend.url) || request.method === 'OPTIONS') return
    requests++
    waiting.add(requestId)
  })
  devTools.on('Network.loadingFinished', ({ requestId, encodedDataLength }) => {
    if (waiting.delete(requestId)) bytes += encodedDataLength
  })
  devTools.on('Network.loadingFailed', ({ requestId }) => waiting.delete(requestId))

  return async (step) => {
    requests = 0
    bytes = 0
    const startedAt = performance.now()
    let settledAt: number
    let asked: number
    await step()
    do {
      asked = requests
      while (waiting.size > 0) await page.waitForTimeout(20)
      await settle(page)
      settledAt = performance.now()
      await page.waitForTimeout(QUIET_MS)
    } while (waiting.size > 0 || requests > asked)
    const figures = [`${requests} requests`, `${(bytes / 1024).toFixed(0)} KB`, formatSeconds(settledAt - startedAt)]
    return figures.map((figure) => figure.padStart(10)).join('')
  }
}

async function beginPatrol(within: Browser): Promise<void> {
  const device = { ...PHONE, ...PLACE, serviceWorkers: 'allow' } as const
  const context = await signInOnce(await within.newContext(device), GROWN_AGENCY.officer)
  const page = await context.newPage()
  await replaceMapProvider(page)
  await page.goto(appUrl)
  // A phone in use has the code of the app.
  await page.evaluate(() => navigator.serviceWorker.ready.then(() => {}))
  page.setDefaultTimeout(PATIENCE_MS)
  const devTools = await context.newCDPSession(page)
  await devTools.send('Network.enable')
  await devTools.send('Network.emulateNetworkConditions', WEAK_LINE)
  const startedAt = performance.now()
  const tell = (what: string) =>
    console.log(what.padEnd(28) + formatSeconds(performance.now() - startedAt).padStart(10))
  const press = (name: string) => page.getByRole('button', { name }).click()
  await page.goto(appUrl)
  await press('Initiate Patrol')
  tell('home in use')
  await page.getByLabel('Patrol Location').selectOption('Site 0001')
  tell('sites listed')
  // A made position keeps the time at which it was set, and old ones do not count.
  const renewal = setInterval(() => void context.setGeolocation(PLACE.geolocation), 2000)
  await press('Continue to Briefing')
  await page.getByRole('checkbox').check()
  await press('Authorize Deployment')
  await page.getByText('Patrol Started', { exact: true }).waitFor()
  tell('patrol begun')
  clearInterval(renewal)
  await context.close()
}

function formatSeconds(ms: number): string {
  return `${(ms / 1000).toFixed(1)} s`
}
