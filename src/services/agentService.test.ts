import { afterEach, describe, expect, it, test, vi } from 'vitest'
import { backend, holdAnswers, interceptRequests, signedInClient, signIn } from '../testing/backend'
import { postFunction } from '../testing/functions'
import type { GuardAgentInput } from '../types/agent'
import {
  askAdminAgent,
  askGuardAgent,
  buildGuardAgentContext,
  buildOfflineAgentReply,
  fetchAdminChatHistory,
  getActiveConversationId,
} from './agentService'

const MINUTE = 60_000
const cutAssistants = (...names: string[]) =>
  interceptRequests(({ url }) => (names.some((name) => url.pathname.endsWith(name)) ? 'cut' : undefined))

afterEach(() => vi.restoreAllMocks())

const admin = await signIn('admin')

describe('the administrator’s assistant', () => {
  it('answers from the agency’s data and remembers the conversation', async () => {
    const conversation = crypto.randomUUID()
    const { response, mode } = await askAdminAgent('Who is on patrol?', conversation)
    expect(mode).toBe('primary')
    expect(response).toContain('Elena Torres')
    expect(response).not.toContain('Hours of the last')
    expect(await getActiveConversationId(admin.id)).toBe(conversation)
    const history = await fetchAdminChatHistory(admin.id, conversation)
    expect(history.map(({ role, content }) => [role, content])).toEqual([
      ['user', 'Who is on patrol?'],
      ['assistant', response],
    ])
    expect(
      await backend.sql('select distinct status from ai_tool_calls where conversation_id = $1', [conversation]),
    ).toEqual([{ status: 'success' }])
  })

  it('answers the same words anew, and has a stand-in', async () => {
    const ask = (query: string) => askAdminAgent(query, 'c')
    expect((await ask('Any incidents?')).response).not.toContain('Pipe burst')
    await backend.sql(`insert into log_entries (user_id, type, content, audience, metadata)
      select id, 'INCIDENT', 'Pipe burst ' || n, 'both', '{"reviewed": true}' from profiles, generate_series(1, 60) n
      where email = 'officer@demo.test'`)
    const { response } = await ask('Any incidents?')
    // The grave one before all that came later.
    expect(response).toMatch(/## Incidents.*\n- \*\*HIGH.*(\n- \*\*LOW.*)+Pipe burst.*, reviewed\)/)
    expect(response.match(/^- \*\*/gm)).toHaveLength(50)
    expect(response).toMatch(/and \d\d more/)

    cutAssistants('orchestrator')
    expect(await ask('Cards?')).toMatchObject({ mode: 'fallback' })
    cutAssistants('orchestrator', 'gemini-api')
    expect(await ask('Cards?')).toEqual({
      response: "I'm having trouble connecting to the AI core. Please try again in a moment.",
      mode: 'local',
    })
  })

  it('says when the limit of the day is reached', async () => {
    await backend.sql("update daily_usage set used = 1e6 where service = 'ai'")
    expect((await askAdminAgent('Cards?')).response).toContain("Today's limit of requests to the assistant is reached.")
    await backend.sql('delete from daily_usage')
  })

  it('counts the check-ins of the week, which some posts have alone', async () => {
    await backend.sql(`insert into log_entries (user_id, shift_id, type, content, audience, metadata)
      select user_id, id, 'SYSTEM', 'All quiet', 'both', '{"isManualCheckIn":true}' from shifts where end_time is null limit 1`)
    expect((await askAdminAgent('Trends in scans and check-ins?')).response).toMatch(/Check-ins: [1-9]/)
  })

  it('opens a long conversation at its end', async () => {
    const conversation = crypto.randomUUID()
    await backend.sql(
      `insert into admin_chat_history (user_id, conversation_id, role, content, created_at)
       select $1, $2, 'user', n::text, now() + make_interval(secs => n) from generate_series(1, 501) n`,
      [admin.id, conversation],
    )
    const history = await fetchAdminChatHistory(admin.id, conversation)
    expect([history.length, history[0]?.content, history.at(-1)?.content]).toEqual([500, '2', '501'])
    await backend.sql('delete from admin_chat_history where conversation_id = $1', [conversation])
  })

  it('names certificates that have expired, and checkpoints that nobody has scanned in time', async () => {
    const elena = "(select id from profiles where name = 'Elena Torres')"
    await backend.sql(`insert into certifications (user_id, title, expiration)
      values (${elena}, 'Dog Handling', now() - interval '3 days')`)
    await backend.sql(`update checkpoints set required_cadence_min = 1
      where site_id = (select site_id from guards where user_id = ${elena})`)
    expect((await askAdminAgent('Which certifications expire?')).response).toMatch(
      /Elena Torres\*\*, Dog Handling: has expired/,
    )
    expect((await askAdminAgent('List overdue checkpoints')).response).toMatch(
      /\*\* at Hillcrest Medical Campus: overdue by \d/,
    )
    await backend.sql(`update guards set updated_at = now() - interval '5 hours' where user_id = ${elena}`)
    expect((await askAdminAgent('List overdue checkpoints')).response, 'the phone may bring scans').toMatch(
      /at Hillcrest Medical Campus: overdue by \d.*, unless a phone without a line, last heard of at \d+:\d+ [AP]M, still brings a scan/,
    )
    await backend.sql(`update guards set shift_start_time = now() where user_id = ${elena}`)
    expect((await askAdminAgent('List overdue checkpoints')).response, 'at the beginning of a watch').not.toContain(
      'at Hillcrest Medical Campus: overdue',
    )
  })

  it('tells an operator of the own agency alone', async () => {
    await backend.sql(`update profiles set is_super_admin = true where id = $1`, [admin.id])
    await backend.sql(`insert into guards (user_id, status, site_name)
      select id, 'ON_PATROL', 'Foreign site' from profiles where email = 'officer@other.test'
      on conflict (user_id) do update set status = excluded.status, site_name = excluded.site_name`)
    const { response } = await askAdminAgent('Who is on duty?')
    expect(response).toContain('Elena Torres')
    expect(response).not.toContain('Foreign site')
    await backend.sql(`update profiles set is_super_admin = false where id = $1`, [admin.id])
  })

  it('knows the hours of a large agency, and no card of somebody who was removed', async () => {
    await backend.sql(
      "insert into auth.users (id, email) select gen_random_uuid(), n || '@large.test' from generate_series(1, 1000) n",
    )
    await backend.sql(
      `update profiles p set organization_id = a.organization_id, name = 'Member', is_active = p.email <> '1@large.test'
       from profiles a where a.id = $1 and p.email like '%@large.test'`,
      [admin.id],
    )
    await backend.sql(
      `insert into time_logs (user_id, date, start_time, end_time)
       select id, now(), now() - interval '1 hour', now() from profiles where name = 'Member'`,
    )
    await backend.sql(
      "insert into guard_cards (user_id, expiration) select id, now() from profiles where email = '1@large.test'",
    )
    expect((await askAdminAgent('How many hours were worked?')).response).toContain('**Member**: 1 h 00 min')
    const readCards = async () => (await askAdminAgent('Which cards expire?')).response
    expect(await readCards()).not.toContain('Member')
    await backend.sql(
      `insert into guard_cards (user_id, expiration, validation_status)
       select id, now() + interval '1 year', 'rejected' from profiles where email = '2@large.test'`,
    )
    expect(await readCards()).toContain('**Member**: was rejected')
  })

  it('serves administrators only, and nobody in another person’s name', async () => {
    const officer = await signedInClient('officer')
    const asked = { query: 'Hours?', context_type: 'admin' }
    expect((await postFunction('orchestrator', asked, officer)).body).toEqual({
      error: 'Only administrators may ask this.',
    })
    const claim = { action: 'askAdmin', query: 'Hours?', userId: crypto.randomUUID() }
    expect((await postFunction('gemini-api', claim, await signedInClient('admin'))).status).toBe(403)
  })
})

describe('the officer’s assistant', () => {
  const snapshot = (): GuardAgentInput => ({
    site: { name: 'Dock 4' },
    shift: { startTime: Date.now() - 75 * MINUTE },
    checkpoints: { total: 4, completed: 1 },
    checkIn: { minutesUntilDue: 15 },
  })

  it('answers a repeated question once, from the shift', async () => {
    const officer = await signIn('officer')
    const messageId = crypto.randomUUID()
    const ask = (input?: GuardAgentInput) =>
      askGuardAgent('Which checkpoints?', undefined, 1, officer.id, messageId, input)
    const first = await ask(snapshot())
    expect(first).toMatchObject({ mode: 'primary', response: expect.stringContaining('1 of 4') })
    expect(await ask()).toEqual(first)
    const rows = await backend.sql('select role from guard_chat_history where conversation_id = $1 order by seq', [
      `guard-${officer.id}-1`,
    ])
    expect(rows).toEqual([{ role: 'user' }, { role: 'assistant' }])
  })

  test.each([
    [
      `[SYSTEM: PATROL WALK SUMMARY REQUEST — DO NOT call any tools.]\n\nSummarize. Events:
3:41 PM: [SYSTEM] Patrol Walk Started at Dock 4\n3:42 PM: [SCAN] Verified Checkpoint: Main Gate
3:44 PM: [INCIDENT] [SAFETY] Wet floor`,
      'Patrol walk completed. 1 checkpoint scan: Main Gate. Incident at 3:44 PM: Wet floor.',
    ],
    [
      '[SYSTEM EVENT: INCIDENT REPORT] Officer: Marcus Reed Category: FIRE Severity: HIGH Details: "Smoke"',
      'Fire incident noted, high severity. **If anyone is in danger, call emergency services first.**',
    ],
    [
      '[SYSTEM EVENT: VISUAL DATA] Officer uploaded image\n\nIMAGE ANALYSIS RESULTS:\nA door.\n\nINSTRUCTION: You are',
      /^Received at [^.]+\. A door\.$/,
    ],
  ])('does the app’s own tasks from their facts, outside the conversation', async (task, answer) => {
    const officer = await signIn('officer')
    const { response } = await askGuardAgent(task, undefined, 2, officer.id)
    expect(response).toMatch(answer)
    expect(
      await backend.sql('select 1 from guard_chat_history where conversation_id = $1', [`guard-${officer.id}-2`]),
    ).toEqual([])
  })

  it('puts emergency services first, and nothing into a colleague’s conversation', async () => {
    const officer = await signedInClient('officer')
    const ask = (body: object) => postFunction('orchestrator', { context_type: 'officer', ...body }, officer)
    expect((await ask({ query: 'Somebody is bleeding' })).body.response).toContain('call emergency services first')
    expect((await ask({ query: 'Hello', conversation_id: `guard-${admin.id}-1` })).body).toEqual({
      error: 'This conversation belongs to somebody else.',
    })
  })

  test.each<[string, (input: GuardAgentInput) => GuardAgentInput, string]>([
    [
      'an hour and more',
      (input) => input,
      'At Dock 4 · 1h 15m into your shift · 1/4 checkpoints scanned · Check-in due in 15 minutes',
    ],
    [
      'less than an hour',
      (input) => ({ ...input, shift: { startTime: Date.now() - 45 * MINUTE }, checkIn: { minutesUntilDue: 16 } }),
      'At Dock 4 · 45 minutes into your shift · 1/4 checkpoints scanned',
    ],
    ['no checkpoints', ({ site }) => ({ site, checkIn: { isOverdue: true } }), 'At Dock 4'],
  ])('tells where things stand when nobody answers: %s', (_, change, status) => {
    const [line, , advice] = buildOfflineAgentReply(change(snapshot())).split('\n')
    expect(line?.replace(/^\[.*?\] /, '')).toBe(status)
    expect(advice).toBe("I'm having trouble connecting. Your logs are still being saved locally.")
  })

  it('does not keep the officer waiting on a silent connection', async () => {
    vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
    const release = holdAnswers('/orchestrator')
    const reply = askGuardAgent('Hello')
    await vi.advanceTimersByTimeAsync(45_000)
    vi.useRealTimers()
    expect(await reply).toMatchObject({ mode: 'local' })
    release()
  })

  it('hears of the last six entries, shortened', () => {
    const recentLogs = Array.from({ length: 10 }, (_, index) => ({
      type: 'CHAT' as const,
      timestamp: index,
      content: 'x'.repeat(177 + index),
    }))
    const { recentLogs: sent = [] } = buildGuardAgentContext({ recentLogs })
    expect(sent.map(({ timestamp }) => timestamp)).toEqual([4, 5, 6, 7, 8, 9])
    expect(sent[0]?.content).toBe(`${'x'.repeat(177)}...`)
    expect(buildGuardAgentContext(null)).toEqual({ available: false })
  })
})
