import type { ChangeEvent, ComponentProps } from 'react'
import { formatPhoneNumber } from '../../utils/formatters'
import { Input } from './Input'

interface PhoneInputProps extends Omit<ComponentProps<typeof Input>, 'type' | 'onChange'> {
  onType: (phone: string) => void
}

const MAX_DIGITS = 10

/** Writes a number in its usual form while it is typed. */
export function PhoneInput({ onType, ...others }: PhoneInputProps) {
  function type({ target, nativeEvent }: ChangeEvent<HTMLInputElement>) {
    const { value, selectionStart } = target
    const countDigits = (text: string) => text.replace(/\D/g, '').length
    const isInside = selectionStart !== null && selectionStart < value.length
    // The country code that follows decides about the form. Whoever corrects a full number by typing the right digit first has
    // one too many for a moment: the form would cut off the last.
    const isUnformatted = value === '+' || (isInside && countDigits(value) > MAX_DIGITS)
    const phone = isUnformatted ? value : formatPhoneNumber(value)
    if (phone !== value && isInside) {
      // Of a text that is written anew, browsers put the caret at the end, and with it the next digits.
      target.value = phone
      // The key that deletes forwards has to get past the signs between the digits.
      const isForward = (nativeEvent as InputEvent).inputType === 'deleteContentForward'
      const digits = `(\\D*\\d){0,${countDigits(value.slice(0, selectionStart))}}${isForward ? '\\D*' : ''}`
      const [before] = new RegExp(`^${digits}`).exec(phone) ?? ['']
      target.setSelectionRange(before.length, before.length)
    }
    onType(phone)
  }
  return <Input type="tel" {...others} onChange={type} />
}
