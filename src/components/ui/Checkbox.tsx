import { Check } from 'lucide-react'

interface CheckboxProps {
  label: string
  checked: boolean
  onChange: (isChecked: boolean) => void
}

/** What somebody agrees to or picks; a setting that holds at once is a `Toggle`. The words are part of its target. */
export function Checkbox({ label, checked, onChange }: CheckboxProps) {
  return (
    <label className="flex min-h-11 cursor-pointer items-center gap-3 text-sm select-none">
      <span className="relative grid shrink-0 place-items-center">
        <input
          type="checkbox"
          checked={checked}
          onChange={({ target }) => onChange(target.checked)}
          className="peer size-6 cursor-pointer appearance-none rounded-md border border-border-strong bg-field transition-colors checked:border-primary-strong checked:bg-primary-strong"
        />
        <Check
          aria-hidden
          strokeWidth={3}
          className="pointer-events-none absolute size-4 text-white opacity-0 peer-checked:opacity-100"
        />
      </span>
      {label}
    </label>
  )
}
