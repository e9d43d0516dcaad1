import { act, cleanup, render, screen } from '@testing-library/react'
import { afterEach, expect, it, vi } from 'vitest'
import { MINUTE_MS } from '../../config/constants'
import { findOwnCall } from '../../services/adminAlertService'
import { IncidentSeverity, type LogEntry } from '../../types/log'
import { readTime } from '../../utils/clock'
import { OwnCallNotice } from './OwnCallNotice'

vi.mock('../../services/adminAlertService', () => ({ findOwnCall: vi.fn() }))

afterEach(() => {
  cleanup()
  vi.useRealTimers()
})

it.each([
  ['waits at the office, also when the line goes', true, [{ since: 1 }, 'no line'], true],
  ['left with the line', false, ['no line', 'no line'], true],
  ['was sent from the last watch', true, [{ since: 1 }, { since: 1 }], true, false],
  ['was answered before the line went, no more', false, [{ since: null }, 'no line'], false],
])('tells of a call that %s', async (_, isOld, answers, isTold, isOfThisWatch = true) => {
  vi.useFakeTimers()
  const start = readTime()
  const call = { id: 'call', type: 'INCIDENT', timestamp: start - 1, metadata: { severity: IncidentSeverity.CRITICAL } }
  for (const answer of answers) {
    if (typeof answer === 'string') vi.mocked(findOwnCall).mockRejectedValue(new TypeError('Failed to fetch'))
    else {
      const openSince = answer.since && start - 11 * MINUTE_MS
      vi.mocked(findOwnCall).mockResolvedValueOnce({
        openSince,
        answered: openSince ? null : { id: 'call', by: 'Dana' },
      })
    }
  }
  await act(
    async () => void render(<OwnCallNotice userId="me" logs={isOfThisWatch ? [call as unknown as LogEntry] : []} />),
  )
  const isShown = () => screen.queryByText('No answer to your call yet') !== null
  expect(isShown()).toBe(isOld)
  const isAnswered = answers.some((answer) => typeof answer !== 'string' && answer.since === null)
  expect(screen.queryByText('Dana has seen it.') !== null).toBe(isAnswered)
  await act(() => vi.advanceTimersByTimeAsync(11 * MINUTE_MS))
  expect(isShown()).toBe(isTold)
})

it('takes the answer to an earlier call for none to a new one', async () => {
  const call = { id: 'new', type: 'INCIDENT', timestamp: readTime(), metadata: { severity: IncidentSeverity.CRITICAL } }
  vi.mocked(findOwnCall).mockResolvedValue({ openSince: null, answered: { id: 'earlier', by: 'Dana' } })
  await act(async () => void render(<OwnCallNotice userId="me" logs={[call as unknown as LogEntry]} />))
  expect(screen.queryByText('Dana has seen it.')).toBeNull()
})
