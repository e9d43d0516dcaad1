import type { ComponentProps } from 'react'
import { formatPhoneNumber } from '../../utils/formatters'
import { Input } from './Input'

interface PhoneInputProps extends Omit<ComponentProps<typeof Input>, 'type' | 'onChange'> {
  onType: (phone: string) => void
}

/** Writes a number in its usual form while it is typed. */
export function PhoneInput({ onType, ...others }: PhoneInputProps) {
  return (
    <Input
      type="tel"
      {...others}
      // The country code that follows decides about the form.
      onChange={({ target }) => onType(target.value === '+' ? '+' : formatPhoneNumber(target.value))}
    />
  )
}
