import { afterEach, describe, expect, it, test, vi } from 'vitest'
import { backend, type DemoPerson, interceptRequests, signedInClient, signIn, trackRequests } from '../testing/backend'
import { postFunction } from '../testing/functions'
import { addShift, findPerson, readRow } from '../testing/rows'
import type { LogEntry, LogEntryType } from '../types/log'
import { groupBy } from '../utils/groupBy'
import { compactLogsForReport, compactReportMetadata, truncateWithEllipsis } from '../utils/reports/shiftReportDigest'
import { parseRetryAfter } from '../utils/retryAfter'
import { requireFileStore } from './backend/fileStore'
import { analyzeImageWithGemini, analyzeMultipleImagesWithGemini, extractGuardCardData } from './geminiService'
import { generateShiftReport } from './reports/shiftReportWriter'

/** The pauses between attempts, in seconds and without their random part; none is really waited. */
const pauses = vi.hoisted(() => [] as number[])
vi.spyOn(Math, 'random').mockReturnValue(0)
vi.mock('../utils/wait', () => ({
  wait: async (durationMs: number) => void pauses.push(Math.floor(durationMs / 1000)),
}))

const officer = await signIn('officer')
afterEach(() => pauses.splice(0))

/** Answers the AI function's requests in turn; the last answer is repeated. */
function answerAi(...answers: (Response | 'cut')[]): { bodies: Record<string, unknown>[] } {
  const bodies: Record<string, unknown>[] = []
  interceptRequests(({ url, body }) => {
    if (!url.pathname.endsWith('/gemini-api')) return undefined
    bodies.push(JSON.parse(String(body)))
    const answer = answers[Math.min(bodies.length, answers.length) - 1]
    return answer instanceof Response ? answer.clone() : answer
  })
  return { bodies }
}
const refuse = (status: number, body: unknown = { error: `refused ${status}` }, headers = {}) =>
  new Response(typeof body === 'string' ? body : JSON.stringify(body), { status, headers })
const log = (type: LogEntryType, index = 0, rest: Partial<LogEntry> = {}): LogEntry => ({
  id: `${type}${index}`,
  timestamp: 1_767_250_800_000 + index * 60_000,
  type,
  content: `${type} ${index}`,
  ...rest,
})

describe('describing photos', () => {
  it('works without a model, and sends a single photo as one', async () => {
    expect(await analyzeImageWithGemini('AAAA', 'image/jpeg', 'Broken lock')).toContain('Broken lock')
    const photo = { base64Image: 'AAAA', mimeType: 'image/jpeg' }
    const { bodies } = answerAi(Response.json({ text: '' }))
    expect(await analyzeMultipleImagesWithGemini([photo], '')).toBe('Analysis unavailable.')
    await analyzeMultipleImagesWithGemini([photo, photo], '')
    expect(bodies).toMatchObject([{ action: 'analyzeImage' }, { images: [{ index: 1 }, { index: 2 }] }])
    await expect(analyzeMultipleImagesWithGemini([], '')).rejects.toThrow('No images provided')
  })

  test.each<[string, (Response | 'cut')[], string | RegExp, number[]]>([
    [
      'a busy model',
      [refuse(429, {}, { 'Retry-After': '7' }), refuse(429), Response.json({ text: 'ok' })],
      'ok',
      [7, 2],
    ],
    ['a model that stays busy', [refuse(429)], 'refused 429', [1, 2, 4, 8]],
    ['a lost connection', ['cut'], 'Failed to fetch', [1, 2, 4, 8]],
    ['a refusal', [refuse(400, 'a plain text')], 'a plain text', []],
    ['an error page', [refuse(500, 'x'.repeat(300))], 'Server error: 500', []],
    ['an answer without its error', [refuse(404, { message: 'no' })], 'Server error: 404', []],
  ])('%s', async (_, answers, outcome, expectedPauses) => {
    answerAi(...answers)
    const result = await analyzeImageWithGemini('AAAA', 'image/jpeg', '').catch((error: Error) => error.message)
    expect(result).toMatch(outcome)
    expect(pauses).toEqual(expectedPauses)
  })

  test.each([
    ['7', 7000],
    [new Date(Date.now() - 60_000).toUTCString(), 0],
    ['soon', undefined],
  ])('Retry-After: %s', (header, delayMs) => {
    expect(parseRetryAfter(refuse(429, {}, { 'Retry-After': header }))).toBe(delayMs)
  })
})

