import type { MotionVariants } from './MotionDiv'
import type { MotionState, MotionTiming } from './motion'

/** How something enters and leaves: spread it over a `MotionDiv`. */
export interface MotionPreset {
  initial: MotionState
  animate: MotionState
  exit: MotionState
}

export const MOTION_DURATIONS = { Fast: 0.15, Standard: 0.3 } as const
export const MOTION_EASING = { Standard: [0.4, 0, 0.2, 1] } as const

const STANDARD: MotionTiming = { duration: MOTION_DURATIONS.Standard, ease: [...MOTION_EASING.Standard] }
const EXIT: MotionTiming = { duration: 0.2, ease: [0.4, 0, 1, 1] }
const SHEET: MotionTiming = { type: 'tween', duration: 0.34, ease: [0.32, 0.72, 0, 1] }
const DIALOG_SPRING: MotionTiming = { type: 'spring', damping: 25, stiffness: 300 }
const PANEL_SPRING: MotionTiming = { type: 'spring', damping: 32, stiffness: 350 }

/** Backdrops behind dialogs and sheets. */
export const FADE_MOTION: MotionPreset = {
  initial: { opacity: 0 },
  animate: { opacity: 1, transition: { duration: 0.2, ease: 'easeOut' } },
  exit: { opacity: 0, transition: { duration: 0.15, ease: 'easeIn' } },
}

export const PAGE_MOTION: MotionPreset = {
  initial: { opacity: 0, y: 8, scale: 0.98 },
  animate: { opacity: 1, y: 0, scale: 1, transition: STANDARD },
  exit: { opacity: 0, y: -12, scale: 0.98, transition: { ...STANDARD, duration: MOTION_DURATIONS.Fast } },
}

export const MODAL_MOTION: MotionPreset = {
  initial: { opacity: 0, scale: 0.95, y: 20 },
  animate: { opacity: 1, scale: 1, y: 0, transition: DIALOG_SPRING },
  exit: { opacity: 0, scale: 0.95, y: 20, transition: EXIT },
}

export const BOTTOM_SHEET_MOTION: MotionPreset = {
  initial: { y: '100%', opacity: 0.5 },
  animate: { y: 0, opacity: 1, transition: SHEET },
  exit: { y: '100%', opacity: 0, transition: EXIT },
}

/** Bars that come in from the bottom edge. */
export const BAR_MOTION: MotionPreset = {
  initial: { y: '100%' },
  animate: { y: 0, transition: { duration: 0.2, ease: 'easeOut' } },
  exit: { y: '100%', transition: EXIT },
}

/** A line of text that gives way to the next one. */
export const QUICK_FADE_MOTION: MotionPreset = {
  initial: { opacity: 0 },
  animate: { opacity: 1, transition: { duration: MOTION_DURATIONS.Fast } },
  exit: { opacity: 0, transition: { duration: MOTION_DURATIONS.Fast } },
}

/** Full-screen panels: camera, scanner, live map. */
export const PANEL_MOTION: MotionPreset = {
  initial: { y: '3%', opacity: 0 },
  animate: { y: 0, opacity: 1, transition: PANEL_SPRING },
  exit: { y: '3%', opacity: 0, transition: EXIT },
}

/** From the right edge. */
export const SIDE_PANEL_MOTION: MotionPreset = {
  initial: { x: '100%' },
  animate: { x: 0, transition: SHEET },
  exit: { x: '100%', transition: EXIT },
}

/** Cards that call for attention at the right edge. */
export const FROM_RIGHT_MOTION: MotionPreset = {
  initial: { x: 300, opacity: 0 },
  animate: { x: 0, opacity: 1, transition: PANEL_SPRING },
  exit: { x: 300, opacity: 0, transition: EXIT },
}

/** A list whose items enter one after another: `variants` with the states "hidden" and "shown". */
export const STAGGER_CONTAINER_MOTION: MotionVariants = {
  hidden: { opacity: 0 },
  shown: { opacity: 1, transition: { delayChildren: 0.1, staggerChildren: 0.05 } },
}
export const STAGGER_ITEM_MOTION: MotionVariants = {
  hidden: { opacity: 0, y: 20 },
  shown: { opacity: 1, y: 0, transition: STANDARD },
}
