/** What an element looks like at one end of a movement. Lengths are pixels or texts such as "100%". */
export interface MotionTarget {
  opacity?: number
  x?: number | string
  y?: number | string
  scale?: number
  /** Degrees. */
  rotate?: number
  width?: number
  height?: number | 'auto'
}

/** Times in seconds. */
export interface MotionTiming {
  duration?: number
  delay?: number
  ease?: string | readonly number[]
  /** A spring takes the time that it takes. */
  type?: 'spring' | 'tween'
  stiffness?: number
  damping?: number
  /** For parents of elements with `variants`: when the first one follows, and how far apart they are. */
  delayChildren?: number
  staggerChildren?: number
}

export type MotionState = MotionTarget & { transition?: MotionTiming }

const DEFAULT_S = 0.3
const SPRING_SAMPLES = 24
const EASINGS: Record<string, string> = {
  easeIn: 'ease-in',
  easeOut: 'ease-out',
  easeInOut: 'ease-in-out',
  linear: 'linear',
}

/** The style for good: nothing at all where the element is simply as it is, which keeps fixed children in place. */
export function toStyle({ opacity, width, height, ...target }: MotionTarget) {
  const transform = toTransform(target)
  return {
    ...(opacity !== undefined && opacity !== 1 && { opacity }),
    ...(transform !== 'none' && { transform }),
    ...(width !== undefined && { width }),
    ...(height !== undefined && height !== 'auto' && { height }),
  }
}

function toTransform({ x = 0, y = 0, scale = 1, rotate = 0 }: MotionTarget): string {
  const length = (value: number | string) => (typeof value === 'number' ? `${value}px` : value)
  const parts = [
    (x !== 0 || y !== 0) && `translate(${length(x)}, ${length(y)})`,
    scale !== 1 && `scale(${scale})`,
    rotate !== 0 && `rotate(${rotate}deg)`,
  ]
  return parts.filter(Boolean).join(' ') || 'none'
}

function describeTween({ duration = DEFAULT_S, ease = 'easeOut' }: MotionTiming) {
  return { duration, easing: typeof ease === 'string' ? EASINGS[ease] : `cubic-bezier(${ease.join(',')})` }
}

/** The way of a weight on a spring to its rest. */
function describeSpring({ stiffness = 100, damping = 10 }: MotionTiming) {
  const decay = damping / 2
  const swing = Math.sqrt(Math.max(stiffness - decay ** 2, 1))
  const duration = 6 / decay
  const samples = Array.from({ length: SPRING_SAMPLES + 1 }, (_, index) => {
    const time = (duration * index) / SPRING_SAMPLES
    const left = Math.exp(-decay * time) * (Math.cos(swing * time) + (decay / swing) * Math.sin(swing * time))
    return (1 - left).toFixed(3)
  })
  const easing = `linear(${samples.join(', ')})`
  const isKnown = globalThis.CSS?.supports?.('transition-timing-function', easing)
  return { duration, easing: isKnown ? easing : 'ease-out' }
}

/**
 * Plays the way from one state to another, or from where the element is `midway`. `end` comes also on a page that
 * nobody looks at.
 */
export function play(
  element: HTMLElement,
  from: MotionTarget,
  to: MotionTarget,
  timing: MotionTiming = {},
  midway?: Keyframe | null,
) {
  const { delay = 0 } = timing
  const { duration, easing } = timing.type === 'spring' ? describeSpring(timing) : describeTween(timing)
  const moved = Object.keys({ ...from, ...to }) as (keyof MotionTarget)[]
  const frame = (target: MotionTarget): Keyframe => ({
    ...(moved.includes('opacity') && { opacity: target.opacity ?? 1 }),
    ...(moved.some((name) => ['x', 'y', 'scale', 'rotate'].includes(name)) && { transform: toTransform(target) }),
    ...(moved.includes('width') && { width: `${target.width}px` }),
    ...(moved.includes('height') && {
      height: `${typeof target.height === 'number' ? target.height : element.scrollHeight}px`,
    }),
  })
  const animation = element.animate?.([midway ?? frame(from), frame(to)], {
    duration: duration * 1000,
    delay: delay * 1000,
    easing,
    fill: 'both',
  })
  const end = animation && new Promise<void>((done) => setTimeout(done, (duration + delay) * 1000))
  return {
    end: end ?? Promise.resolve(),
    cancel: () => animation?.cancel(),
    /** Where the element is right now, unless it has arrived. */
    readMidway(): Keyframe | null {
      if (animation?.playState !== 'running') return null
      const { opacity, transform, height, width } = getComputedStyle(element)
      return {
        opacity,
        transform,
        ...(moved.includes('height') && { height }),
        ...(moved.includes('width') && { width }),
      }
    },
  }
}
