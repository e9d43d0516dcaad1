import { type ChangeEvent, type ComponentProps, useRef } from 'react'
import { formatPhoneNumber } from '../../utils/formatters'
import { Input } from './Input'

interface PhoneInputProps extends Omit<ComponentProps<typeof Input>, 'type' | 'onChange'> {
  onType: (phone: string) => void
}

/** The form would cut off the last digits, though another one was the mistake. */
const TOO_LONG = /^(?!1\d{10}$)\d{11}/
const FULL_LENGTH = 10

/** Writes a number in its usual form while it is typed. */
export function PhoneInput({ onType, ...others }: PhoneInputProps) {
  /** After a full number and a letter comes its extension, which is left out. */
  const hasExtension = useRef(false)
  function type({ target, nativeEvent }: ChangeEvent<HTMLInputElement>) {
    const { value, selectionStart } = target
    const readDigits = (text: string) => text.replace(/\D/g, '')
    const isInside = selectionStart !== null && selectionStart < value.length
    const digits = readDigits(value)
    hasExtension.current = digits.length >= FULL_LENGTH && (hasExtension.current || /[a-z#]/i.test(value))
    // The country code that follows decides about the form.
    const isUnformatted = value === '+' || (!hasExtension.current && TOO_LONG.test(digits))
    const phone = isUnformatted ? value : formatPhoneNumber(value)
    if (phone !== value && isInside) {
      // Of a text that is written anew, browsers put the caret at the end, and with it the next digits.
      target.value = phone
      // The key that deletes forwards has to get past the signs between the digits.
      const isForward = (nativeEvent as InputEvent).inputType === 'deleteContentForward'
      const start = `(\\D*\\d){0,${readDigits(value.slice(0, selectionStart)).length}}${isForward ? '\\D*' : ''}`
      const [before] = new RegExp(`^${start}`).exec(phone) ?? ['']
      target.setSelectionRange(before.length, before.length)
    }
    onType(phone)
  }
  return <Input type="tel" {...others} onChange={type} />
}
