import { type ReactNode, useEffect, useEffectEvent, useRef } from 'react'
import { classNames } from '../../utils/classNames'
import { AnimatePresence, usePresence } from './AnimatePresence'
import { MotionDiv, type MotionDivProps } from './MotionDiv'
import { PAGE_MOTION } from './motionPresets'

interface PageTransitionProps extends MotionDivProps {
  /** The page's name. With it the keyboard follows into the page, instead of going through the whole menu first. */
  label?: string
}

/** Lets a page enter and, inside a `PageTransitionGroup`, leave. */
export function PageTransition({ className, label, ...others }: PageTransitionProps) {
  const page = useRef<HTMLDivElement>(null)
  const { isLater } = usePresence()
  const takeFocus = useEffectEvent(() => {
    if (label && isLater && !page.current?.contains(document.activeElement))
      page.current?.focus({ preventScroll: true })
  })
  useEffect(() => takeFocus(), [])

  return (
    <MotionDiv
      {...PAGE_MOTION}
      {...(label && { role: 'group', 'aria-label': label, tabIndex: -1 })}
      ref={page}
      className={classNames('h-full w-full outline-none', className)}
      {...others}
    />
  )
}

/** Holds one keyed `PageTransition` at a time: the old page leaves before the next one enters. */
export function PageTransitionGroup({ children }: { children: ReactNode }) {
  return <AnimatePresence mode="wait">{children}</AnimatePresence>
}
