import { expect, it } from 'vitest'
import { buildCsv } from './csv'

it.each([
  ['=1+1', `"'=1+1"`],
  ['+1 555', `"'+1 555"`],
  ['-1+1', `"'-1+1"`],
  ['-0.5', '"-0.5"'],
  ['@SUM(A1)', `"'@SUM(A1)"`],
  ['\t=1', `"'\t=1"`],
  ['\r=1', `"'\r=1"`],
  ['","=1+1', '""",""=1+1"'],
  ['a=1', '"a=1"'],
  [null, '""'],
])('writes %j as no spreadsheet runs it', (value, field) => {
  expect(buildCsv(['Name'], [[value]])).toBe(`Name\n${field}`)
})
