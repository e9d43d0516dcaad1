import type { ReactNode } from 'react'
import { classNames } from '../../utils/classNames'
import { AnimatePresence } from './AnimatePresence'
import { MotionDiv, type MotionDivProps } from './MotionDiv'
import { PAGE_MOTION } from './motionPresets'

/** Lets a page enter and, inside a `PageTransitionGroup`, leave. */
export function PageTransition({ className, ...others }: MotionDivProps) {
  return <MotionDiv {...PAGE_MOTION} className={classNames('h-full w-full', className)} {...others} />
}

/** Holds one keyed `PageTransition` at a time: the old page leaves before the next one enters. */
export function PageTransitionGroup({ children }: { children: ReactNode }) {
  return <AnimatePresence mode="wait">{children}</AnimatePresence>
}
