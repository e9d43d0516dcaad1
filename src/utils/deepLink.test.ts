import { expect, test } from 'vitest'
import { getSignInCode, withoutSecrets } from './deepLink'

const CALLBACK = 'dad.iverarazororu.ror://callback'

test.each([
  [`${CALLBACK}?code=abc`, 'abc'],
  [`${CALLBACK}/?code=abc&state=1`, 'abc'],
  [`${CALLBACK}#code=abc`, null],
  [`${CALLBACK}#access_token=a&refresh_token=b`, null],
  ['dad.iverarazororu.ror://elsewhere?code=abc', null],
  ['https://evil.test/callback?code=abc', null],
  [CALLBACK, null],
])('the code of %s is %s', (link, code) => {
  expect(getSignInCode(link)).toBe(code)
})

test('a logged link shows neither query nor fragment', () => {
  expect(withoutSecrets(`${CALLBACK}?code=abc#x`)).toBe(CALLBACK)
})
