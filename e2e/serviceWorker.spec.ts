import { execFile } from 'node:child_process'
import { createReadStream, existsSync } from 'node:fs'
import { createServer, type Server } from 'node:http'
import type { AddressInfo } from 'node:net'
import { extname, join } from 'node:path'
import { promisify } from 'node:util'
import { expect, type Page, test } from '@playwright/test'
import { localKeys } from '../local-backend/keys.ts'
import { APP_URL, BACKEND_URL } from '../playwright.config.ts'
import { fillInSignIn } from './app.ts'
import { createOfficer } from './backend.ts'

/**
 * Extensions that are not listed go out as `application/octet-stream`. Browsers refuse a service
 * worker script without a JavaScript type, so `.js` has to stay here.
 */
const TYPES: Record<string, string> = {
  '.html': 'text/html',
  '.js': 'text/javascript',
  '.css': 'text/css',
  '.svg': 'image/svg+xml',
}
/**
 * The port in the name keeps runs against different app addresses out of each other's builds.
 */
const FOLDER = `.local/releases-${new URL(APP_URL).port}`

test.use({ serviceWorkers: 'allow' })
// A busy machine installs a release slowly.
test.describe.configure({ mode: 'serial', timeout: 120_000 })

let site: Site

test.beforeAll(async () => {
  // This hook has a time limit of its own, apart from that of the tests.
  test.setTimeout(120_000)
  await Promise.all(['first', 'second'].map(buildRelease))
})
test.beforeEach(async () => {
  site = await openSite()
})
test.afterEach(() => site.close())

test('the app opens without a network after one visit', async ({ page, context }) => {
  await visit(page, '/login')
  await fillInSignIn(page, await createOfficer())
  const home = page.locator('#nav-overview')
  await expect(home).toBeVisible()

  await context.setOffline(true)
  // From here neither network nor host answers, so what appears comes from the browser's own
  // stores. `afterEach` closes the server a second time, which Node accepts.
  site.close()
  await page.goto(`${site.url}/dashboard`)
  await expect(home).toBeVisible()
  await page.goto(`${site.url}/terms`)
  await expect(page.getByRole('heading', { name: 'Terms of Service' }), 'a screen never seen before').toBeVisible()
  // Paths of the backend must not be answered with the stored page: this navigation has to fail as
  // it would without a worker.
  await expect(page.goto(`${site.url}/functions/anything`)).rejects.toThrow('ERR_INTERNET_DISCONNECTED')
})

test('a new release replaces the old one and lets open pages finish', async ({ page, context }) => {
  await visit(page, '/privacy')
  await expect(page.getByText('first@release.test').first()).toBeVisible()
  // A reload makes a new window object without this mark, which is how the check below would
  // notice one.
  await page.evaluate(() => Object.assign(window, { isSamePage: true }))

  site.release = 'second'
  // Not awaited yet: the listener has to be in place before the second page sets off the update.
  const hasNewWorker = page.evaluate(
    () => new Promise((done) => navigator.serviceWorker.addEventListener('controllerchange', () => done(true))),
  )
  // Opening a page makes the browser look for a changed worker script, while the first page stays
  // untouched.
  await (await context.newPage()).goto(`${site.url}/login`)
  expect(await hasNewWorker).toBe(true)

  // The host no longer has the file of this screen.
  await page.getByRole('link', { name: 'Terms of Service' }).first().click()
  await expect(page.getByRole('heading', { name: 'Terms of Service' })).toBeVisible()
  expect(await page.evaluate(() => 'isSamePage' in window), 'no reload in the middle of the work').toBe(true)

  await page.reload()
  await expect(page.getByText('second@release.test').first()).toBeVisible()
  await expect(page.getByText('first@release.test')).toHaveCount(0)
})

test('a release waits until its page has reached the host', async ({ page }) => {
  await visit(page, '/privacy')
  // Resolves to the state in which the new worker ends. It needs a worker script that differs from
  // the active one, since the loop waits for an installing worker to settle.
  const update = () =>
    page.evaluate(async () => {
      const registration = await navigator.serviceWorker.ready
      await registration.update()
      const worker = registration.installing
      const isSettled = () => ['activated', 'redundant'].includes(worker?.state ?? '')
      while (!isSettled()) await new Promise((done) => setTimeout(done, 20))
      return worker?.state
    })
  // The host now serves the new worker script but still the old page. The worker must give up its
  // installation, and may activate once `pageRelease` has followed.
  Object.assign(site, { release: 'second', pageRelease: 'first' })
  expect(await update()).toBe('redundant')
  site.pageRelease = 'second'
  expect(await update()).toBe('activated')
  await page.reload()
  await expect(page.getByText('second@release.test').first()).toBeVisible()
})

