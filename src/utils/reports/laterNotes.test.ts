import { expect, it } from 'vitest'
import { tellLaterNotes } from './laterNotes'

it('tells no notes again that the text has in one line', () => {
  const actionTaken = 'Called the owner\nLater notes: She came.\nThe "f**k" on the wall is gone.'
  const text = 'Action taken: Called the owner Later notes: She came. The "f*\u200B*k" on the wall is gone.'
  expect(tellLaterNotes(text, [{ description: 'Graffiti', actionTaken }])).toBe('')
})
