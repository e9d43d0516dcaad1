import { classNames } from '../../../utils/classNames'
import { Bar, Block, upTo } from './Skeleton'

interface SkeletonStatGridProps {
  count?: number
  className?: string
}

export function SkeletonStatGrid({ count = 4, className }: SkeletonStatGridProps) {
  const columns = count <= 4 ? 'lg:grid-cols-4' : 'sm:grid-cols-3 lg:grid-cols-6'
  return (
    <div aria-hidden className={classNames('grid grid-cols-2 gap-3 sm:gap-4', columns, className)}>
      {upTo(count).map((card) => {
        const delay = 80 * card
        return (
          <div key={card} className="rounded-2xl border bg-card p-4 sm:p-5">
            <div className="flex items-start justify-between">
              <Block className="size-8 sm:size-10" delay={delay} />
              <Bar className="hidden h-3 w-16 sm:block" delay={delay + 40} />
            </div>
            <Bar className="mt-4 h-7 w-16 sm:h-9 sm:w-20" delay={delay + 60} />
            <Bar className="mt-2 h-2.5 w-20 max-w-full sm:h-3 sm:w-24" delay={delay + 100} />
            <Bar className="mt-2 h-2 w-12" delay={delay + 130} />
          </div>
        )
      })}
    </div>
  )
}
