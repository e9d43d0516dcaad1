import { domAnimation, type HTMLMotionProps, LazyMotion, MotionConfig } from 'motion/react'
import * as m from 'motion/react-m'
import { useState } from 'react'
import { prefersReducedMotion } from '../../controllers/useReducedMotion'

/** A div that plays the motion presets, and jumps to their end where the system asks for less motion. */
export function MotionDiv(properties: HTMLMotionProps<'div'>) {
  // The library wants to know before the first drawing.
  const [isReduced] = useState(prefersReducedMotion)
  return (
    <LazyMotion features={domAnimation} strict>
      <MotionConfig skipAnimations={isReduced}>
        <m.div {...properties} />
      </MotionConfig>
    </LazyMotion>
  )
}
