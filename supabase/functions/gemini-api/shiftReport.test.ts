// @vitest-environment node
import { expect, test, vi } from 'vitest'
import { backend, interceptRequests, signedInClient } from '../../../src/testing/backend'
import type { LogEntry } from '../../../src/types/log'
import { gatherShiftFacts } from '../../../src/utils/reports/shiftFacts.ts'
import { compactLogsForReport } from '../../../src/utils/reports/shiftReportDigest.ts'
import { requireCaller } from '../_shared/caller.ts'
import { writeShiftReport } from './shiftReport.ts'

test('the model reads an incident to its end, and all that was done', async () => {
  const settings: Record<string, string> = {
    SUPABASE_URL: backend.url,
    SUPABASE_ANON_KEY: backend.anonKey,
    SUPABASE_SERVICE_ROLE_KEY: backend.serviceKey,
    GEMINI_API_KEY: 'key',
  }
  vi.stubGlobal('Deno', { env: { get: (name: string) => settings[name] } })
  const officer = await signedInClient('officer')
  const token = (await officer.auth.getSession()).data.session?.access_token
  const caller = await requireCaller(new Request(backend.url, { headers: { authorization: `Bearer ${token}` } }))
  let prompt = ''
  interceptRequests(({ url, body }) => {
    if (!url.host.startsWith('generativelanguage')) return undefined
    prompt = JSON.parse(String(body)).contents[0].parts[0].text
    return Response.json({ candidates: [{ content: { parts: [{ text: '# Report' }] } }] })
  })

  const description = `${'Two men climb over the rear fence and try the doors of parked trucks. '.repeat(8)}One is hurt.`
  const actionTaken = `${'Called the police and waited for them at the gate. '.repeat(4)}Case number 27-0114.`
  const timestamp = Date.parse('2027-01-05T09:00Z')
  const metadata = { category: 'SECURITY', severity: 'HIGH', description, actionTaken }
  const entries = [{ id: '1', timestamp, type: 'INCIDENT', content: `[SECURITY] ${description}`, metadata } as LogEntry]
  const [shiftStartTime, shiftEndTime] = [timestamp - 3_600_000, timestamp + 3_600_000]
  const facts = gatherShiftFacts({ shiftStartTime, shiftEndTime, entries, checkpoints: [], locationPingCount: 0 })
  await writeShiftReport({ guardId: caller.id, logs: compactLogsForReport(entries), facts }, caller)
  expect(prompt).toContain('One is hurt.')
  expect(prompt).toContain('Case number 27-0114.')
})
