import { domAnimation, type HTMLMotionProps, LazyMotion, MotionConfig } from 'motion/react'
import * as m from 'motion/react-m'
import { useReducedMotion } from '../../controllers/useReducedMotion'

/** A div that plays the motion presets, and jumps to their end where the system asks for less motion. */
export function MotionDiv(properties: HTMLMotionProps<'div'>) {
  const isReduced = useReducedMotion()
  return (
    <LazyMotion features={domAnimation} strict>
      <MotionConfig skipAnimations={isReduced}>
        <m.div {...properties} />
      </MotionConfig>
    </LazyMotion>
  )
}