describe('reading a guard card', () => {
  it('keeps the reading for the two stored pictures', async () => {
    const upload = (name: string, bytes: string) =>
      requireFileStore()
        .from('guard_cards')
        .upload(`${officer.id}/${name}.jpg`, new Blob([bytes], { type: 'image/jpeg' }))
    await Promise.all([upload('front_1', 'front'), upload('back_1', 'back')])
    const card = await extractGuardCardData(
      `data:image/jpeg;base64,${btoa('front')}`,
      `data:image/jpeg;base64,${btoa('back')}`,
      'Marcus Reed',
    )
    expect(card).toMatchObject({ valid: true, nameOnCard: 'Marcus Reed', type: 'UNARMED' })
    expect(
      await backend.sql('select front_path, valid from guard_card_readings where number = $1', [card.number]),
    ).toEqual([{ front_path: `${officer.id}/front_1.jpg`, valid: true }])
  })

  test.each<[string, (Response | 'cut')[], object, number[]]>([
    [
      'a strange answer',
      [Response.json({ type: 'armed', valid: 'true', expiration: 'soon' })],
      { type: 'UNARMED', valid: false, expiration: 0 },
      [],
    ],
    [
      'a model without a key',
      [refuse(500, { error: 'GEMINI_API_KEY is not set' })],
      { reason: 'AI service is not properly configured. Please contact support.' },
      [1, 2],
    ],
    ['a dead session', [refuse(401)], { valid: false, issues: ['All extraction attempts failed: refused 401'] }, []],
    [
      'a second try',
      ['cut', Response.json({ valid: true, cardNumber: '12', expiration: '2031-05-01' })],
      { valid: true, number: '12' },
      [1],
    ],
    ['a card without a date', [Response.json({ valid: true, expiration: '' })], { valid: false }, []],
  ])('%s', async (_, answers, expected, expectedPauses) => {
    answerAi(...answers)
    expect(await extractGuardCardData('a', 'b', 'Marcus Reed')).toMatchObject(expected)
    expect(pauses).toEqual(expectedPauses)
  })
})

