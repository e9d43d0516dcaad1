import { TrendingDown, TrendingUp } from 'lucide-react'
import { classNames } from '../../../utils/classNames'
import { Metric } from '../../ui/MetricStrip'
import { Sparkline } from './Sparkline'

const ACCENTS = {
  cyan: 'var(--color-cyan)',
  emerald: 'var(--color-emerald)',
  amber: 'var(--color-warning)',
  rose: 'var(--color-destructive)',
  slate: 'var(--color-muted-foreground)',
}

interface AnalyticsStatCardProps {
  title: string
  value: number | string
  unit?: string
  subtitle?: string
  trend?: { value: number; positive: boolean } | null
  /** Of the small line chart. */
  color?: keyof typeof ACCENTS
  chartData?: number[]
}

export function AnalyticsStatCard(props: AnalyticsStatCardProps) {
  const { title, value, unit, subtitle, trend, color = 'cyan', chartData = [] } = props
  const TrendIcon = trend?.positive ? TrendingUp : TrendingDown
  return (
    <Metric
      label={title}
      value={value}
      unit={unit}
      note={
        trend && (
          <span className={classNames('font-mono', trend.positive ? 'text-success' : 'text-destructive')}>
            <TrendIcon aria-hidden className="mr-1 inline size-3.5 align-[-0.125em]" />
            {trend.value}%
          </span>
        )
      }
    >
      <span className="block text-sm text-muted-foreground">{subtitle}</span>
      <Sparkline data={chartData} color={ACCENTS[color]} height={28} />
    </Metric>
  )
}
