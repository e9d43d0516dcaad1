import { AnimatePresence, type HTMLMotionProps } from 'motion/react'
import type { ReactNode } from 'react'
import { classNames } from '../../utils/classNames'
import { MotionDiv } from './MotionDiv'
import { PAGE_MOTION } from './motionPresets'

/** Lets a page enter and, inside a `PageTransitionGroup`, leave. */
export function PageTransition({ className, ...others }: HTMLMotionProps<'div'>) {
  return <MotionDiv {...PAGE_MOTION} className={classNames('h-full w-full', className)} {...others} />
}

/** Holds one keyed `PageTransition` at a time: the old page leaves before the next one enters. */
export function PageTransitionGroup({ children }: { children: ReactNode }) {
  return <AnimatePresence mode="wait">{children}</AnimatePresence>
}
