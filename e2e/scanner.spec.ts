import { rmSync } from 'node:fs'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { expect, type Page, test } from '@playwright/test'
import { QR_PRINT_SIZES } from '../src/components/sites/checkpoints/printPages.ts'
import { addArguments, button, openPart, signIn } from './app.ts'
import { createOfficer } from './backend.ts'
import { writeFilm } from './cameraFilm.ts'
import { enter, hireLicensedOfficer, openPatrolPage, tapStart } from './patrolPhone.ts'

const FILM = join(tmpdir(), `camera-${process.pid}.y4m`)
/** How wide a phone's camera sees, as a share of the distance. */
const VIEW = 1.3
const GATE = '6f9619ff-8b86-4011-b42d-00c04fc964ff'

const labelOf = (id: string) =>
  `https://app.agency.example/scan?cp=${id}&site=0b0e2a4e-6f7f-4c0e-9d0a-5f4e4c9f7c11&name=QR%20Gate`

test.use({
  viewport: { width: 390, height: 844 },
  permissions: ['camera', 'geolocation'],
  geolocation: { latitude: 34.0522, longitude: -118.2437, accuracy: 10 },
  launchOptions: addArguments(
    '--use-fake-device-for-media-stream',
    '--use-fake-ui-for-media-stream',
    `--use-file-for-fake-video-capture=${FILM}`,
  ),
})

/** Officers carry phones that stay at iOS 16. */
test.beforeEach(({ page }) =>
  page.addInitScript(() => {
    Reflect.deleteProperty(URL, 'canParse')
    Reflect.deleteProperty(Response, 'json')
  }),
)
test.afterAll(() => rmSync(FILM, { force: true }))

async function open(page: Page, kinds: string) {
  if (page.url() === 'about:blank') await signIn(page, await createOfficer())
  await page.goto('about:blank')
  await openPart(page, `fieldTools#scan:${kinds}`)
}

const CONDITIONS = {
  small: { tilted: 30, turned: 20 },
  medium: { light: 0.35 },
  large: {},
}

test('reads labels of each size from the distance that they name, also tilted and in poor light', async ({ page }) => {
  for (const [size, { edgeInches, scanDistance }] of Object.entries(QR_PRINT_SIZES)) {
    const share = edgeInches / (Number.parseInt(scanDistance, 10) * VIEW)
    writeFilm(FILM, { text: labelOf(GATE), share, ...CONDITIONS[size as keyof typeof CONDITIONS] })
    await open(page, 'QR')
    await expect(page.getByText('Scan verified - 0m from checkpoint'), size).toBeVisible({ timeout: 30_000 })
    await page.getByRole('button', { name: 'Confirm Scan' }).click()
    await expect(page.locator('output')).toContainText(`"${GATE}",{"verified":true`)
    await expect(page.getByRole('dialog')).toBeHidden()
  }
})

test("reads a label without a network on a phone's first night", async ({ page, context }) => {
  const { email, siteId, place, checkpointIds } = await hireLicensedOfficer()
  writeFilm(FILM, { text: labelOf(String(checkpointIds[0])) })
  await context.setGeolocation({ ...place, accuracy: 10 })
  await openPatrolPage(page)
  await enter(page, email, false)
  const decoder = page.waitForEvent('requestfinished', { predicate: (request) => request.url().endsWith('.wasm') })
  await tapStart(page, siteId)
  await decoder
  await context.setOffline(true)
  await button(page, 'Scan').click()
  await expect(page.getByText('Checkpoint Verified')).toBeVisible({ timeout: 30_000 })
})

test('says why a code does not count, and scans on', async ({ page }) => {
  writeFilm(FILM, { text: 'https://shop.example/offers' })
  await open(page, 'QR')
  await expect(page.getByText('QR code URL does not contain checkpoint data')).toBeVisible({ timeout: 30_000 })

  writeFilm(FILM, { text: labelOf('a0000000-0000-4000-8000-000000000000') })
  await page.getByRole('button', { name: 'Retry Scan' }).click()
  await expect(page.getByText('This checkpoint is not assigned to your current site')).toBeVisible({ timeout: 30_000 })
  await expect(page.getByRole('heading', { name: 'QR Gate' })).toBeVisible()
  await expect(page.getByText('this code is an old one: ask the office to print it anew')).toBeVisible()
  await expect(page.getByRole('button', { name: 'Confirm Scan' })).toBeHidden()

  await open(page, '')
  await expect(page.getByText('No scannable checkpoints are configured for this site.')).toBeVisible()
})

