import type { ChangeEvent, ComponentProps } from 'react'
import { formatPhoneNumber } from '../../utils/formatters'
import { Input } from './Input'

interface PhoneInputProps extends Omit<ComponentProps<typeof Input>, 'type' | 'onChange'> {
  onType: (phone: string) => void
}

/** Writes a number in its usual form while it is typed. */
export function PhoneInput({ onType, ...others }: PhoneInputProps) {
  function type({ target, nativeEvent }: ChangeEvent<HTMLInputElement>) {
    const { value, selectionStart } = target
    // The country code that follows decides about the form.
    const phone = value === '+' ? '+' : formatPhoneNumber(value)
    if (phone !== value && selectionStart !== null && selectionStart < value.length) {
      // Of a text that is written anew, browsers put the caret at the end, and with it the next digits.
      target.value = phone
      const digitCount = value.slice(0, selectionStart).replace(/\D/g, '').length
      // The key that deletes forwards has to get past the signs between the digits.
      const isForward = (nativeEvent as InputEvent).inputType === 'deleteContentForward'
      const [before] = new RegExp(`^(\\D*\\d){0,${digitCount}}${isForward ? '\\D*' : ''}`).exec(phone) ?? ['']
      target.setSelectionRange(before.length, before.length)
    }
    onType(phone)
  }
  return <Input type="tel" {...others} onChange={type} />
}
