import { ChartLine } from 'lucide-react'
import { Area, AreaChart, CartesianGrid, ResponsiveContainer, Tooltip, XAxis, YAxis } from 'recharts'
import type { ComplianceTrendPoint } from '../../../types/analytics'
import { EmptyState } from '../../ui/EmptyState'
import { formatShortDate } from './analyticsFormats'

const PERCENTAGES = [0, 25, 50, 75, 100]
const MAX_DATES = 7
const LABELS = { fill: 'var(--color-muted-foreground)', fontSize: 12 }

export function ComplianceTrendChart({ data }: { data: ComplianceTrendPoint[] }) {
  if (data.length < 2) {
    return (
      <EmptyState
        icon={ChartLine}
        title="No compliance data"
        description="Compliance trends will appear once patrol data is available."
      />
    )
  }
  const step = Math.ceil(data.length / MAX_DATES)
  const dates = data.filter((_, index) => index % step === 0).map(({ date }) => date)
  return (
    <div role="img" aria-label="Daily compliance rate" className="h-64 overflow-hidden">
      <ResponsiveContainer>
        <AreaChart accessibilityLayer={false} data={data} margin={{ top: 8, right: 24, bottom: 0, left: -12 }}>
          <defs>
            <linearGradient id="compliance-fill" x1="0" y1="0" x2="0" y2="1">
              <stop offset="0" stopColor="var(--color-emerald)" stopOpacity={0.3} />
              <stop offset="1" stopColor="var(--color-emerald)" stopOpacity={0} />
            </linearGradient>
          </defs>
          <CartesianGrid vertical={false} stroke="var(--color-border)" />
          <XAxis
            dataKey="date"
            ticks={dates}
            interval="equidistantPreserveStart"
            minTickGap={12}
            tickFormatter={formatShortDate}
            tick={LABELS}
            tickLine={false}
            axisLine={false}
          />
          <YAxis
            domain={[0, 100]}
            ticks={PERCENTAGES}
            tickFormatter={(rate) => `${rate}%`}
            tick={LABELS}
            tickLine={false}
            axisLine={false}
          />
          <Tooltip
            cursor={{ stroke: 'var(--color-border-strong)' }}
            isAnimationActive={false}
            content={({ payload }) => {
              const point: ComplianceTrendPoint | undefined = payload?.[0]?.payload
              return (
                point && (
                  <div className="rounded-lg border bg-raised px-3 py-2 text-sm shadow-raised">
                    <p className="font-mono font-semibold">{point.complianceRate}%</p>
                    <p className="text-muted-foreground">{formatShortDate(point.date)}</p>
                  </div>
                )
              )
            }}
          />
          <Area
            dataKey="complianceRate"
            type="linear"
            stroke="var(--color-emerald)"
            strokeWidth={2}
            fill="url(#compliance-fill)"
            isAnimationActive={false}
          />
        </AreaChart>
      </ResponsiveContainer>
    </div>
  )
}
