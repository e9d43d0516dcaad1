import './tour.css'
import { useEffect, useState } from 'react'
import type { TooltipRenderProps } from 'react-joyride'
import { AnimatePresence } from '../../ui/AnimatePresence'
import { MotionDiv } from '../../ui/MotionDiv'

const ENTRANCE = {
  initial: { opacity: 0, y: 8, scale: 0.95 },
  animate: { opacity: 1, y: 0, scale: 1 },
  transition: { duration: 0.2, ease: [0.25, 0.46, 0.45, 0.94] },
} as const
const NEXT_NUMBER = {
  initial: { opacity: 0, y: 6 },
  animate: { opacity: 1, y: 0 },
  exit: { opacity: 0, y: -6 },
  transition: { duration: 0.15 },
} as const

export function TourTooltip(props: TooltipRenderProps) {
  const { continuous, index, isLastStep, size, step, tooltipProps, backProps, primaryProps, skipProps } = props
  const number = useGlidingIndex(index) + 1
  return (
    <MotionDiv
      {...ENTRANCE}
      {...tooltipProps}
      aria-label={`Step ${index + 1} of ${size}`}
      className="max-w-[min(360px,100vw-32px)] min-w-[min(280px,100vw-32px)] text-foreground"
    >
      <div className="tour-card px-6 py-5.5">
        <div className="mb-3 inline-flex items-center gap-1.5 rounded-full border border-primary/20 bg-primary/10 px-2.5 py-1 font-mono text-label uppercase">
          <span className="inline-flex items-center gap-1 text-primary">
            Step <StepNumber number={number} />
          </span>{' '}
          <span className="text-muted-foreground">of {size}</span>
        </div>
        <div className="mb-4 h-0.5 overflow-hidden rounded-full bg-foreground/10">
          <div className="tour-progress" style={{ width: `${(number / size) * 100}%` }} />
        </div>
        {step.content}
        <footer className="mt-3.5 flex items-center gap-2 border-t pt-3.5">
          {index === 0 && (
            <button
              type="button"
              {...skipProps}
              className="min-h-9 px-1 text-xs font-medium tracking-wide text-muted-foreground uppercase hover:text-foreground pointer-coarse:min-h-11"
            >
              Skip
            </button>
          )}
          <span className="flex-1" />
          {index > 0 && (
            <button
              type="button"
              {...backProps}
              className="min-h-9 rounded-lg border border-border-strong px-3.5 text-xs font-semibold tracking-wide uppercase hover:bg-foreground/5 pointer-coarse:min-h-11"
            >
              Back
            </button>
          )}
          {continuous && (
            <button
              type="button"
              {...primaryProps}
              className="tour-primary min-h-9 rounded-lg px-4 text-xs font-bold tracking-wide uppercase pointer-coarse:min-h-11"
            >
              {isLastStep ? 'Done' : 'Next'}
            </button>
          )}
        </footer>
      </div>
    </MotionDiv>
  )
}

let lastIndex = 0

/** The tooltip is built anew for every step: it begins with the number of the last one and moves on from there. */
function useGlidingIndex(index: number): number {
  const [shownIndex, setShownIndex] = useState(Math.abs(lastIndex - index) === 1 ? lastIndex : index)
  useEffect(() => {
    lastIndex = index
    setShownIndex(index)
  }, [index])
  return shownIndex
}

function StepNumber({ number }: { number: number }) {
  return (
    <span className="inline-grid">
      <AnimatePresence initial={false}>
        <MotionDiv key={number} {...NEXT_NUMBER} className="col-start-1 row-start-1">
          {number}
        </MotionDiv>
      </AnimatePresence>
    </span>
  )
}
