import { expect, type Page, test } from '@playwright/test'
import { addArguments, signIn } from './app.ts'
import { rows } from './backend.ts'
import { openScreen, PEOPLE, POSITION, settle } from './everyScreen.ts'
import { MAP_BROWSER_ARGUMENTS, replaceMapProvider } from './mapProvider.ts'
import { findBarriers, findCrowdedLines, findSidewaysText, findSmallControls } from './screenChecks.ts'

const PHONE = { width: 390, height: 844 }
const SMALL_PHONE = { width: 320, height: 640 }
const DESKTOP = { width: 1440, height: 900 }
/** All lengths follow the text, so twice the text leaves a layout half as wide. */
const ENLARGED_DESKTOP = { width: 720, height: 450 }

test.use({
  ...POSITION,
  contextOptions: { reducedMotion: 'reduce' },
  viewport: DESKTOP,
  actionTimeout: 15_000,
  launchOptions: addArguments(...MAP_BROWSER_ARGUMENTS),
})

// Each test signs the same people in once more, and the agency's limit would sign the first ones out under way.
test.beforeAll(() =>
  rows('organizations?name=eq.Harborline Security', 'PATCH', { session_settings: { max_sessions_per_user: 20 } }),
)

for (const { who, email, isOfficer = false, screens } of PEOPLE) {
  test.describe(who, { tag: '@alone' }, () => {
    test.use({ hasTouch: isOfficer })

    for (const area of new Set(screens.map(({ start }) => start))) {
      test(`can read and use every screen of ${area || 'the patrol'}`, async ({ page }) => {
        test.setTimeout(300_000)
        await replaceMapProvider(page)
        await (email ? signIn(page, email) : page.goto('/login'))
        for (const screen of screens.filter(({ start }) => start === area)) {
          await page.setViewportSize(DESKTOP)
          await openScreen(page, screen, who === 'administrator')
          const findings = await findAll(page, isOfficer ? 44 : 24)
          expect.soft(findings, screen.name).toEqual([])
        }
      })
    }
  })
}

/** Looks at one open screen in every size and theme. */
async function findAll(page: Page, leastPx: number): Promise<string[]> {
  const findings: string[] = []
  const add = (look: string, found: string[]) => findings.push(...found.map((finding) => `${look}: ${finding}`))
  for (const size of [DESKTOP, PHONE]) {
    await page.setViewportSize(size)
    for (const theme of ['dark', 'light']) {
      await page.evaluate((isDark) => document.documentElement.classList.toggle('dark', isDark), theme === 'dark')
      add(`${theme}, ${size.width} px`, await findBarriers(page))
    }
    add(`${size.width} px`, await findSmallControls(page, leastPx))
  }
  for (const size of [SMALL_PHONE, ENLARGED_DESKTOP]) {
    await page.setViewportSize(size)
    add(`${size.width} px`, await findLastingSidewaysText(page))
  }
  await page.setViewportSize(PHONE)
  const findCut = async () => [...(await findLastingSidewaysText(page)), ...(await findCrowdedLines(page))]
  add('text twice as large on a phone', await withTextSize(page, 32, findCut))
  return findings
}

/** Charts are drawn anew a moment after the screen has changed. */
async function findLastingSidewaysText(page: Page): Promise<string[]> {
  if ((await findSidewaysText(page)).length > 0) await page.waitForTimeout(500)
  return findSidewaysText(page)
}

/** As if the browser's own setting for the text size had been changed. */
async function withTextSize<Result>(page: Page, sizePx: number, look: () => Promise<Result>): Promise<Result> {
  const browser = await page.context().newCDPSession(page)
  const choose = (standard: number) => browser.send('Page.setFontSizes', { fontSizes: { standard } })
  await choose(sizePx)
  await settle(page)
  const result = await look()
  await choose(16)
  await browser.detach()
  return result
}