test('map tiles are kept', async ({ page, context }) => {
  await visit(page, '/terms')
  const tiles = {
    'carto-tiles': 'https://b.basemaps.cartocdn.com/dark_all/1/1/1.png',
    'arcgis-tiles': 'https://server.arcgisonline.com/tile/1/1/1',
  }
  await context.setOffline(true)
  for (const [cacheName, url] of Object.entries(tiles)) {
    // The same fetch fails offline while the cache is empty, and must return the tile once it has
    // been put in under this cache name.
    const read = () => page.evaluate(async (url) => (await fetch(url)).text(), url)
    await expect(read()).rejects.toThrow('Failed to fetch')
    await page.evaluate(
      async ([cacheName, url]) => {
        await (await caches.open(cacheName)).put(url, new Response('A tile'))
      },
      [cacheName, url] as const,
    )
    expect(await read()).toBe('A tile')
  }
})

test('the phone shell gets no service worker', async ({ page }) => {
  await page.addInitScript(() => {
    const registered: string[] = []
    navigator.serviceWorker.register = (url) => {
      registered.push(String(url))
      return Promise.reject(new Error('Only counted'))
    }
    Object.assign(window, { registered })
    if (location.search === '?shell') {
      Object.assign(window, { androidBridge: {}, Capacitor: { isNativePlatform: () => true } })
    }
  })
  const readRegistered = () => page.evaluate(() => (window as unknown as { registered: string[] }).registered)
  await page.goto(`${site.url}/registerSW.js`)
  await page.goto(`${site.url}/terms`)
  expect(await readRegistered()).toEqual(['/sw.js'])
  await page.goto(`${site.url}/terms?shell`)
  expect(await readRegistered()).toEqual([])
})

/** Loads the page and waits until the service worker has everything. */
async function visit(page: Page, path: string): Promise<void> {
  await page.goto(site.url + path)
  await page.evaluate(async () => {
    // `ready` tells that a worker is active, not that it controls this page. Requests go through
    // the worker only when it does, hence the loop.
    await navigator.serviceWorker.ready
    while (!navigator.serviceWorker.controller) await new Promise((done) => setTimeout(done, 20))
  })
}

async function buildRelease(name: string): Promise<void> {
  // Each build has a folder of its own, so another one under way does no harm.
  const parameters = ['--outDir', join(FOLDER, name), '--logLevel', 'error', '--bypass-lock']
  // Vite writes the `VITE_` variables into the built code, which is how the release name gets on
  // screen. A failing build rejects and stops the tests.
  await promisify(execFile)('npx', ['vite', 'build', ...parameters], {
    env: {
      ...process.env,
      VITE_BACKEND_URL: BACKEND_URL,
      VITE_BACKEND_ANON_KEY: localKeys.anonKey,
      VITE_SUPPORT_EMAIL: `${name}@release.test`,
    },
  })
}

interface Site {
  url: string
  /**
   * Read anew at every request, so a change takes effect with the next one.
   */
  release: string
  /** Where the page is still another's. */
  pageRelease?: string
  close(): void
}

/** Like many hosts, it answers unknown paths with the page, and knows only the files of the last release. */
async function openSite(): Promise<Site> {
  const server: Server = createServer((request, response) => {
    const { pathname } = new URL(request.url ?? '/', 'http://site')
    // Reads the shared `site`, not the object returned below. That works because no request comes
    // before `beforeEach` has assigned it.
    const file = join(FOLDER, site.release, pathname)
    const page = join(FOLDER, site.pageRelease ?? site.release, 'index.html')
    // `/sw.js` gets its file, while `/login`, a missing script and `/index.html` all get the page.
    // The rule for `.html` makes the page follow `pageRelease` even when asked for by its file
    // name.
    const found = extname(file) && existsSync(file) && !file.endsWith('.html') ? file : page
    response.setHeader('Content-Type', TYPES[extname(found)] ?? 'application/octet-stream')
    createReadStream(found).pipe(response)
  })
  // Port 0 lets the system pick a free one.
  await new Promise<void>((done) => void server.listen(0, 'localhost', done))
  return {
    url: `http://localhost:${(server.address() as AddressInfo).port}`,
    release: 'first',
    close() {
      server.close()
      // `close` alone refuses new connections but leaves open those in use.
      server.closeAllConnections()
    },
  }
}
