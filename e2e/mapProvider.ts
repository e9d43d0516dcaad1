/** Stands in for the map provider: an empty ground in the colour of the asked style. */
import type { Page } from '@playwright/test'
import { drawGlyphs } from './mapGlyphs.ts'

const GROUNDS: Record<string, string> = { dark: '#16202f', light: '#dfe5ec', satellite: '#2c3a2b' }

export const PROVIDER = 'https://*.mapbox.com/**'

/** Software rendering: the test machine has no graphics card. */
export const MAP_BROWSER_ARGUMENTS = [
  '--use-angle=swiftshader',
  '--enable-unsafe-swiftshader',
  '--ignore-gpu-blocklist',
]

/** Answers for the provider; the list names each request's path, so that tests can tell what was asked. */
export async function replaceMapProvider(page: Page): Promise<string[]> {
  const asked: string[] = []
  let glyphs: Promise<Buffer> | undefined
  await page.route(PROVIDER, async (route) => {
    const { pathname } = new URL(route.request().url())
    asked.push(pathname)
    const style = /^\/styles\/v1\/mapbox\/(\w+)-[\w-]+$/.exec(pathname)?.[1]
    if (style) await route.fulfill({ json: emptyStyle(GROUNDS[style] ?? GROUNDS.light) })
    else if (pathname.endsWith('/0-255.pbf')) {
      glyphs ??= drawGlyphs(page.context())
      await route.fulfill({ contentType: 'application/x-protobuf', body: await glyphs })
    } else await route.fulfill({ status: 204 })
  })
  return asked
}

function emptyStyle(ground = '') {
  return {
    version: 8,
    name: 'Empty',
    glyphs: 'mapbox://fonts/mapbox/{fontstack}/{range}.pbf',
    sources: {},
    layers: [{ id: 'ground', type: 'background', paint: { 'background-color': ground } }],
  }
}
