import { Modal, type ModalProps } from './Modal'
import { SIDE_PANEL_MOTION } from './motionPresets'
import { useKeyboardFrame } from './useKeyboardFrame'

/** One entry of a list in full, from the right edge: the list stays in sight. On phones it takes the screen. */
export function SidePanel(modal: ModalProps) {
  const frameRef = useKeyboardFrame()
  return (
    <Modal
      {...modal}
      surface={{
        motion: SIDE_PANEL_MOTION,
        backdrop: 'bg-night/50',
        frameRef,
        frame: 'justify-end overflow-hidden pb-[var(--keyboard-height,0px)]',
        look: 'h-full w-full pt-safe-top pr-safe-right pb-safe-bottom max-sm:pl-safe-left sm:max-w-md sm:border-l',
      }}
    />
  )
}
