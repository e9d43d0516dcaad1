import { expect, test } from 'vitest'
import { clean, isPrintable } from './pdfParts.ts'

test.each([
  ['Zoë Łukasiewicz, Nguyễn, Владимир, Αθήνα: 5 µm² → № 3 ™ 🚨', true],
  ['محمد', false],
  ['Gate 北門', false],
  ['ประตู', false],
])('knows whether the font can write %s', (text, isKnown) => {
  expect(isPrintable(text)).toBe(isKnown)
})

test('leaves no signs that the font lacks', () => {
  expect(clean('Ṣeun Adébáyọ̀, Zoë Ǎkesson')).toBe('Seun Adébáyọ̀, Zoë Akesson')
  expect(clean('Ali\u02BBi Cafe\u0301 → Dock ☑ 5 ≥ 3 © 👍🏽')).toBe('Ali‘i Café > Dock  5 ≥ 3 ©')
  expect(['👍✅', ' '].map((text) => clean(text))).toEqual(['(emoji)', ''])
})
