/*
 * Pins down how a phone number looks at each stage of typing, and which AI replies count as empty
 * talk. Both tables call pure functions, so the rows need no setup and no order.
 */
import { expect, it } from 'vitest'
import { formatPhoneNumber, isContentFreeAiMessage } from './formatters'

// A leading 1 is dropped only after a plus or with more than ten digits, so "1555" keeps it. An
// eleventh digit of a local number is cut off.
it.each([
  ['', ''],
  ['+', ''],
  ['55', '(55'],
  ['1555', '(155) 5'],
  ['555123', '(555) 123'],
  ['5551234567', '(555) 123-4567'],
  ['+15551234567', '(555) 123-4567'],
  ['15551234567', '(555) 123-4567'],
  ['(555) 123-45678', '(555) 123-4567'],
  ['+52 664 123 4567', '+52 664 123 4567'],
])('formats "%s" as "%s"', (typed, formatted) => {
  expect(formatPhoneNumber(typed)).toBe(formatted)
})

// "Acknowledged. Awaiting" matches whatever follows, whereas "Awaiting instructions" must end
// there, so naming a dispatcher makes it count.
it.each([
  ['AI: Standing by.', true],
  ['[10:42 PM] Awaiting further instructions', true],
  ['Ready and awaiting instructions.', true],
  ['no further  instructions provided', true],
  ['Acknowledged. Awaiting your next report', true],
  ['Roger awaiting orders', true],
  ['Shift check out successful.', true],
  ['Shift checked out .', true],
  ['[object Object]', true],
  [' ', true],
  ['Awaiting instructions from dispatcher Lee', false],
  ['Acknowledged, gate 4 is locked.', false],
  ['Shift ended early because of the storm', false],
])('"%s" says nothing: %s', (reply, isContentFree) => {
  expect(isContentFreeAiMessage(reply)).toBe(isContentFree)
})
