import { classNames } from '../../../utils/classNames'
import { Bar, Block, SkeletonAvatar, upTo } from './Skeleton'

export function SkeletonSettings({ className }: { className?: string }) {
  return (
    <div aria-hidden className={classNames('flex flex-col gap-6 p-4 sm:p-6 xl:flex-row', className)}>
      <SideMenu />
      <Block className="h-11 w-full xl:hidden" delay={30} />
      <div className="min-w-0 flex-1 space-y-5 xl:max-w-3xl">
        <Heading delays={[80, 110, 140]} />
        <SettingRows />
        <Profile />
        <div className="grid gap-5 xl:grid-cols-[1.15fr_0.85fr]">
          <TileCard headingDelays={[720, 745, 770]} tileCount={3} delayOf={(tile) => 800 + 30 * tile} />
          <TileCard headingDelays={[900, 925, 950]} tileCount={4} delayOf={(tile) => 980 + 25 * tile} />
        </div>
      </div>
    </div>
  )
}

function SideMenu() {
  return (
    <div className="hidden w-64 shrink-0 space-y-1 xl:block">
      {upTo(4).map((item) => (
        <div
          key={item}
          className={classNames('flex items-center gap-3 rounded-xl px-3 py-3', item === 0 && 'bg-primary/10')}
        >
          <Block className="size-4 rounded-sm" delay={35 * item} />
          <Bar className="h-3.5 w-28" delay={20 + 35 * item} />
          {item === 0 && <Block className="ml-auto size-1.5 rounded-full" delay={30} />}
        </div>
      ))}
      <Bar className="mx-3 mt-6 h-2.5 w-20 opacity-60" delay={160} />
      {upTo(2).map((item) => (
        <div key={item} className="flex items-center gap-3 px-3 py-3">
          <Block className="size-4 rounded-sm" delay={190 + 30 * item} />
          <Bar className="h-3.5 w-24" delay={210 + 30 * item} />
        </div>
      ))}
    </div>
  )
}

function Heading({ delays }: { delays: [number, number, number] }) {
  return (
    <div className="flex items-center gap-3">
      <Block className="size-10" delay={delays[0]} />
      <div className="space-y-2">
        <Bar className="h-5 w-36" delay={delays[1]} />
        <Bar className="h-3 w-52" delay={delays[2]} />
      </div>
    </div>
  )
}

function SettingRows() {
  return (
    <div className="rounded-2xl border bg-card p-5">
      <div className="divide-y">
        {upTo(3).map((row) => (
          <div key={row} className="flex items-center gap-4 py-4 first:pt-0">
            <div className="min-w-0 flex-1 space-y-2">
              <Bar className="h-4 w-40" delay={180 + 40 * row} />
              <Bar className="h-3 w-3/4" delay={205 + 40 * row} />
              {row === 1 && <Block className="mt-3 h-11 w-full max-w-md" delay={265} />}
            </div>
            {row !== 1 && <Block className="h-6 w-11 rounded-full" delay={220 + 40 * row} />}
          </div>
        ))}
      </div>
      <div className="flex items-center justify-between border-t pt-4">
        <Bar className="h-3 w-32" delay={340} />
        <Block className="h-12 w-36" delay={370} />
      </div>
    </div>
  )
}

function Profile() {
  return (
    <div className="rounded-2xl border bg-card p-5">
      <Heading delays={[420, 445, 470]} />
      <div className="mt-5 flex items-center gap-4">
        <SkeletonAvatar size={56} delay={500} />
        <div className="min-w-0 flex-1 space-y-2">
          <Bar className="h-4 w-36" delay={525} />
          <Bar className="h-3 w-48 max-w-full" delay={550} />
        </div>
        <Block className="h-7 w-20 rounded-full" delay={575} />
      </div>
      <div className="mt-5 grid gap-4 sm:grid-cols-2">
        {upTo(4).map((field) => (
          <div key={field} className="space-y-2">
            <Bar className="h-2.5 w-20" delay={600 + 25 * field} />
            <Block className="h-10 w-full" delay={620 + 25 * field} />
          </div>
        ))}
      </div>
    </div>
  )
}

interface TileCardProps {
  headingDelays: [number, number, number]
  tileCount: number
  delayOf: (tile: number) => number
}

function TileCard({ headingDelays, tileCount, delayOf }: TileCardProps) {
  return (
    <div className="rounded-2xl border bg-card p-5">
      <Heading delays={headingDelays} />
      <div className="mt-5 space-y-3">
        {upTo(tileCount).map((tile) => (
          <div key={tile} className="space-y-2 rounded-xl border p-3">
            <Bar className="h-3.5 w-1/2" delay={delayOf(tile)} />
            <Bar className="h-2.5 w-3/4" delay={delayOf(tile) + 20} />
          </div>
        ))}
      </div>
    </div>
  )
}
