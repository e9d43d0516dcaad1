import * as Primitive from 'radix-ui/slider'
import { classNames } from '../../utils/classNames'
import type { Icon } from './icon'

interface SliderProps {
  /** Read out with the value; the screen's own text stands beside it. */
  label: string
  value: number
  onChange: (value: number) => void
  /** When the finger lifts, or the keyboard goes on to the next field: the moment to save. */
  onCommit?: () => void
  min?: number
  max?: number
  step?: number
  disabled?: boolean
  icon?: Icon
  /** The value as it is shown and read out, with its unit. */
  format?: (value: number) => string
  /** For a slider whose value stands in a field beside it. */
  isValueHidden?: boolean
  className?: string
}

/** A value between two ends, by finger, mouse and arrow keys. */
export function Slider({
  label,
  value,
  onChange,
  onCommit,
  min = 0,
  max = 100,
  step = 1,
  disabled = false,
  icon: LeadingIcon,
  format = String,
  isValueHidden = false,
  className,
}: SliderProps) {
  return (
    <div className={classNames('flex items-center gap-3', className)}>
      {LeadingIcon && <LeadingIcon className="size-5 shrink-0 text-muted-foreground" />}
      <Primitive.Root
        value={[value]}
        onValueChange={([changed]) => changed !== undefined && onChange(changed)}
        onPointerUp={onCommit}
        onBlur={onCommit}
        min={min}
        max={max}
        step={step}
        disabled={disabled}
        className="relative flex h-11 min-w-0 flex-1 touch-none items-center select-none not-data-disabled:cursor-pointer data-disabled:opacity-50"
      >
        <Primitive.Track className="relative h-1.5 w-full overflow-hidden rounded-full bg-muted-foreground/50">
          <Primitive.Range className="absolute h-full bg-primary-strong dark:bg-primary" />
        </Primitive.Track>
        <Primitive.Thumb
          aria-label={label}
          aria-valuetext={format(value)}
          className="block size-6 rounded-full border-2 border-primary bg-raised shadow-sm after:absolute after:-inset-2.5"
        />
      </Primitive.Root>
      {!isValueHidden && (
        <output aria-hidden className="min-w-10 shrink-0 text-right font-mono text-sm">
          {format(value)}
        </output>
      )}
    </div>
  )
}
