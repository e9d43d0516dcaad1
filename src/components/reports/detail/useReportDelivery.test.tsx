import { act, renderHook } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { ToastProvider } from '../../../providers/ToastProvider'
import { sendReportEmail } from '../../../services/resendService'
import type { ShiftReport } from '../../../types/shiftReport'
import { gatherShiftFacts } from '../../../utils/reports/shiftFacts'
import { useReportDelivery } from './useReportDelivery'

vi.mock('../../../services/resendService')
vi.mock('../../../services/clientService', () => ({ fetchClientEmailsForSite: async () => [] }))

it('mails what came after the report, an incident first among many scans, and how many photos there are', async () => {
  const at = (time: string) => Date.parse(`2026-03-01T${time}Z`)
  const record = (type: string, time: string, content: string, receivedAt = at('09:00')) => ({
    ...{ id: time, type, content, timestamp: at(time), receivedAt },
  })
  const scans = [1, 2, 3, 4, 5, 6].map((n) => record('SCAN', `02:0${n}`, `Gate ${n}`))
  const structuredData = gatherShiftFacts({
    shiftStartTime: at('00:00'),
    shiftEndTime: at('08:00'),
    reportedAt: at('08:00'),
    entries: [
      { ...record('INCIDENT', '01:00', '[NOISE] Dog', at('01:00')), laterNotes: 'Its owner came.' },
      ...scans,
      { ...record('INCIDENT', '03:00', 'Robbery'), metadata: { photos: ['a.jpg', 'b.jpg'], isUploadPending: true } },
    ],
    checkpoints: [],
    locationPingCount: 0,
  })
  const report = { id: 'r1', guardName: 'Bo', summary: 'The officer recorded 1 incident.' } as ShiftReport
  const details = { structuredData, media: [], isLoading: false }
  const { result } = renderHook(() => useReportDelivery(report, details, 'UTC'), { wrapper: ToastProvider })
  await act(async () => result.current.email.setRecipient('ann@client.test'))
  await act(() => result.current.email.run())
  const text = vi.mocked(sendReportEmail).mock.lastCall?.[0]
  expect(text?.replace(/\u202f/g, ' ')).toMatch(
    /^## Added After the Report\n- Came in Mar 1, 2026, 9:00 AM: Robbery \(3:00 AM\); Gate 1 .*; and 2 more\n\nThe officer recorded 1 incident\.\n\n- \*\*\[NOISE\] Dog\*\* Later notes: Its owner came\.\n\n\*\*Photos and videos:\*\* 2\. .* Some files are still on the officer's phone\.$/,
  )
})

it('mails how an incident ended also where the text has the same words of an earlier round', async () => {
  const at = (time: string) => Date.parse(`2026-03-01T${time}Z`)
  const structuredData = gatherShiftFacts({
    shiftStartTime: at('00:00'),
    shiftEndTime: at('08:00'),
    entries: [
      { id: '1', type: 'OBSERVATION', content: '[GENERAL] All clear', timestamp: at('02:00') },
      { id: '2', type: 'INCIDENT', content: 'Alarm in hall B', timestamp: at('07:50'), laterNotes: 'All clear' },
    ],
    checkpoints: [],
    locationPingCount: 0,
  })
  const summary = '## Observations\n- 2:00 AM: All clear\n\n## Incidents\n- Alarm in hall B'
  const report = { id: 'r1', guardName: 'Bo', summary } as ShiftReport
  const details = { structuredData, media: [], isLoading: false }
  const { result } = renderHook(() => useReportDelivery(report, details, 'UTC'), { wrapper: ToastProvider })
  await act(async () => result.current.email.setRecipient('ann@client.test'))
  await act(() => result.current.email.run())
  expect(vi.mocked(sendReportEmail).mock.lastCall?.[0]).toContain('**Alarm in hall B** Later notes: All clear')
})
