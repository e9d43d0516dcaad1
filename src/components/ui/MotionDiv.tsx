import {
  type ComponentProps,
  createContext,
  useCallback,
  useContext,
  useLayoutEffect,
  useMemo,
  useRef,
  useState,
} from 'react'
import { prefersReducedMotion } from '../../controllers/useReducedMotion'
import { usePresence } from './AnimatePresence'
import { type MotionState, type MotionTiming, play, toStyle } from './motion'

export type MotionVariants = Record<string, MotionState>

export interface MotionDivProps extends ComponentProps<'div'> {
  /** Where it comes from; false draws it in its place at once. A name stands for one of the `variants`. */
  initial?: MotionState | string | false
  /** Where it stands; a new one is moved to. */
  animate?: MotionState | string
  /** How it leaves an `AnimatePresence`. */
  exit?: MotionState
  transition?: MotionTiming
  /** Elements that follow their parent, one after another. */
  variants?: MotionVariants
}

interface Sequence {
  initial: string
  animate: string
  /** The next element's turn, in seconds. */
  takeTurn: () => number
}

const SequenceContext = createContext<Sequence | null>(null)

/** A div that plays the motion presets, and stands in its place at once where the system asks for less motion. */
export function MotionDiv(props: MotionDivProps) {
  const { initial, animate, exit, transition, variants, style, ref, children, ...others } = props
  const element = useRef<HTMLDivElement>(null)
  const { isLeaving, entersAtStart, waitFor } = usePresence()
  const parent = useContext(SequenceContext)
  const [isReduced] = useState(prefersReducedMotion)

  const read = (state: MotionState | string | false | undefined) =>
    typeof state === 'string' ? variants?.[state] : state || undefined
  const start = read(initial ?? parent?.initial)
  const rest = read(animate ?? parent?.animate) ?? {}
  const target = isLeaving && exit ? exit : rest
  const { transition: ownTiming, ...targetState } = target
  const signature = JSON.stringify(targetState)
  const last = useRef<MotionState | null>(null)
  const midway = useRef<Keyframe | null>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: only another place is moved to.
  useLayoutEffect(() => {
    const node = element.current
    const isEntering = last.current === null
    const from = isEntering ? (initial !== false && entersAtStart ? start : undefined) : last.current
    last.current = targetState
    if (!node || !from || isReduced || (!isEntering && JSON.stringify(from) === signature)) return
    const turn = isEntering && variants && parent ? parent.takeTurn() : 0
    const timing = { ...transition, ...ownTiming }
    const movement = play(
      node,
      strip(from),
      targetState,
      { ...timing, delay: (timing.delay ?? 0) + turn },
      midway.current,
    )
    if (isLeaving) waitFor(movement.end)
    // From here on the style alone holds it, so that nothing else is laid over it.
    else void movement.end.then(movement.cancel)
    return () => {
      midway.current = movement.readMidway()
      movement.cancel()
    }
  }, [signature, isLeaving])

  const sequence = useMemo(() => {
    if (typeof initial !== 'string' || typeof animate !== 'string') return null
    const { delayChildren = 0, staggerChildren = 0 } = variants?.[animate]?.transition ?? {}
    let turn = 0
    return { initial, animate, takeTurn: () => delayChildren + staggerChildren * turn++ }
  }, [initial, animate, variants])

  const keepElement = useCallback(
    (node: HTMLDivElement | null) => {
      element.current = node
      if (typeof ref === 'function') ref(node)
      else if (ref) ref.current = node
    },
    [ref],
  )
  const div = (
    <div {...others} ref={keepElement} style={{ ...style, ...toStyle(rest) }}>
      {children}
    </div>
  )
  return sequence ? <SequenceContext value={sequence}>{div}</SequenceContext> : div
}

function strip({ transition: _, ...state }: MotionState) {
  return state
}
