import { expect, it } from 'vitest'
import {
  isValidEmail,
  sanitizeText,
  validateOptionalEmail,
  validateOptionalText,
  validatePassword,
  validateRequiredEmail,
  validateRequiredPhone,
  validateRequiredText,
} from './validation'

it.each([
  ['text of the full length', () => validateRequiredText(` ${'a'.repeat(200)} `, 'Site name'), 'a'.repeat(200)],
  ['blanks where text is optional', () => validateOptionalText('  ', 'Address'), undefined],
  ['an address in capitals', () => validateRequiredEmail(' Ann.Lee@Post.Example '), 'ann.lee@post.example'],
  ['no address where it is optional', () => validateOptionalEmail(null), undefined],
  ['a phone number as written', () => validateRequiredPhone('+1 (555) 999-8888'), '+1 (555) 999-8888'],
])('accepts %s', (_, validate, cleaned) => {
  expect(validate()).toBe(cleaned)
})

it.each([
  ['blanks', () => validateRequiredText('   ', 'Site name'), 'Site name is required'],
  ['long text', () => validateRequiredText('a'.repeat(201), 'Site name'), 'Site name must be 200 characters or less'],
  ['a number', () => validateOptionalText(5, 'Address'), 'Address must be a string'],
  ['two at signs', () => validateRequiredEmail('a@b@c.de'), 'Email is not a valid email address'],
  ['a blank inside', () => validateRequiredEmail('a b@c.de'), 'Email is not a valid email address'],
  ['a leading dot', () => validateRequiredEmail('a@.de'), 'Email is not a valid email address'],
  ['six digits', () => validateRequiredPhone('555123'), 'Phone is not a valid phone number'],
  ['a plus inside', () => validateRequiredPhone('555+1234567'), 'Phone is not a valid phone number'],
])('refuses %s', (_, validate, message) => {
  expect(validate).toThrow(expect.objectContaining({ name: 'ValidationError', message }))
})

it.each([
  ['a@b.c', true],
  ['a@.c', false],
  [`${' '.repeat(250)}a@b.cd`, false],
  [undefined, false],
])('judges the address "%s" as %s', (address, expected) => {
  expect(isValidEmail(address)).toBe(expected)
})

it.each([
  ['', 'Password is required'],
  ['1234567', 'Password must be at least 8 characters'],
  ['12345678', null],
  ['a'.repeat(128), null],
  ['a'.repeat(129), 'Password is too long'],
])('judges the password "%s"', (password, verdict) => {
  expect(validatePassword(password)).toBe(verdict)
})

it('trims before it cuts', () => {
  expect(sanitizeText('  abcdef', 3)).toBe('abc')
})
