import { type ComponentProps, useState } from 'react'
import { Input } from './Input'

interface NumberInputProps extends Omit<ComponentProps<typeof Input>, 'value' | 'onChange' | 'type'> {
  value: number
  /** Gets every number typed, 0 for an empty field; whoever holds the value keeps it within its limits. */
  onChange: (typed: number) => void
}

/** Shows what is typed as long as somebody types, and the value that came of it afterwards. */
export function NumberInput({ value, onChange, onBlur, ...others }: NumberInputProps) {
  const [typed, setTyped] = useState<string | null>(null)
  return (
    <Input
      type="number"
      inputMode="numeric"
      {...others}
      value={typed ?? value}
      // Whoever scrolls on with the pointer over the field would count it up or down.
      onWheel={({ currentTarget }) => currentTarget.blur()}
      onChange={({ target }) => {
        setTyped(target.value)
        onChange(Number(target.value))
      }}
      onBlur={(event) => {
        setTyped(null)
        onBlur?.(event)
      }}
    />
  )
}
