import type { ChangeEvent, ComponentProps } from 'react'
import { formatPhoneNumber } from '../../utils/formatters'
import { Input } from './Input'

interface PhoneInputProps extends Omit<ComponentProps<typeof Input>, 'type' | 'onChange'> {
  onType: (phone: string) => void
}

/** Writes a number in its usual form while it is typed. */
export function PhoneInput({ onType, ...others }: PhoneInputProps) {
  function type({ target }: ChangeEvent<HTMLInputElement>) {
    const { value, selectionStart } = target
    // The country code that follows decides about the form.
    const phone = value === '+' ? '+' : formatPhoneNumber(value)
    if (phone !== value && selectionStart !== null && selectionStart < value.length) {
      // Of a text that is written anew, browsers put the caret at the end, and with it the next digits.
      target.value = phone
      const countDigits = (text: string) => text.replace(/\D/g, '').length
      // The form has no place for the country's 1.
      const droppedCount = value.startsWith('+') ? 1 : 0
      const caret = findCaret(phone, countDigits(value.slice(0, selectionStart)) - droppedCount)
      target.setSelectionRange(caret, caret)
    }
    onType(phone)
  }
  return <Input type="tel" {...others} onChange={type} />
}

/** The place behind so many digits. */
function findCaret(phone: string, digitCount: number): number {
  if (digitCount <= 0) return 0
  const [before = ''] = new RegExp(`^(\\D*\\d){${digitCount}}`).exec(phone) ?? [phone]
  return before.length
}
