import { expect, test } from 'vitest'
import { evaluatePasswordStrength } from './passwordStrength'

test.each([
  ['Aa1!567', 'weak', 'Password must be at least 8 characters'],
  ['abcdefgh', 'weak', 'Include uppercase, lowercase, numbers and symbols'],
  ['abcdefg1', 'weak', 'Include uppercase, lowercase, numbers and symbols'],
  ['Abcdefg1', 'fair', 'Add numbers or symbols for stronger password'],
  ['abcdefghijk1', 'fair', 'Add numbers or symbols for stronger password'],
  ['Abcdefg1!', 'strong', 'Strong password'],
  // Neither foreign letters nor other symbols count for anything but the length.
  ['äÖüß_-+=', 'weak', 'Include uppercase, lowercase, numbers and symbols'],
  ['aäÖüß_-+=]1', 'weak', 'Include uppercase, lowercase, numbers and symbols'],
])('"%s" is %s', (password, strength, message) => {
  expect(evaluatePasswordStrength(password)).toEqual({ strength, message })
})
