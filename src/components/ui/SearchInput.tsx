import { Search, X } from 'lucide-react'
import { type ComponentProps, useRef } from 'react'
import { IconButton } from './Button'
import { Input } from './Input'

interface SearchInputProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange' | 'type'> {
  value: string
  onChange: (text: string) => void
}

/** A search text with a button that empties it. The placeholder also names it, unless a label is given. */
export function SearchInput({ value, onChange, placeholder = 'Search...', ...others }: SearchInputProps) {
  const field = useRef<HTMLInputElement>(null)

  function clear() {
    onChange('')
    field.current?.focus()
  }

  return (
    <Input
      ref={field}
      type="search"
      aria-label={placeholder}
      placeholder={placeholder}
      autoComplete="off"
      {...others}
      icon={Search}
      value={value}
      onChange={(event) => onChange(event.target.value)}
      trailing={value && <IconButton icon={X} label="Clear search" size="sm" onClick={clear} />}
    />
  )
}
