import { beforeEach, expect, it } from 'vitest'
import { parseStoredUser, readObfuscatedItem, writeObfuscatedItem } from './obfuscatedStorage'

const user = { id: 'u1', name: 'José', email: '', role: 'GUARD' }

beforeEach(() => localStorage.clear())

it('hides a user record and reads it back', () => {
  writeObfuscatedItem('user', JSON.stringify(user))
  expect(localStorage.getItem('user')).toMatch(/^ob1:[A-Za-z0-9+/]+=*$/)
  expect(parseStoredUser(readObfuscatedItem('user'))).toEqual(user)
})

it('no longer accepts the record once the device key is gone', () => {
  writeObfuscatedItem('user', JSON.stringify(user))
  localStorage.removeItem('tq_km')
  expect(parseStoredUser(readObfuscatedItem('user'))).toBeNull()
})

it.each([
  ['an empty text', '', 'ob1:'],
  ['a name that does not fit into bytes', 'Łukasz', 'Łukasz'],
])('keeps %s', (_, text, stored) => {
  writeObfuscatedItem('item', text)
  expect(localStorage.getItem('item')).toBe(stored)
  expect(readObfuscatedItem('item')).toBe(text)
})

it.each([
  ['plain text', 'plain text'],
  ['enc:abc', null],
  ['ob1:%%%', null],
])('reads the stored "%s" as %s', (stored, text) => {
  localStorage.setItem('item', stored)
  expect(readObfuscatedItem('item')).toBe(text)
})

it.each([{ role: 'guard' }, { id: '' }, { email: undefined }])('rejects a user with %o', (fault) => {
  expect(parseStoredUser(JSON.stringify({ ...user, ...fault }))).toBeNull()
})
