// Draws the app icons from public/logo.svg. Run it after changing the logo: `node scripts/renderIcons.mjs`.
import { readFileSync } from 'node:fs'
import { chromium } from '@playwright/test'
import { findChromium } from './chromium.mjs'

const BACKGROUND = '#020617'
// Launchers cut icons to circles and squircles: the emblem stays within the middle.
const EMBLEM_SHARE = 0.58

const logo = readFileSync('public/logo.svg', 'utf8')
const browser = await chromium.launch({ executablePath: findChromium() ?? undefined })
const page = await browser.newPage()
for (const size of [180, 192, 512]) {
  const emblem = Math.round(size * EMBLEM_SHARE)
  await page.setViewportSize({ width: size, height: size })
  await page.setContent(
    `<body style="margin:0;height:100vh;display:grid;place-items:center;background:${BACKGROUND}">
       <div style="width:${emblem}px;height:${emblem}px">${logo}</div>`,
  )
  await page.screenshot({ path: `public/pwa-${size}x${size}.png` })
}
await browser.close()
