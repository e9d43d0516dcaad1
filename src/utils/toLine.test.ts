import { expect, test } from 'vitest'
import { splitBoldRuns } from '../../supabase/functions/_shared/reportText'
import { dropTag } from './toLine'

test('what an officer quotes with asterisks keeps them', () => {
  const quote = 'He shouted "f**k you" and threw s**t at me. Card **** 1234.'
  const runs = splitBoldRuns(dropTag(`[GENERAL] ${quote}`))
  expect(runs.map(({ text }) => text.replaceAll('\u200B', '')).join('')).toBe(quote)
  expect(runs.some(({ isBold }) => isBold)).toBe(false)
})
