import { classNames } from '../../../utils/classNames'
import { Bar, Block, SkeletonAvatar, upTo } from './Skeleton'

export function SkeletonAgentChat({ className }: { className?: string }) {
  return (
    <div aria-hidden className={classNames('relative flex h-full min-h-0 flex-col overflow-hidden', className)}>
      <div className="absolute -top-24 -left-24 size-80 animate-pulse rounded-full bg-primary/10 blur-3xl" />
      <div className="absolute -right-24 -bottom-24 size-96 animate-pulse rounded-full bg-success/10 blur-3xl [animation-duration:7s]" />

      <div className="relative m-4 flex items-center gap-3 rounded-2xl border bg-card p-3">
        <Block className="size-10" delay={0} />
        <div className="space-y-2">
          <Bar className="h-4 w-28" delay={20} />
          <Bar className="h-2.5 w-20" delay={35} />
        </div>
        <Block className="hidden h-6 w-20 rounded-full sm:block" delay={50} />
        <Block className="ml-auto hidden h-9 w-24 sm:block" delay={65} />
        <Block className="ml-auto h-9 w-9 sm:ml-0" delay={80} />
      </div>

      <div className="relative mx-auto flex w-full max-w-4xl min-h-0 flex-1 flex-col items-center overflow-hidden px-4 pt-4">
        <Block className="size-14 shadow-[0_0_40px_var(--color-primary)]/30" delay={120} />
        <Bar className="mt-5 h-8 w-64 sm:h-10 sm:w-80" delay={150} />
        <Bar className="mt-3 h-3 w-48" delay={180} />
        <div className="mt-8 grid w-full gap-3 sm:grid-cols-2 lg:grid-cols-3">
          {upTo(6).map((tile) => (
            <div key={tile} className="flex items-center gap-3 rounded-xl border bg-card p-3">
              <Block className="size-8" delay={220 + 30 * tile} />
              <Bar className="h-3 flex-1" delay={245 + 30 * tile} />
            </div>
          ))}
        </div>
        <div className="mt-8 flex w-full items-start gap-3">
          <Block className="size-7 rounded-lg" delay={420} />
          <div className="w-2/3 space-y-2 rounded-2xl border bg-card p-4">
            <Bar className="h-3 w-full" delay={450} />
            <Bar className="h-3 w-3/4" delay={480} />
          </div>
        </div>
        <div className="mt-4 flex w-full items-start justify-end gap-3">
          <div className="w-1/2 rounded-2xl border bg-card p-4">
            <Bar className="h-3 w-full" delay={510} />
          </div>
          <SkeletonAvatar size={28} delay={540} />
        </div>
      </div>

      <div className="relative border-t bg-card p-4 pb-[max(1rem,var(--spacing-safe-bottom))]">
        <div className="flex gap-3">
          <Block className="h-11 flex-1" delay={600} />
          <Block className="size-11" delay={630} />
        </div>
        <Bar className="mx-auto mt-3 h-2.5 w-48" delay={660} />
      </div>
    </div>
  )
}
