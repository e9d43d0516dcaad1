import type { ComponentProps } from 'react'
import { classNames } from '../../utils/classNames'
import { useFieldLink } from './Field'
import { FIELD_LOOK } from './fieldLook'

interface DateFieldProps extends Omit<ComponentProps<'input'>, 'value' | 'onChange' | 'type'> {
  /** A calendar day such as "2026-03-05"; empty for none. */
  value: string
  onChange: (day: string) => void
}

/** One calendar day. Inside a `Field` or with an `aria-label`. */
export function DateField({ value, onChange, className, ...others }: DateFieldProps) {
  return (
    <input
      {...useFieldLink()}
      {...others}
      type="date"
      value={value}
      onChange={(event) => onChange(event.target.value)}
      onBlur={() => completeYear(value, onChange)}
      className={classNames(FIELD_LOOK, DATE_LOOK, 'px-3', className)}
    />
  )
}

/** Cards print "27", which browsers take for the year 27. */
function completeYear(day: string, onChange: (day: string) => void): void {
  if (day.startsWith('00')) onChange(`20${day.slice(2)}`)
}

export interface DateRange {
  from: string
  to: string
}

interface DateRangeFieldProps {
  /** What happened between the two days: "Reported". */
  label: string
  value: DateRange
  onChange: (range: DateRange) => void
  className?: string
}

/** From one calendar day to another, both included; either may be empty. */
export function DateRangeField({ label, value, onChange, className }: DateRangeFieldProps) {
  const { from, to } = value
  // Both marked, not mended: a year typed by hand passes through "0002".
  const isBackwards = from !== '' && to !== '' && from > to
  const day = (edge: keyof DateRange, edgeLabel: string) => (
    <input
      type="date"
      aria-label={`${label} ${edgeLabel}`}
      aria-invalid={isBackwards || undefined}
      value={value[edge]}
      onChange={(event) => onChange({ ...value, [edge]: event.target.value })}
      onBlur={() => completeYear(value[edge], (text) => onChange({ ...value, [edge]: text }))}
      className={classNames(DATE_LOOK, 'min-w-0 flex-1 bg-transparent outline-none')}
    />
  )
  return (
    <fieldset
      aria-label={label}
      className={classNames(
        FIELD_LOOK,
        'flex min-w-0 items-center gap-2 px-3 focus-within:border-primary focus-within:ring-3 focus-within:ring-primary/25',
        isBackwards && 'border-destructive!',
        className,
      )}
    >
      {day('from', 'from')}
      <span aria-hidden className="text-muted-foreground">
        –
      </span>
      {day('to', 'to')}
    </fieldset>
  )
}

const DATE_LOOK = 'h-11 font-mono text-sm tabular-nums'
