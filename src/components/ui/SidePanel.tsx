import { classNames } from '../../utils/classNames'
import { Modal, type ModalProps } from './Modal'
import { SIDE_PANEL_MOTION } from './motionPresets'
import { useKeyboardFrame } from './useKeyboardFrame'

const WIDTHS = { md: 'sm:max-w-md', lg: 'sm:max-w-2xl' }

interface SidePanelProps extends ModalProps {
  size?: keyof typeof WIDTHS
}

/** One entry of a list in full, from the right edge: the list stays in sight. On phones it takes the screen. */
export function SidePanel({ size = 'md', ...modal }: SidePanelProps) {
  const frameRef = useKeyboardFrame()
  return (
    <Modal
      {...modal}
      surface={{
        motion: SIDE_PANEL_MOTION,
        backdrop: 'bg-night/50',
        frameRef,
        frame: 'justify-end overflow-hidden pb-[var(--keyboard-height,0px)]',
        look: classNames(
          'h-full w-full pt-safe-top pr-safe-right pb-safe-bottom max-sm:pl-safe-left sm:border-l',
          WIDTHS[size],
        ),
      }}
    />
  )
}
