import { writeFileSync } from 'node:fs'
import { expect, test } from '@playwright/test'
import { localKeys } from '../local-backend/keys.ts'
import { BACKEND_URL } from '../playwright.config.ts'
import { findEntryMedia } from '../src/utils/entryMedia.ts'
import { rows } from './backend.ts'
import { OfficerNight } from './officerNight.ts'
import { enter, hireLicensedOfficer, openPatrolPage, tapEnd, tapStart } from './patrolPhone.ts'

/** A longer night, or the same one again: NIGHT_MINUTES=20 NIGHT_SEED=7 npx playwright test e2e/patrol.spec.ts */
const MINUTES = Number(process.env.NIGHT_MINUTES ?? 1.1)
const SEED = Number(process.env.NIGHT_SEED ?? 3)

/** They tell again what other entries say. */
const RETOLD = ['CHAT', 'PATROL_SUMMARY']

interface Row {
  id: string
  type: string
  content: string
  timestamp: string
  metadata: Record<string, unknown>
}

let night: OfficerNight | undefined
test.afterEach(async () => {
  await night?.switchOff()
  if (night) writeFileSync(test.info().outputPath('console.log'), night.console.join('\n'))
  night = undefined
})

test("an officer's night arrives whole, whatever happens to the phone", async () => {
  test.setTimeout((MINUTES + 5) * 60_000)
  console.log(`NIGHT_SEED=${SEED}`)
  night = new OfficerNight(createRandom(SEED), test.info().outputPath('profile'))
  const until = Date.now() + MINUTES * 60_000
  await night.begin()
  while (Date.now() < until) await night.live()
  await night.end()
  await night.switchOff()
  console.log(`${night.expected.length} entries`)

  const entries = await rows<Row>(
    `log_entries?user_id=eq.${night.id}&select=id,type,content,timestamp,metadata&limit=5000`,
  )
  for (const { tag, type, from, to, pictures, isSafe } of night.expected) {
    const found = entries.filter((entry) => !RETOLD.includes(entry.type) && JSON.stringify(entry).includes(tag))
    expect.soft(found.length, `entries ${tag}, ${type}`).toBeLessThanOrEqual(1)
    const [entry] = found
    if (isSafe) expect.soft(entry, `entry ${tag}, ${type}`).toBeDefined()
    if (!entry) continue
    expect.soft(entry.type, tag).toBe(type)
    // A check-in has the time of its position, which may be half a minute old.
    const earliest = from - (type === 'SYSTEM' ? 30_000 : 1000)
    expect.soft(Date.parse(entry.timestamp), `time of ${tag}`).toBeGreaterThanOrEqual(earliest)
    expect.soft(Date.parse(entry.timestamp), `time of ${tag}`).toBeLessThanOrEqual(to)
    if (!isSafe) continue
    const media = findEntryMedia(entry)
    expect.soft(media.length, `pictures of ${tag}`).toBe(pictures)
    for (const { bucket, reference } of media)
      expect.soft(await isStored(`${bucket}/${reference}`), reference).toBe(true)
  }

  const hours = await rows<{ start_time: string; end_time: string }>(
    `time_logs?user_id=eq.${night.id}&order=start_time`,
  )
  // Up to a minute nothing is paid, and clocks need not agree on where that ends.
  for (const { from, to = 0 } of night.shifts.filter((shift) => Number(shift.to) - shift.from > 62_000)) {
    const paid = hours.find((row) => Math.abs(Date.parse(row.start_time) - from) < 5000)
    const duration = paid && Date.parse(paid.end_time) - Date.parse(paid.start_time)
    expect
      .soft(Math.abs(Number(duration) - (to - from)), `hours from ${new Date(from).toISOString()}`)
      .toBeLessThan(3000)
  }
  const actions = entries.map(({ metadata }) => metadata?.action)
  expect.soft(actions.filter((action) => action === 'PATROL_START')).toHaveLength(night.shifts.length)
  expect.soft(actions.filter((action) => action === 'PATROL_WALK_START')).toHaveLength(night.walks)
  expect.soft(actions.filter((action) => action === 'PATROL_WALK_END')).toHaveLength(night.walks)
  const shifts = await rows<{ status: string }>(`shifts?user_id=eq.${night.id}&select=status`)
  expect.soft(shifts).toEqual(night.shifts.map(() => ({ status: 'COMPLETED' })))
})

test('two phones begin and end one patrol', async ({ browser }) => {
  test.slow()
  const { email, id, siteId } = await hireLicensedOfficer()
  const phones = await Promise.all([1, 2].map(() => browser.newPage({ permissions: ['geolocation'] })))
  for (const phone of phones) {
    await openPatrolPage(phone)
    await enter(phone, email, false)
  }
  const started = (await Promise.all(phones.map((phone) => tapStart(phone, siteId)))).flat()
  expect(started.sort()).toEqual([false, true])

  for (const phone of phones) {
    await openPatrolPage(phone)
    await enter(phone, email, true)
  }
  const ended = (await Promise.all(phones.map((phone) => tapEnd(phone)))).flat()
  expect(ended).toContain(true)
  const actions = (await rows<Row>(`log_entries?user_id=eq.${id}&type=eq.SYSTEM`)).map(
    ({ metadata }) => metadata.action,
  )
  expect(actions.sort()).toEqual(['PATROL_END', 'PATROL_START'])
  const shifts = await rows(
    `shifts?user_id=eq.${id}&select=status,shift_events(event_type)&shift_events.event_type=eq.SHIFT_END`,
  )
  expect(shifts).toEqual([{ status: 'COMPLETED', shift_events: [{ event_type: 'SHIFT_END' }] }])
})

async function isStored(path: string): Promise<boolean> {
  const headers = { Authorization: `Bearer ${localKeys.serviceKey}`, apikey: localKeys.serviceKey }
  const answer = await fetch(`${BACKEND_URL}/storage/v1/object/${path}`, { headers })
  // Unread, each of hundreds would keep its connection.
  await answer.body?.cancel()
  return answer.ok
}

/** The same seed, the same night: mulberry32. */
function createRandom(seed: number): () => number {
  let state = seed
  return () => {
    state = (state + 0x6d2b79f5) | 0
    let mixed = Math.imul(state ^ (state >>> 15), 1 | state)
    mixed = (mixed + Math.imul(mixed ^ (mixed >>> 7), 61 | mixed)) ^ mixed
    return ((mixed ^ (mixed >>> 14)) >>> 0) / 4_294_967_296
  }
}
