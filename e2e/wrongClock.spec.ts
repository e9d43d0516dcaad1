import { expect, test } from '@playwright/test'
import { rows } from './backend.ts'
import type { Officer } from './patrolPage.tsx'
import { enter, hireLicensedOfficer, openPatrolPage, tapStart } from './patrolPhone.ts'
import { checkIn, endShift, writeNote } from './sheetWork.ts'

declare const officer: Officer

const HOUR_MS = 3_600_000

interface Span {
  shift_start_time: string
  shift_end_time: string
}

for (const [name, errorAtStart, errorAtEnd] of [
  ['3 hours ahead all night', 3, 3],
  ['3 hours behind all night', -3, -3],
  ['right, but set back 5 hours before the sync', 0, -5],
] as const) {
  test(`a phone whose clock is ${name} tells the true times`, async ({ browser }) => {
    test.slow()
    const { email, id, siteId, place } = await hireLicensedOfficer()
    const page = await browser.newPage({
      permissions: ['geolocation'],
      reducedMotion: 'reduce',
      serviceWorkers: 'block',
    })
    const context = page.context()
    await page.clock.install({ time: Date.now() + errorAtStart * HOUR_MS })
    await openPatrolPage(page)
    await enter(page, email, false)

    /** What a second clock shows as each thing is recorded. */
    const noted: [text: string, time: number][] = []
    const record = async (text: string, work = writeNote) => {
      noted.push([text, Date.now()])
      await work(page, text)
    }
    // Browsers date a made-up position to the moment in which it was set, by a clock of their own.
    const stand = (accuracy: number) => context.setGeolocation({ ...place, accuracy })
    await stand(10)
    const start = Date.now()
    expect(await tapStart(page, siteId)).toEqual([true])
    await page.waitForFunction(() => officer.view)
    await record('Sent at once')
    await stand(9)
    await record('Here I am', checkIn)
    await context.setOffline(true)
    await record('Kept on the phone')
    await page.clock.setSystemTime(Date.now() + errorAtEnd * HOUR_MS)
    await record('Kept later')
    await context.setOffline(false)
    await page.waitForFunction(() => officer.queue.getStatus().queueSize === 0)
    await record('Sent again')
    const end = Date.now()
    await endShift(page)

    const by = `eq.${id}`
    const entries = await rows<{ content: string; timestamp: string }>(
      `log_entries?user_id=${by}&type=in.(OBSERVATION,SYSTEM)&select=content,timestamp&order=timestamp`,
    )
    const found = entries.flatMap(({ content, timestamp }) => {
      const text = noted.map(([known]) => known).find((known) => content.includes(known))
      return text ? [[text, Date.parse(timestamp)] as const] : []
    })
    expect(found.map(([text]) => text)).toEqual(noted.map(([text]) => text))
    const [path] = await rows<{ timestamp: string }>(`guard_paths?user_id=${by}&select=timestamp&limit=1`)
    const spans = [
      ...(await rows<Span>(`shifts?user_id=${by}&select=shift_start_time:start_time,shift_end_time:end_time`)),
      ...(await rows<Span>(`shift_reports?guard_id=${by}&select=shift_start_time,shift_end_time`)),
    ]
    expect(spans).toHaveLength(2)
    expect(new Set(spans.map((span) => Date.parse(span.shift_start_time))).size).toBe(1)

    const times = [
      ...found.map(([, time], index) => [time, noted[index]?.[1]]),
      [Date.parse(path?.timestamp ?? ''), start],
      ...spans.flatMap((span) => [
        [Date.parse(span.shift_start_time), start],
        [Date.parse(span.shift_end_time), end],
      ]),
    ]
    for (const [time = 0, secondClock = 0] of times) expect(Math.abs(time - secondClock)).toBeLessThan(10_000)
  })
}
