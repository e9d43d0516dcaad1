import { expect, it } from 'vitest'
import { AUDIT_ACTION_GROUPS } from './auditTexts'

it('lets administrators look for removed people, ended patrols and approved hours', () => {
  const offered = AUDIT_ACTION_GROUPS.flatMap(({ actions }) => actions)
  expect(offered).toEqual(expect.arrayContaining(['user_deactivated', 'patrol_ended', 'record_changed']))
})
