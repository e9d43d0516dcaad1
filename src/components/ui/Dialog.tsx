import type { ReactNode } from 'react'
import { classNames } from '../../utils/classNames'
import { Modal, type ModalProps } from './Modal'
import { MODAL_STYLES } from './modalStyles'
import { MODAL_MOTION, PANEL_MOTION } from './motionPresets'
import { useKeyboardFrame } from './useKeyboardFrame'

const WIDTHS = { sm: 'max-w-md', md: 'max-w-xl', lg: 'max-w-3xl', xl: 'max-w-5xl' }

interface DialogProps extends ModalProps {
  size?: keyof typeof WIDTHS
  /** Before the title. */
  icon?: ReactNode
}

/**
 * A dialog in the middle of the screen. Its content lives only while it is open, so its state starts fresh.
 *
 *   {editedSite && <SiteDialog site={editedSite} onClose={() => setEditedSite(null)} />}
 */
export function Dialog({ size = 'md', icon, ...modal }: DialogProps) {
  return (
    <Modal
      {...modal}
      surface={{
        motion: MODAL_MOTION,
        icon,
        frame: 'items-center justify-center p-screen',
        look: classNames(
          'max-h-full w-full overflow-hidden',
          MODAL_STYLES.MODAL_BORDER,
          MODAL_STYLES.MODAL_BORDER_RADIUS,
          WIDTHS[size],
        ),
      }}
    />
  )
}

interface FullScreenPanelProps extends ModalProps {
  icon?: ReactNode
  /** Lets the content reach the edges. */
  isFlush?: boolean
  /** Dark in both themes, around a `CameraFrame`. */
  isDark?: boolean
}

/** Takes the whole screen: camera, scanner, live map. */
export function FullScreenPanel({ icon, isFlush, isDark = false, ...modal }: FullScreenPanelProps) {
  const frameRef = useKeyboardFrame()
  const look = classNames(
    'size-full pt-safe-top pr-safe-right pb-safe-bottom pl-safe-left',
    isDark && 'dark bg-night! text-foreground',
  )
  const frame = 'pb-[var(--keyboard-height,0px)]'
  return (
    <Modal {...modal} surface={{ motion: PANEL_MOTION, frameRef, frame, look, icon, isFlush, hasLargeClose: true }} />
  )
}
