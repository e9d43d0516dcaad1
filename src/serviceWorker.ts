import { CacheableResponsePlugin } from 'workbox-cacheable-response'
import { cacheNames, clientsClaim } from 'workbox-core'
import { CacheExpiration, ExpirationPlugin } from 'workbox-expiration'
import {
  addPlugins,
  cleanupOutdatedCaches,
  createHandlerBoundToURL,
  getCacheKeyForURL,
  type PrecacheEntry,
  precacheAndRoute,
} from 'workbox-precaching'
import { NavigationRoute, registerRoute } from 'workbox-routing'
import { CacheFirst } from 'workbox-strategies'

/** Every file of this build; scripts/serviceWorkerPlugin.ts fills it in. */
declare const PRECACHED_FILES: PrecacheEntry[]

declare const self: {
  skipWaiting(): Promise<void>
  addEventListener(type: 'install', listener: (event: { waitUntil(work: Promise<void>): void }) => void): void
  addEventListener(
    type: 'message',
    listener: (event: { data: unknown; waitUntil(work: Promise<unknown>): void }) => void,
  ): void
}

const DAY_S = 24 * 60 * 60
const FILES = /^\/assets\//
const EARLIER_FILES = 'earlier-files'

// A new release takes over at once: the next load gets it, while open pages go on with the files they began with.
void self.skipWaiting()
clientsClaim()
self.addEventListener('install', (event) => event.waitUntil(keepEarlierFiles()))

// Many hosts answer unknown paths with the page, and thus also a file that a newer release has just replaced.
addPlugins([
  {
    cacheWillUpdate: async ({ request, response }) =>
      isRightKind(request, response) && (await isOfThisRelease(response)) ? response : null,
  },
])
precacheAndRoute(PRECACHED_FILES)
cleanupOutdatedCaches()
registerRoute(
  ({ url, sameOrigin }) => sameOrigin && FILES.test(url.pathname),
  async ({ request }) =>
    (await caches.match(request.url, { cacheName: EARLIER_FILES, ignoreVary: true })) ?? fetch(request),
)

const addresses = { denylist: [/^\/api\//, /^\/functions\//] }
registerRoute(new NavigationRoute(createHandlerBoundToURL('/index.html'), addresses))

/** They show where the last person's sites are. */
const tilePlugins: ExpirationPlugin[] = []
self.addEventListener('message', (event) => {
  if (event.data === 'forget')
    event.waitUntil(Promise.all(tilePlugins.map((plugin) => plugin.deleteCacheAndMetadata())))
})
keepTiles('carto-tiles', /^https:\/\/[^/]+\.basemaps\.cartocdn\.com\//i)
keepTiles('arcgis-tiles', /^https:\/\/server\.arcgisonline\.com\//i)

function keepTiles(cacheName: string, addresses: RegExp): void {
  const expiration = new ExpirationPlugin({ maxEntries: 1000, maxAgeSeconds: 30 * DAY_S })
  tilePlugins.push(expiration)
  const plugins = [new CacheableResponsePlugin({ statuses: [0, 200] }), expiration]
  registerRoute(addresses, new CacheFirst({ cacheName, plugins }))
}

/** Screens load on demand, so a page that was opened before this release will still ask for files of its own. */
async function keepEarlierFiles(): Promise<void> {
  const expiration = new CacheExpiration(EARLIER_FILES, { maxAgeSeconds: 7 * DAY_S })
  const [earlier, kept] = [await caches.open(cacheNames.precache), await caches.open(EARLIER_FILES)]
  for (const { url } of await earlier.keys()) {
    const file = getCacheKeyForURL(url) ? undefined : await earlier.match(url)
    if (!file || !FILES.test(new URL(url).pathname)) continue
    await kept.put(url, file)
    await expiration.updateTimestamp(url)
  }
  await expiration.expireEntries()
}

/**
 * The files of a release reach its host one after another, and some hosts hand out the old page for hours. Kept as the
 * new one, it would stay until the next release. Refused, it is asked for again at the next start.
 */
async function isOfThisRelease(response: Response): Promise<boolean> {
  if (!isPage(response)) return true
  const files = (await response.clone().text()).match(/assets\/[^"'\s>]+/g) ?? []
  return files.every((file) => getCacheKeyForURL(`/${file}`))
}

function isPage(response: Response): boolean {
  return response.headers.get('Content-Type')?.includes('text/html') ?? false
}

function isRightKind(request: Request, response: Response): boolean {
  return response.ok && !(isPage(response) && FILES.test(new URL(request.url).pathname))
}
