import { classNames } from '../../../utils/classNames'
import { SkeletonIncidentCard } from './cards'
import { Bar, Block, upTo } from './Skeleton'

export function SkeletonIncidents({ className }: { className?: string }) {
  return (
    <div aria-hidden className={classNames('mx-auto w-full max-w-5xl space-y-4 p-4 sm:p-6', className)}>
      <div className="flex items-center gap-3">
        <Block className="size-10" delay={0} />
        <Bar className="h-6 w-32 sm:w-40" delay={25} />
        <Block className="ml-auto h-10 w-24" delay={50} />
      </div>
      <div className="flex gap-3">
        <Block className="h-10 w-full max-w-80 shrink sm:h-11" delay={80} />
        <Block className="h-10 w-24 sm:h-11" delay={100} />
      </div>
      {upTo(5).map((card) => (
        <SkeletonIncidentCard key={card} delay={150 + 100 * card} />
      ))}
    </div>
  )
}
