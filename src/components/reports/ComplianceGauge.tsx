import { type CSSProperties, memo } from 'react'
import { classNames } from '../../utils/classNames'

interface ComplianceGaugeProps {
  /** 0 to 100; anything beyond is cut. */
  score: number
  /** Pixels. */
  size?: number
  strokeWidth?: number
  label?: string
  animated?: boolean
  className?: string
}

/** A score as a ring that fills clockwise from the top. */
export const ComplianceGauge = memo(function ComplianceGauge({
  score,
  size = 72,
  strokeWidth = 5,
  label,
  animated = true,
  className,
}: ComplianceGaugeProps) {
  const shownScore = Math.min(100, Math.max(0, score))
  const { ring, glow, number } = gaugeColors(shownScore)
  const circle = { cx: size / 2, cy: size / 2, r: (size - strokeWidth) / 2, fill: 'none', strokeWidth }
  const circumference = 2 * Math.PI * circle.r
  const offset = circumference - (shownScore / 100) * circumference
  return (
    <div className={classNames('inline-flex shrink-0 flex-col items-center gap-1', className)}>
      <div className="relative" style={{ width: size, height: size }}>
        <svg aria-hidden width={size} height={size} viewBox={`0 0 ${size} ${size}`} className="-rotate-90">
          <circle {...circle} className="stroke-foreground/8" />
          <circle
            {...circle}
            stroke={ring}
            strokeLinecap="round"
            strokeDasharray={circumference}
            className={classNames(
              '[stroke-dashoffset:var(--offset)]',
              animated &&
                'transition-[stroke-dashoffset] delay-300 duration-1200 ease-out starting:[stroke-dashoffset:var(--empty)]',
            )}
            style={
              { '--offset': offset, '--empty': circumference, filter: `drop-shadow(0 0 4px ${glow})` } as CSSProperties
            }
          />
        </svg>
        <span
          className={classNames(
            'absolute inset-0 grid place-items-center font-mono font-bold',
            size >= 72 ? 'text-lg' : size >= 56 ? 'text-base' : 'text-xs',
            number,
          )}
        >
          {shownScore}
        </span>
      </div>
      {label && <span className="text-label text-muted-foreground uppercase">{label}</span>}
    </div>
  )
})

export function gaugeColors(score: number): { ring: string; glow: string; number: string } {
  if (score >= 90) return { ring: '#10b981', glow: 'rgba(16,185,129,0.3)', number: 'text-success' }
  if (score >= 70) return { ring: '#f59e0b', glow: 'rgba(245,158,11,0.3)', number: 'text-warning' }
  return { ring: '#ef4444', glow: 'rgba(239,68,68,0.3)', number: 'text-destructive' }
}
