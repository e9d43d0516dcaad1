import type { ChangeEvent, ComponentProps } from 'react'
import { formatPhoneNumber } from '../../utils/formatters'
import { Input } from './Input'

interface PhoneInputProps extends Omit<ComponentProps<typeof Input>, 'type' | 'onChange'> {
  onType: (phone: string) => void
}

/** With a digit put between the others: the form would cut off the last, though another one was the mistake. */
const TOO_LONG = /^[02-9]\d{10}$/

/** Writes a number in its usual form while it is typed. */
export function PhoneInput({ onType, ...others }: PhoneInputProps) {
  function type({ target, nativeEvent }: ChangeEvent<HTMLInputElement>) {
    const { value, selectionStart } = target
    const readDigits = (text: string) => text.replace(/\D/g, '')
    const isInside = selectionStart !== null && selectionStart < value.length
    // The country code that follows decides about the form.
    const isUnformatted = value === '+' || (isInside && TOO_LONG.test(readDigits(value)))
    const phone = isUnformatted ? value : formatPhoneNumber(value)
    if (phone !== value && isInside) {
      // Of a text that is written anew, browsers put the caret at the end, and with it the next digits.
      target.value = phone
      // The key that deletes forwards has to get past the signs between the digits.
      const isForward = (nativeEvent as InputEvent).inputType === 'deleteContentForward'
      const digits = `(\\D*\\d){0,${readDigits(value.slice(0, selectionStart)).length}}${isForward ? '\\D*' : ''}`
      const [before] = new RegExp(`^${digits}`).exec(phone) ?? ['']
      target.setSelectionRange(before.length, before.length)
    }
    onType(phone)
  }
  return <Input type="tel" {...others} onChange={type} />
}
