import { expect, test } from 'vitest'
import type { BackendContext } from '../context.ts'
import { chooseRedirect } from './redirects.ts'

const context = { settings: { APP_URL: 'https://app.example.com' } } as unknown as BackendContext

test.each([
  ['https://app.example.com/login?next=1', 'https://app.example.com/login?next=1'],
  ['http://localhost:5173/login', 'http://localhost:5173/login'],
  ['dad.iverarazororu.ror://callback', 'dad.iverarazororu.ror://callback'],
  ['dad.iverarazororu.ror://elsewhere', 'https://app.example.com/login'],
  ['https://app.example.com.evil.test/login', 'https://app.example.com/login'],
  ['https://localhost@evil.test/', 'https://app.example.com/login'],
  ['javascript:alert(1)', 'https://app.example.com/login'],
  [null, 'https://app.example.com/login'],
])('a sign-in asked to return to %s returns to %s', (wanted, expected) => {
  expect(chooseRedirect(context, wanted).href).toBe(expected)
})
