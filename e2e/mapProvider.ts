/** Stands in for the map provider: an empty ground in the colour of the asked style, and pictures of a few streets. */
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
    const [, pictured, size] = /^\/styles\/v1\/mapbox\/(\w+)-[\w-]+\/static\/.*\/(\d+x\d+)/.exec(pathname) ?? []
    if (style) await route.fulfill({ json: emptyStyle(GROUNDS[style] ?? GROUNDS.light) })
    else if (pictured && size) await route.fulfill({ contentType: 'image/svg+xml', body: drawPicture(pictured, size) })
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

function drawPicture(style: string, size: string): string {
  const [width, height] = size.split('x')
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" viewBox="0 0 800 450" preserveAspectRatio="xMidYMid slice">
    <path fill="${GROUNDS[style] ?? GROUNDS.light}" d="M0 0h800v450H0z"/>
    <path stroke="#7d8ba3" stroke-opacity=".5" stroke-width="16" d="M0 90l800 60M0 330l800-50M180 0l60 450M540 0l30 450"/>
    <circle cx="400" cy="225" r="26" fill="#22c55e" stroke="#fff" stroke-width="8"/>
  </svg>`
}
