import { expect, it } from 'vitest'
import { buildWalkQuestion } from '../../../src/utils/walkQuestion.ts'
import { createAssistantClock } from '../_shared/assistant/clock.ts'
import { answerAppTask } from './appTasks.ts'

const summarize = (type: 'SYSTEM' | 'INCIDENT' | 'OBSERVATION' | 'SCAN', content: string) => {
  const entry = { id: 'a', timestamp: new Date(2026, 2, 2, 9).getTime(), type, content }
  return answerAppTask(buildWalkQuestion([entry]), createAssistantClock('UTC'))
}

it('tells a walk whole: what was noted with a check-in, and every line of an entry', () => {
  expect(summarize('SYSTEM', 'Manual Location Check-In\nNotes: Back door forced')).toBe(
    'Patrol walk completed. Check-in at 9:00:00 AM: Back door forced.',
  )
  expect(summarize('OBSERVATION', 'Two cars in the yard.\nOne has no plates')).toBe(
    'Patrol walk completed. Observation at 9:00:00 AM: Two cars in the yard. One has no plates.',
  )
  expect(summarize('SYSTEM', 'Manual Location Check-In')).toBe('Patrol walk completed. Nothing special to report.')
})