test('judges each scan by where the officer stands then', async ({ page, context }) => {
  await context.setGeolocation({ latitude: 34.054, longitude: -118.2437, accuracy: 10 })
  writeFilm(FILM, { text: labelOf(GATE) })
  await open(page, 'QR')
  await expect(page.getByText('Too far from checkpoint - 200m away')).toBeVisible({ timeout: 30_000 })
  await context.setGeolocation({ latitude: 34.0522, longitude: -118.2437, accuracy: 9 })
  await page.getByRole('button', { name: 'Retry Scan' }).click()
  await expect(page.getByText('Scan verified - 0m from checkpoint')).toBeVisible({ timeout: 30_000 })
  // A phone that finds no position now must not go by the last one.
  await context.clearPermissions()
  await context.grantPermissions(['camera'])
  await page.getByRole('button', { name: 'Retry' }).click()
  await expect(page.getByText('GPS location unavailable — scan allowed with warning')).toBeVisible({ timeout: 30_000 })
})

test('prints how long a scan takes, and leaves the page free while it looks for a code', async ({ page, browser }) => {
  writeFilm(FILM, { text: labelOf(GATE) })
  await open(page, 'QR,GPS')
  const { cameraMs, decodingMs } = await page.evaluate(async () => {
    const appears = (text: string) =>
      new Promise<number>((done) => {
        const look = () => (document.body.textContent?.includes(text) ? done(performance.now()) : setTimeout(look, 4))
        look()
      })
    await appears('Scan QR Code')
    const tapped = performance.now()
    for (const button of document.querySelectorAll('button'))
      if (button.textContent?.includes('Scan QR Code')) button.click()
    const ready = await appears('Align QR Code in Frame')
    return { cameraMs: ready - tapped, decodingMs: (await appears('Scan Result')) - ready }
  })
  console.log(`Camera after ${cameraMs.toFixed()} ms, code ${decodingMs.toFixed()} ms later`)

  writeFilm(FILM, {})
  await page.getByRole('button', { name: 'Retry' }).click()
  await expect(page.getByText('Align QR Code in Frame')).toBeVisible({ timeout: 30_000 })
  await browser.startTracing(page, { categories: ['disabled-by-default-devtools.timeline', '__metadata'] })
  await page.waitForTimeout(3000)
  const tasks = readTaskTimes(await browser.stopTracing())
  const [sum, longest] = [tasks.reduce((total, ms) => total + ms, 0), Math.max(...tasks)]
  console.log(
    `Looking for a code takes ${(sum / 30).toFixed(1)} % of the page's thread, at most ${longest.toFixed()} ms at a time`,
  )
  // A page that decodes by itself has no time left.
  expect(sum / 3000).toBeLessThan(0.6)
  expect(longest).toBeLessThan(50)
})

/** How long the page's thread itself worked on each task (ms): what else runs on the machine does not count. */
function readTaskTimes(trace: Buffer): number[] {
  interface TraceEvent {
    name: string
    pid: number
    tid: number
    tdur?: number
    args: { name?: string }
  }
  const { traceEvents }: { traceEvents: TraceEvent[] } = JSON.parse(trace.toString())
  const threads = traceEvents.filter(({ name, args }) => name === 'thread_name' && args.name === 'CrRendererMain')
  const isPage = (event: TraceEvent) => threads.some(({ pid, tid }) => pid === event.pid && tid === event.tid)
  return traceEvents.flatMap((event) =>
    event.name === 'RunTask' && event.tdur !== undefined && isPage(event) ? event.tdur / 1000 : [],
  )
}
