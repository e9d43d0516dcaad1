import './skeleton.css'
import { classNames } from '../../../utils/classNames'

const CORNERS = {
  text: 'base:rounded-sm',
  circular: 'base:rounded-full',
  rounded: 'base:rounded-xl',
  rectangular: 'base:rounded-xl',
}

interface SkeletonProps {
  /** Pixels, or any length of the style sheet. */
  width?: number | string
  height?: number | string
  variant?: keyof typeof CORNERS
  className?: string
  animate?: boolean
  /** Milliseconds until the highlight starts: growing delays let it ripple over a layout. */
  delay?: number
}

/** A block in the place of something that is still loading. */
export function Skeleton({
  width,
  height,
  variant = 'rectangular',
  className,
  animate = true,
  delay = 0,
}: SkeletonProps) {
  return (
    <div aria-hidden className={classNames('skeleton', CORNERS[variant], className)} style={{ width, height }}>
      {animate && <SkeletonShimmer delay={delay} />}
    </div>
  )
}

export function SkeletonShimmer({ delay = 0 }: { delay?: number }) {
  return <div aria-hidden className="skeleton-shimmer" style={{ animationDelay: `${delay}ms` }} />
}

interface SkeletonAvatarProps {
  size?: number
  delay?: number
  className?: string
}

export function SkeletonAvatar({ size = 40, delay = 0, className }: SkeletonAvatarProps) {
  return (
    <Skeleton
      variant="circular"
      width={size}
      height={size}
      delay={delay}
      className={classNames('shrink-0', className)}
    />
  )
}

interface BarProps {
  /** Size and place, as classes. */
  className: string
  delay: number
}

/** A line of text. */
export function Bar({ className, delay }: BarProps) {
  return <Skeleton variant="text" className={classNames('max-w-full', className)} delay={delay} />
}

/** An icon, a button or a field. */
export function Block({ className, delay }: BarProps) {
  return <Skeleton variant="rounded" className={classNames('base:shrink-0', className)} delay={delay} />
}

export interface SkeletonPartProps {
  delay?: number
  className?: string
}

/** The numbers from 0: what a skeleton repeats has no data to go by. */
export const upTo = (count: number) => Array.from({ length: count }, (_, index) => index)
