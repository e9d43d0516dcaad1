import { useState } from 'react'
import { Input } from '../../ui/Input'

interface NumberFieldProps {
  label: string
  value: number
  min: number
  max: number
  /** For a field that is left empty. */
  fallback: number
  onChange: (value: number) => void
}

/** Holds what is typed while it has the focus; the value itself never leaves its range. */
export function NumberField({ label, value, min, max, fallback, onChange }: NumberFieldProps) {
  const [typed, setTyped] = useState<string | null>(null)
  return (
    <Input
      aria-label={label}
      inputMode="numeric"
      value={typed ?? String(value)}
      onChange={({ target }) => {
        setTyped(target.value)
        const number = Number.parseInt(target.value, 10) || fallback
        onChange(Math.min(max, Math.max(min, number)))
      }}
      onBlur={() => setTyped(null)}
      className="w-28 text-right font-mono"
    />
  )
}
