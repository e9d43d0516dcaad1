import { classNames } from '../../../utils/classNames'
import { Bar, Block, Skeleton, SkeletonAvatar, type SkeletonPartProps } from './Skeleton'

export function SkeletonPersonnelCard({ delay = 0, className }: SkeletonPartProps) {
  return (
    <div aria-hidden className={classNames('flex flex-col items-center rounded-2xl border bg-card p-5', className)}>
      <SkeletonAvatar size={64} delay={delay} />
      <Bar className="mt-4 h-5 w-32" delay={delay + 75} />
      <Bar className="mt-2 h-5 w-20" delay={delay + 125} />
      <div className="mt-5 grid w-full grid-cols-2 gap-3">
        <div className="space-y-2 rounded-xl bg-muted/50 p-3">
          <Bar className="h-2 w-16 max-w-full" delay={delay + 175} />
          <Bar className="h-4 w-20 max-w-full" delay={delay + 200} />
        </div>
        <div className="space-y-2 rounded-xl bg-muted/50 p-3">
          <Bar className="h-2 w-12 max-w-full" delay={delay + 225} />
          <Bar className="h-4 w-16 max-w-full" delay={delay + 250} />
        </div>
      </div>
    </div>
  )
}

export function SkeletonSiteCard({ delay = 0, className }: SkeletonPartProps) {
  return (
    <div aria-hidden className={classNames('rounded-2xl border bg-card p-5', className)}>
      <div className="flex items-start gap-4">
        <div className="min-w-0 flex-1 space-y-2">
          <Bar className="h-5 w-3/4" delay={delay} />
          <Bar className="h-3 w-1/2" delay={delay + 60} />
        </div>
        <Block className="size-6 rounded-lg" delay={delay + 30} />
      </div>
      <div className="mt-6 flex gap-2">
        <Block className="h-5 w-16 rounded-full" delay={delay + 120} />
        <Block className="h-5 w-20 rounded-full" delay={delay + 150} />
      </div>
    </div>
  )
}

export function SkeletonIncidentCard({ delay = 0, className }: SkeletonPartProps) {
  return (
    <div aria-hidden className={classNames('flex overflow-hidden rounded-2xl border bg-card', className)}>
      <Skeleton className="w-1 shrink-0 rounded-none sm:w-1.5" delay={delay} />
      <div className="min-w-0 flex-1 p-4">
        <div className="flex items-start gap-3">
          <Block className="size-8 sm:size-9" delay={delay + 40} />
          <div className="min-w-0 flex-1 space-y-2">
            <Bar className="h-4 w-3/4 sm:w-1/2" delay={delay + 70} />
            <Bar className="h-2.5 w-1/2 sm:w-1/3" delay={delay + 100} />
          </div>
          <Bar className="h-2.5 w-14 sm:w-20" delay={delay + 60} />
        </div>
        <div className="mt-4 flex items-center gap-2">
          <Block className="h-5 w-16 rounded-full" delay={delay + 130} />
          <Block className="h-5 w-14 rounded-full" delay={delay + 160} />
          <Bar className="ml-auto h-2.5 w-16" delay={delay + 180} />
        </div>
      </div>
    </div>
  )
}
