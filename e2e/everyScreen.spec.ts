import { expect, test } from '@playwright/test'
import { openScreen, PEOPLE, signIn } from './everyScreen.ts'
import { findBarriers, findSidewaysText, findSmallControls } from './screenChecks.ts'

const PHONE = { width: 390, height: 844 }
const SMALL_PHONE = { width: 320, height: 640 }
const DESKTOP = { width: 1440, height: 900 }
/** All lengths follow the text, so twice the text leaves a layout half as wide. */
const ENLARGED_DESKTOP = { width: 720, height: 450 }
const LOOKS = [DESKTOP, PHONE].flatMap((size) => ['dark', 'light'].map((theme) => ({ size, theme })))

test.skip(!process.env.EVERY_SCREEN, 'All screens take many minutes: EVERY_SCREEN=1 looks at them')
test.use({ contextOptions: { reducedMotion: 'reduce' }, viewport: DESKTOP })

for (const { who, email, isOfficer = false, screens } of PEOPLE) {
  test.describe(who, () => {
    test.use({ hasTouch: isOfficer })

    test('can read and use every screen', async ({ page }) => {
      test.setTimeout(600_000)
      await signIn(page, email)
      for (const screen of screens) {
        const expectNone = (findings: string[], look: string) =>
          expect.soft(findings, `${screen.name}, ${look}`).toEqual([])
        await page.setViewportSize(DESKTOP)
        await openScreen(page, screen, who === 'administrator')
        for (const { size, theme } of LOOKS) {
          await page.setViewportSize(size)
          await page.evaluate((isDark) => document.documentElement.classList.toggle('dark', isDark), theme === 'dark')
          expectNone(await findBarriers(page), `${theme}, ${size.width} px`)
        }
        expectNone(await findSmallControls(page, isOfficer ? 44 : 24), 'size of controls')
        await page.setViewportSize(SMALL_PHONE)
        expectNone(await findSidewaysText(page), '320 px')
        await page.setViewportSize(ENLARGED_DESKTOP)
        expectNone(await findSidewaysText(page), 'text at 200 %')
      }
    })
  })
}
