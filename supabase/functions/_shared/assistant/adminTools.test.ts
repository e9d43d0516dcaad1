import { expect, it } from 'vitest'
import { ADMIN_TOOLS, describeExpiry } from './adminTools.ts'
import { createAssistantClock } from './clock.ts'

it.each([
  ['2027-11-29', 'expires in 0 days (2027-11-29)'],
  ['2027-11-28', 'has expired (2027-11-28)'],
  ['2027-12-20', 'expires in 21 days (2027-12-20)'],
])('on the evening of November 29 in Oakland, a card until %s %s', (lastDay, told) => {
  const clock = createAssistantClock('America/Los_Angeles', Date.parse('2027-11-30T01:14Z'))
  expect(describeExpiry(`${lastDay}T00:00:00+00:00`, clock)).toBe(told)
})

it.each([
  ['Which checkpoints were missed last night?', 'recent_alerts'],
  ['Who was late on the rounds?', 'recent_alerts'],
  ['How many calls for help were there tonight, and who answered them?', 'recent_incidents'],
])('"%s" is answered from %s, among others', (question, name) => {
  expect(ADMIN_TOOLS.find((tool) => tool.name === name)?.about.test(question)).toBe(true)
})

it.each(['Can you help me find the expiring licenses?', 'Who is around?'])('"%s" asks for no alerts', (question) => {
  const fitting = ADMIN_TOOLS.filter(({ about }) => about.test(question)).map(({ name }) => name)
  expect(fitting.filter((name) => /alerts|incidents/.test(name))).toEqual([])
})
