import { classNames } from '../../../utils/classNames'
import { Bar, Block, SkeletonAvatar, upTo } from './Skeleton'

export function SkeletonReports({ className }: { className?: string }) {
  return (
    <div aria-hidden className={classNames('flex h-full min-h-0', className)}>
      <ListPane />
      <DetailPane />
    </div>
  )
}

function ListPane() {
  return (
    <div className="w-full space-y-4 overflow-hidden border-r p-4 lg:w-[390px] lg:shrink-0 xl:w-[430px]">
      <div className="flex items-center gap-3">
        <Block className="size-10" delay={0} />
        <Bar className="h-5 w-32" delay={25} />
        <Block className="ml-auto h-9 w-20" delay={50} />
      </div>
      <Block className="h-11 w-full" delay={80} />
      {upTo(7).map((row) => (
        <div key={row} className="flex gap-3 rounded-2xl border bg-card p-4">
          <SkeletonAvatar size={36} delay={120 + 80 * row} />
          <div className="min-w-0 flex-1 space-y-2">
            <div className="flex justify-between gap-4">
              <Bar className="h-4 w-32" delay={140 + 80 * row} />
              <Bar className="h-3 w-12" delay={150 + 80 * row} />
            </div>
            <Bar className="h-3 w-3/4" delay={165 + 80 * row} />
            <div className="flex gap-2 pt-1">
              <Block className="h-5 w-16 rounded-full" delay={180 + 80 * row} />
              <Block className="h-5 w-14 rounded-full" delay={190 + 80 * row} />
            </div>
          </div>
        </div>
      ))}
    </div>
  )
}

function DetailPane() {
  return (
    <div className="hidden min-w-0 flex-1 space-y-5 overflow-hidden p-6 lg:block">
      <div className="flex items-start gap-3">
        <div className="min-w-0 flex-1 space-y-2">
          <Bar className="h-7 w-64" delay={220} />
          <Bar className="h-3.5 w-44" delay={250} />
        </div>
        {upTo(3).map((action) => (
          <Block key={action} className="size-10" delay={260 + 20 * action} />
        ))}
      </div>
      <div className="grid grid-cols-3 gap-4">
        {upTo(3).map((tile) => (
          <LabelledTile key={tile} labelDelay={330 + 30 * tile} valueDelay={350 + 30 * tile} />
        ))}
      </div>
      <div className="rounded-2xl border bg-card p-5">
        <Bar className="h-5 w-40" delay={420} />
        <div className="mt-5 space-y-3">
          {upTo(6).map((line) => (
            <Bar key={line} className={classNames('h-3.5', line === 5 ? 'w-2/3' : 'w-full')} delay={450 + 30 * line} />
          ))}
        </div>
      </div>
      <div className="rounded-2xl border bg-card p-5">
        <Bar className="h-5 w-32" delay={640} />
        <div className="mt-5 grid grid-cols-2 gap-4">
          {upTo(4).map((tile) => (
            <LabelledTile key={tile} labelDelay={670 + 25 * tile} valueDelay={690 + 25 * tile} />
          ))}
        </div>
      </div>
    </div>
  )
}

function LabelledTile({ labelDelay, valueDelay }: { labelDelay: number; valueDelay: number }) {
  return (
    <div className="space-y-2 rounded-xl border bg-card p-4">
      <Bar className="h-2.5 w-16" delay={labelDelay} />
      <Bar className="h-5 w-24" delay={valueDelay} />
    </div>
  )
}
