import { useId } from 'react'
import { classNames } from '../../utils/classNames'
import type { Icon } from './icon'

const TONES = {
  primary: 'has-checked:border-primary has-checked:bg-primary/10 has-checked:text-primary',
  success: 'has-checked:border-success has-checked:bg-success/10 has-checked:text-success',
  warning: 'has-checked:border-warning has-checked:bg-warning/10 has-checked:text-warning',
  orange: 'has-checked:border-orange has-checked:bg-orange/10 has-checked:text-orange',
  destructive: 'has-checked:border-destructive has-checked:bg-destructive/10 has-checked:text-destructive',
}
const FILLS = {
  primary:
    'has-checked:bg-primary-strong has-checked:text-white dark:has-checked:bg-primary dark:has-checked:text-primary-foreground',
  success: 'has-checked:bg-success has-checked:text-primary-foreground',
  warning: 'has-checked:bg-warning has-checked:text-primary-foreground',
  orange: 'has-checked:bg-orange has-checked:text-primary-foreground',
  destructive: 'has-checked:bg-destructive-strong has-checked:text-white',
}
const COLUMNS = { 1: 'grid-cols-1', 2: 'grid-cols-2 enlarged:grid-cols-1', 3: 'grid-cols-3', 4: 'grid-cols-4' }

/** "MAINTENANCE" finds room in a third of a small phone. */
const SHORT_WORD = 'text-label max-sm:text-2xs max-sm:font-bold max-sm:tracking-normal'

export interface Choice<Value extends string> {
  value: Value
  label: string
  icon?: Icon
  description?: string
  tone?: keyof typeof TONES
  disabled?: boolean
}

interface ChoiceGridProps<Value extends string> {
  label: string
  options: Choice<Value>[]
  /** Nothing is chosen while it is null. */
  value: Value | null
  onChange: (value: Value) => void
  /** Tiles lie in a grid; "segments" are one row, in which those with a tone of their own are filled when chosen. */
  variant?: 'tiles' | 'segments'
  columns?: keyof typeof COLUMNS
}

/** One of a few, all in sight: quicker under a thumb than a list that must be opened. */
export function ChoiceGrid<Value extends string>({
  label,
  options,
  value,
  onChange,
  variant = 'tiles',
  columns = 3,
}: ChoiceGridProps<Value>) {
  const name = useId()
  const isSegmented = variant === 'segments'
  return (
    <fieldset>
      <legend className="mb-1.5 text-sm font-medium">{label}</legend>
      <div
        className={
          isSegmented
            ? 'flex gap-1 rounded-xl border border-border-strong bg-field p-1'
            : classNames('grid gap-1.5 sm:gap-2', COLUMNS[columns])
        }
      >
        {options.map(({ value: option, label: word, icon: ChoiceIcon, description, tone, ...others }) => (
          <label
            key={option}
            className={classNames(
              'relative flex min-w-0 touch-manipulation items-center transition-colors select-none not-has-disabled:cursor-pointer has-disabled:opacity-50',
              'has-focus-visible:outline-2 has-focus-visible:outline-offset-2 has-focus-visible:outline-primary',
              isSegmented
                ? `min-h-11 flex-1 justify-center gap-1.5 rounded-lg px-1 text-muted-foreground not-has-checked:hover:text-foreground ${tone ? FILLS[tone] : TONES.primary}`
                : `min-h-12 rounded-xl border border-border-strong bg-card px-0.5 py-2 not-has-checked:hover:bg-muted ${TONES[tone ?? 'primary']}`,
              !isSegmented &&
                (description ? 'gap-3 px-4' : 'flex-col justify-center gap-1.5 text-center text-muted-foreground'),
            )}
          >
            <input
              type="radio"
              name={name}
              value={option}
              checked={option === value}
              onChange={() => onChange(option)}
              disabled={others.disabled}
              className="absolute inset-0 cursor-[inherit] appearance-none outline-none"
            />
            {ChoiceIcon && <ChoiceIcon className="size-5 shrink-0" />}
            <span className="max-w-full min-w-0">
              <span className={classNames('block wrap-anywhere', description ? 'text-sm font-semibold' : SHORT_WORD)}>
                {word}
              </span>
              {description && <span className="block text-sm text-muted-foreground">{description}</span>}
            </span>
          </label>
        ))}
      </div>
    </fieldset>
  )
}
