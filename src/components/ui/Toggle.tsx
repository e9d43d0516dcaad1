import { classNames } from '../../utils/classNames'
import { useFieldLink } from './Field'

const SIZES = {
  sm: { track: 'h-6 w-10', thumb: 'size-4', on: 'translate-x-5' },
  md: { track: 'h-7 w-12', thumb: 'size-5', on: 'translate-x-6' },
  lg: { track: 'h-8 w-14', thumb: 'size-6', on: 'translate-x-7' },
}

interface ToggleProps {
  checked: boolean
  onChange: (isOn: boolean) => void
  label?: string
  ariaLabel?: string
  disabled?: boolean
  size?: keyof typeof SIZES
}

export function Toggle({ checked, onChange, label, ariaLabel, disabled = false, size = 'md' }: ToggleProps) {
  const { track, thumb, on } = SIZES[size]
  const { id } = useFieldLink()
  return (
    <button
      type="button"
      role="switch"
      id={id}
      aria-checked={checked}
      aria-label={ariaLabel ?? label}
      // Not `disabled`: most are so only while their change is saved, and would lose the keyboard's focus.
      aria-disabled={disabled}
      onClick={() => !disabled && onChange(!checked)}
      className={classNames(
        // The invisible frame makes the small track a target for a finger.
        'relative inline-flex shrink-0 touch-manipulation items-center rounded-full p-0.5 transition-colors duration-300 after:absolute after:-inset-2',
        'aria-disabled:cursor-not-allowed aria-disabled:opacity-50',
        track,
        checked ? 'bg-primary-strong' : 'bg-muted-foreground/70 dark:bg-muted-foreground/50',
      )}
    >
      <span className="sr-only">{ariaLabel ?? label ?? 'Toggle'}</span>
      <span
        aria-hidden
        className={classNames(
          'rounded-full bg-white shadow-sm transition-transform duration-300',
          thumb,
          checked && on,
        )}
      />
    </button>
  )
}
