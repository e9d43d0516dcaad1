// @vitest-environment node
import { beforeEach, expect, test, vi } from 'vitest'
import { backend, interceptRequests, signedInClient } from '../../../src/testing/backend'
import type { LogEntry } from '../../../src/types/log'
import { gatherShiftFacts, type ShiftCheckpoint } from '../../../src/utils/reports/shiftFacts.ts'
import { compactLogsForReport } from '../../../src/utils/reports/shiftReportDigest.ts'
import { type Caller, requireCaller } from '../_shared/caller.ts'
import { writeShiftReport } from './shiftReport.ts'

const REPORT = '# Shift Report\n\n## Executive Summary\nA calm night.'
const at = (time: string) => Date.parse(`2027-01-05T${time}Z`)

let caller: Caller

beforeEach(async () => {
  const settings: Record<string, string> = {
    SUPABASE_URL: backend.url,
    SUPABASE_ANON_KEY: backend.anonKey,
    SUPABASE_SERVICE_ROLE_KEY: backend.serviceKey,
    GEMINI_API_KEY: 'key',
  }
  vi.stubGlobal('Deno', { env: { get: (name: string) => settings[name] } })
  const officer = await signedInClient('officer')
  const token = (await officer.auth.getSession()).data.session?.access_token
  caller = await requireCaller(new Request(backend.url, { headers: { authorization: `Bearer ${token}` } }))
})

/** Has a watch from 8 to 16 o'clock told by a model that gives this answer. */
async function report(entries: LogEntry[], answer = REPORT, checkpoints: ShiftCheckpoint[] = []) {
  let prompt = ''
  interceptRequests(({ url, body }) => {
    if (!url.host.startsWith('generativelanguage')) return undefined
    prompt = JSON.parse(String(body)).contents[0].parts[0].text
    return Response.json({ candidates: [{ content: { parts: [{ text: answer }] } }] })
  })
  const times = { shiftStartTime: at('08:00'), shiftEndTime: at('16:00') }
  const facts = gatherShiftFacts({ ...times, entries, checkpoints, locationPingCount: 0 })
  const text = await writeShiftReport({ guardId: caller.id, logs: compactLogsForReport(entries), facts }, caller)
  return { prompt, text }
}

test('the model reads an incident to its end, and all that was done', async () => {
  const description = `${'Two men climb over the rear fence and try the doors of parked trucks. '.repeat(8)}One is hurt.`
  const actionTaken = `${'Called the police and waited for them at the gate. '.repeat(4)}Case number 27-0114.`
  const metadata = { category: 'SECURITY', severity: 'HIGH', description, actionTaken }
  const content = `[SECURITY] ${description}`
  const { prompt } = await report([{ id: '1', timestamp: at('09:00'), type: 'INCIDENT', content, metadata }])
  expect(prompt).toContain('One is hurt.')
  expect(prompt).toContain('Case number 27-0114.')
})

test('the model knows that rounds were left out, and since when nothing was recorded', async () => {
  const metadata = { checkpointId: 'gate', checkpointName: 'Gate' }
  const content = 'Verified Checkpoint: Gate'
  const scan: LogEntry = { id: '1', timestamp: at('09:00'), type: 'SCAN', content, metadata }
  const { prompt } = await report([scan], REPORT, [{ id: 'gate', name: 'Gate', requiredCadenceMin: 60 }])
  expect(prompt).toContain('Longest time without a scan in this shift: 7h')
  expect(prompt).toContain('Nothing was recorded after 9:00 AM')
})

test.each([
  ['a fence', `\`\`\`markdown\n${REPORT}\n\`\`\``],
  ['a preface', `Here is the end-of-shift report:\n\n${REPORT}`],
  ['both, and a question', `Sure!\n\`\`\`\n${REPORT}\n\`\`\`\nDo you need anything else?`],
])('of an answer with %s, the report alone is kept', async (_, answer) => {
  expect((await report([], answer)).text).toBe(REPORT)
})

test.each(["I'm sorry, but I can't help with that.", '# Informe de turno\n\n## Resumen\nUna noche tranquila.'])(
  'an answer that is no report gives way to the plain one: %s',
  async (answer) => {
    const { text } = await report([], answer)
    expect(text).toContain('## Executive Summary\n**Officer:**')
    expect(text).not.toContain(answer)
  },
)
