import { classNames } from '../../utils/classNames'

const COLORS = {
  secondary: 'bg-success text-success',
  primary: 'bg-primary text-primary',
  destructive: 'bg-destructive text-destructive',
  cyan: 'bg-cyan text-cyan',
  amber: 'bg-warning text-warning',
}

interface SegmentMeterProps {
  value: number
  maxValue?: number
  segments?: number
  color?: keyof typeof COLORS
  /** The last lit segment glows. */
  showGlow?: boolean
  /** The lit segments pulse one after another. */
  animated?: boolean
  /** What it measures, for people who do not see the figure above it. */
  label?: string
}

/** A share as a row of lit segments. */
export function SegmentMeter({
  value,
  maxValue = 100,
  segments = 8,
  color = 'secondary',
  showGlow = true,
  animated = true,
  label = 'Level',
}: SegmentMeterProps) {
  const share = maxValue > 0 ? Math.min(Math.max(value / maxValue, 0), 1) : 0
  const litCount = Math.round(share * segments)
  return (
    <span
      role="progressbar"
      aria-label={label}
      aria-valuenow={value}
      aria-valuemin={0}
      aria-valuemax={maxValue}
      className="flex gap-1"
    >
      {Array.from({ length: segments }, (_, index) => (
        <span
          // biome-ignore lint/suspicious/noArrayIndexKey: a segment is its place.
          key={index}
          style={animated && index < litCount ? { animationDelay: `${index * 100}ms` } : undefined}
          className={classNames(
            'h-1 flex-1 rounded-full',
            COLORS[color],
            index >= litCount && 'opacity-15',
            index < litCount && animated && 'animate-pulse',
            index === litCount - 1 && showGlow && 'shadow-[0_0_6px_currentColor]',
          )}
        />
      ))}
    </span>
  )
}
