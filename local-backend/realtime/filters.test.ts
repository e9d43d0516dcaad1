import { expect, it } from 'vitest'
import { parseFilter } from './filters.ts'

const row = { name: 'Gate "B", north', level: 9, isOpen: true, seen: '2026-03-01T08:00:00.5+00:00', site: null }
const columns = Object.keys(row).map((name) => ({ name }))

it.each([
  ['isOpen=eq.true', true],
  ['name=neq.Gate', true],
  ['name=eq."Gate \\"B\\", north"', true],
  ['level=gt.10', false],
  ['level=gte.9', true],
  ['level=lt.10', true],
  ['level=lte.8.5', false],
  ['seen=gt.2026-03-01T08:00:00Z', true],
  ['level=in.(8,9)', true],
  ['name=in.("Gate \\"B\\", north",x)', true],
  ['name=in.(Gate,north)', false],
  ['site=eq.null', false],
  ['site=neq.x', false],
])('%s: %s', (filter, isMatch) => {
  expect(parseFilter(filter, columns)(row)).toBe(isMatch)
})

it.each(['level', 'level=near.5', 'level=in.5', 'height=eq.5'])('refuses %s', (filter) => {
  expect(() => parseFilter(filter, columns)).toThrow(filter.split(/[.=]/)[0])
})
