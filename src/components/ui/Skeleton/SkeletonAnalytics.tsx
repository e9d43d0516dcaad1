import { classNames } from '../../../utils/classNames'
import { Bar, Block, upTo } from './Skeleton'
import { SkeletonStatGrid } from './SkeletonStatGrid'

export function SkeletonAnalytics({ className }: { className?: string }) {
  return (
    <div aria-hidden className={classNames('mx-auto w-full max-w-page space-y-5 p-4 sm:p-6', className)}>
      <div className="flex flex-col gap-3 sm:flex-row sm:items-center">
        <div className="min-w-0 flex-1 space-y-2">
          <Bar className="h-6 w-44" delay={0} />
          <Bar className="h-3 w-64 max-w-full" delay={40} />
        </div>
        <Block className="h-10 w-32" delay={60} />
      </div>
      <SkeletonStatGrid count={6} />
      <div className="grid gap-5 lg:grid-cols-2">
        <div className="rounded-2xl border bg-card p-5">
          <Bar className="h-5 w-36" delay={400} />
          <Block className="mt-4 h-44 w-full sm:h-52" delay={440} />
        </div>
        <div className="rounded-2xl border bg-card p-5">
          <Bar className="h-5 w-36" delay={450} />
          <div className="mt-5 space-y-5">
            {upTo(5).map((row) => (
              <div key={row} className="flex items-center justify-between gap-4">
                <Bar className="h-3.5 w-1/3" delay={490 + 50 * row} />
                <Bar className="h-3 w-1/2" delay={510 + 50 * row} />
              </div>
            ))}
          </div>
        </div>
      </div>
    </div>
  )
}
