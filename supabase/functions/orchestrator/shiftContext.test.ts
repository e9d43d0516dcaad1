import { expect, it } from 'vitest'
import type { Site } from '../../../src/types/site.ts'
import { buildGuardAgentContext } from '../../../src/utils/guardAgentContext.ts'
import { buildPatrolAgentContext } from '../../../src/utils/patrolAgentContext.ts'
import { createAssistantClock } from '../_shared/assistant/clock.ts'
import { answerFromShift, describeShift } from './shiftContext.ts'

it.each([
  ['behind a desk without rounds', [], false],
  ['who walks rounds', [{ id: 'gate', name: 'Gate' }], true],
])('tells an officer %s of check-ins: %s, %s', (_, checkpoints, isTold) => {
  const site = { id: 'lobby', name: 'Lobby', checkpoints } as unknown as Site
  const context = buildGuardAgentContext(buildPatrolAgentContext(site, [], Date.now() - 600_000, 'Omar'))
  const clock = createAssistantClock('America/Los_Angeles')
  for (const text of [answerFromShift('How am I doing?', context, clock), describeShift(context, clock)]) {
    expect(text).toContain('Your shift began')
    expect(/next check-in is due/.test(text)).toBe(isTold)
  }
})
