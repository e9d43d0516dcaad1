import { expect, type Page, test } from '@playwright/test'
import { addArguments, signIn } from './app.ts'
import { openScreen, PEOPLE, POSITION } from './everyScreen.ts'

const ROUNDS = Number(process.env.SCREEN_ROUNDS)
/** Elements, listeners and memory settle once all code has been loaded and every list read. */
const FIRST_ROUNDS = 2

test.skip(!ROUNDS, 'Opening all screens again and again takes minutes: SCREEN_ROUNDS=20 does it')
test.use({
  ...POSITION,
  contextOptions: { reducedMotion: 'reduce' },
  viewport: { width: 1440, height: 900 },
  actionTimeout: 30_000,
  // The machine code of what runs often fills memory too, and is nothing that the app keeps.
  launchOptions: addArguments('--js-flags=--no-opt --no-maglev --no-sparkplug'),
})

// Sixteen screens for each test: side by side they take a third of the time.
const TOURS = PEOPLE.filter(({ email }) => email).flatMap(({ who, email, screens }) =>
  screens.flatMap(({ name }, i) => {
    return i % 16 === 0 ? { name: `${who}, ${name} and on`, email, screens: screens.slice(i, i + 16) } : []
  }),
)

for (const { name, email, screens } of TOURS) {
  test(`screens that were left keep nothing: ${name}`, async ({ page }) => {
    test.setTimeout(ROUNDS * 120_000)
    const measure = await startMeasuring(page)
    await signIn(page, String(email))
    // The setup of a patrol has no menu to go on from.
    const wayBack = page.getByRole('button', { name: 'Abort Mission' })
    const openAll = async (rounds: number) => {
      let counts: Counts[] = []
      for (let round = 0; round < rounds; round++) {
        counts = []
        for (const screen of screens) {
          await openScreen(page, screen)
          if (await wayBack.isVisible()) await wayBack.click()
          counts.push(await measure())
        }
      }
      return findLowest(counts)
    }
    const before = await openAll(FIRST_ROUNDS)
    const after = await openAll(ROUNDS - FIRST_ROUNDS)
    for (const [kind, value] of Object.entries(before)) {
      expect.soft(after[kind as keyof typeof after] / value, kind).toBeLessThanOrEqual(1.2)
    }
  })
}

type Counts = Record<'memory' | 'elements' | 'listeners', number>

/** Of the last round. A screen that was just left may still be held until the next ones are drawn: that is no leak. */
function findLowest(counts: Counts[]): Counts {
  const lowest = (kind: keyof Counts) => Math.min(...counts.map((count) => count[kind]))
  return { memory: lowest('memory'), elements: lowest('elements'), listeners: lowest('listeners') }
}

async function startMeasuring(page: Page) {
  const devTools = await page.context().newCDPSession(page)
  await devTools.send('Performance.enable')
  return async (): Promise<Counts> => {
    await devTools.send('HeapProfiler.collectGarbage')
    const { metrics } = await devTools.send('Performance.getMetrics')
    const read = (name: string) => metrics.find((metric) => metric.name === name)?.value ?? Number.NaN
    return { memory: read('JSHeapUsedSize'), elements: read('Nodes'), listeners: read('JSEventListeners') }
  }
}
