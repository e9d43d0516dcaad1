import { NumberInput } from '../../ui/NumberInput'

interface NumberFieldProps {
  label: string
  value: number
  min: number
  max: number
  /** For a field that is left empty. */
  fallback: number
  onChange: (value: number) => void
}

/** A number that never leaves its range, whatever is typed. */
export function NumberField({ label, value, min, max, fallback, onChange }: NumberFieldProps) {
  return (
    <NumberInput
      aria-label={label}
      value={value}
      onChange={(typed) => onChange(Math.min(max, Math.max(min, Math.trunc(typed) || fallback)))}
      className="w-28 text-right font-mono"
    />
  )
}