describe('the shift report', () => {
  const logs = [
    log('SCAN', 0, { content: 'Verified Checkpoint: Dock', metadata: { checkpointId: 'c1' } }),
    log('INCIDENT', 1, { content: '[SAFETY] Wet\n## floor', metadata: { severity: 'HIGH', actionTaken: 'Cones set' } }),
    // What the phone told its officer is not the client's.
    log('SYSTEM', 2, { content: 'Check-In Failed', audience: 'officer' }),
  ]
  const write = () =>
    generateShiftReport(logs, 'Marcus Reed', officer.id, 's', 'x', [
      { id: 'c1', name: 'Dock' },
      { id: 'c2', name: 'Roof' },
    ])

  it('is written on the server without a model too, and no entry can add a section', async () => {
    const text = await write()
    expect(text.match(/^#+ .*/gm)).toEqual([
      '# Shift Report',
      '## Executive Summary',
      '## Incidents',
      '## Patrol Compliance',
      '## Recommendations',
      '## Timeline',
    ])
    expect(text).toContain('**Officer:** Marcus Reed')
    expect(text).toContain('- **Checkpoint:** Roof\n- Last scanned: never')
    expect(text).toContain('- Wet ## floor - General incident, high severity, reported at')
    expect(text).not.toContain('Check-In Failed')
  })

  it('says how many scans of a long night it leaves out, and no photo', async () => {
    const scan = { content: 'Verified Checkpoint: Dock', metadata: { checkpointId: 'c1' } }
    const night = [
      log('IMAGE', 0, { content: 'Ash tray smoulders' }),
      ...Array.from({ length: 200 }, (_, n) => log('SCAN', n + 1, scan)),
    ]
    const text = await generateShiftReport(night, 'Marcus Reed', officer.id, 's', 'x', [{ id: 'c1', name: 'Dock' }])
    expect(text).toMatch(/## Timeline\n- 21 earlier scans left out here.*\n- .*Ash tray smoulders/)
  })

  it('tells the day of the shift and the times at its site, also when written again from afar', async () => {
    const shift = await readRow(
      "select id from shifts where user_id = $1 and timezone = 'America/Los_Angeles' limit 1",
      [officer.id],
    )
    const start = Date.parse('2026-02-01T06:00:00Z')
    const end = start + 28_859_000
    const incident = log('INCIDENT', 0, { timestamp: start + 5 * 3_600_000 })
    const rewrite = () =>
      generateShiftReport([incident], 'Marcus Reed', officer.id, String(shift.id), 'x', [], [], start, end)
    const text = await rewrite()
    expect(text).toContain('Jan 31, 10:00 PM — Feb 1, 6:00 AM (8 h 00 min)')
    expect(text).toContain('reported at Feb 1, 3:00 AM.')
    answerAi(refuse(400))
    expect(await rewrite()).toContain(`**Date:** ${new Date(start).toLocaleDateString()}`)
  })

  it('does not call a night quiet in which a colleague at the site reported an incident', async () => {
    const { organizationId } = await findPerson('officer')
    const colleague = await findPerson('admin')
    const site = await readRow<{ id: string }>(
      "insert into sites (organization_id, name) values ($1, 'Two Gates') returning id",
      [organizationId],
    )
    const start = Date.now() - 3 * 3_600_000
    const own = await addShift({ id: officer.id, organizationId }, start, site.id)
    const theirs = await addShift({ id: colleague.id, organizationId }, start, site.id)
    await backend.sql(
      `insert into log_entries (user_id, shift_id, type, content, audience, "timestamp")
       values ($1, $2, 'INCIDENT', 'Break-in', 'both', now() - interval '1 hour')`,
      [colleague.id, theirs],
    )
    const text = await generateShiftReport([], 'Marcus Reed', officer.id, own, site.id, [], [], start, Date.now())
    expect(text).not.toContain('without incidents')
    expect(text).toContain('Colleagues on the same watch reported 1 incident')
  })

  it('is written for officers about themselves, for administrators about their agency', async () => {
    const ask = async (person: DemoPerson, guardId: string, shiftId?: unknown) => {
      const body = { action: 'generateShiftReport', guardId, shiftId, logs: [] }
      return (await postFunction('gemini-api', body, await signedInClient(person))).status
    }
    const [other] = await backend.sql<{ id: string }>("select id from profiles where email = 'admin@demo.test'")
    expect(await ask('officer', String(other?.id))).toBe(403)
    expect(await ask('admin', officer.id)).toBe(200)
    expect(await ask('otherAdmin', officer.id)).toBe(403)
    expect(await ask('admin', crypto.randomUUID())).toBe(200)
    // Who has changed to another agency since the shift.
    const [former, { organizationId }] = [await findPerson('otherOfficer'), await findPerson('officer')]
    const shift = await readRow(
      "insert into shifts (user_id, organization_id, start_time) values ($1, $2, now() - interval '9 days') returning id",
      [former.id, organizationId],
    )
    expect([await ask('admin', former.id), await ask('admin', former.id, shift.id)]).toEqual([403, 200])
  })

  test.each<[string, (Response | 'cut')[], string, number[]]>([
    ['three failures of the server', [refuse(503)], '# Shift Report (Locally Generated)', [1, 2, 4]],
    ['a refusal', [refuse(400)], '# Shift Report (Locally Generated)', [1, 2]],
    ['an empty answer', [Response.json({ text: ' ' }), Response.json({ text: '# AI' })], '# AI', []],
    ['a busy model', [refuse(429, {}, { 'Retry-After': '9' }), Response.json({ text: '# AI' })], '# AI', [9]],
  ])('%s', async (_, answers, firstLine, expectedPauses) => {
    answerAi(...answers)
    expect((await write()).split('\n')[0]).toBe(firstLine)
    expect(pauses).toEqual(expectedPauses)
  })

  it('is written on the device at once where there is no network', async () => {
    const isOnline = vi.spyOn(navigator, 'onLine', 'get').mockReturnValue(false)
    expect(await trackRequests(write)).toEqual([])
    isOnline.mockRestore()
  })

  it('tells the writer the important entries first', () => {
    const many = (type: LogEntryType, count: number) => Array.from({ length: count }, (_, index) => log(type, index))
    const count = (entries: LogEntry[]) =>
      [...groupBy(compactLogsForReport(entries), ({ type }) => type)]
        .map(([type, own]) => `${own.length} ${type}`)
        .sort()
    expect(count([...many('INCIDENT', 200), ...many('SCAN', 50)])).toEqual(['180 INCIDENT'])
    expect(count([...many('SYSTEM', 100), ...many('SCAN', 150)])).toEqual(['100 SYSTEM', '80 SCAN'])
    expect(count([...many('CHAT', 20), ...many('SCAN', 130)])).toEqual(['130 SCAN'])
    const statement = { ...log('OBSERVATION', 0), content: 'A van. '.repeat(100).trim() }
    expect(compactLogsForReport([statement])[0]?.content, 'whole for the insurer').toBe(statement.content)
    expect(truncateWithEllipsis(`${'x'.repeat(398)} yy`)).toBe(`${'x'.repeat(398)}…`)
    expect(truncateWithEllipsis(`${'x'.repeat(398)}🔥 y`), 'no half emoji').toBe(`${'x'.repeat(398)}…`)
    expect(compactReportMetadata({ locationVerification: {}, gpsAccuracy: 12, notes: null })).toEqual({
      gpsAccuracy: 12,
    })
    expect(compactReportMetadata({ verification: {} })).toBeUndefined()
    expect(
      compactReportMetadata({ action: 'PATROL_END' }),
      "or the end would count as the officer's sign",
    ).toBeDefined()
  })
})

describe('a server that never answers', () => {
  const { fetch } = globalThis
  let release: (() => void)[] = []

  /** Each silent request costs just the time that it may take. */
  function silence(path: string, limitMs: number): void {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    vi.stubGlobal('fetch', (...request: Parameters<typeof fetch>) => {
      if (!String(request[0]).endsWith(path)) return fetch(...request)
      setImmediate(() => vi.advanceTimersByTime(limitMs))
      return new Promise((_, fail) => release.push(() => fail(new TypeError('Failed to fetch'))))
    })
  }

  afterEach(() => {
    for (const end of release) end()
    release = []
    vi.useRealTimers()
    vi.stubGlobal('fetch', fetch)
  })

  it('costs a photo five requests of two minutes', async () => {
    silence('/gemini-api', 120_000)
    await expect(analyzeImageWithGemini('AAAA', 'image/jpeg', '')).rejects.toThrow('No answer before the timeout')
    expect(release).toHaveLength(5)
    expect(pauses).toEqual([1, 2, 4, 8])
  })

  it('does not keep a photo waiting for the session', async () => {
    silence('/auth/v1/user', 30_000)
    await expect(analyzeImageWithGemini('AAAA', 'image/jpeg', '')).rejects.toThrow('No answer before the timeout')
  })

  it('tells an officer to take the card again', async () => {
    silence('/gemini-api', 120_000)
    expect((await extractGuardCardData('a', 'b', '')).reason).toContain('The analysis timed out')
  })

  it.each(['/gemini-api', '/auth/v1/user'])('still gives a report after 35 seconds three times: %s', async (path) => {
    silence(path, 35_000)
    expect(await generateShiftReport([], 'Marcus Reed', officer.id, 's', 'x')).toContain('(Locally Generated)')
    expect(pauses).toEqual([1, 2])
  })
})
