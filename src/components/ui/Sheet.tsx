import { classNames } from '../../utils/classNames'
import { Modal, type ModalProps } from './Modal'
import { MODAL_STYLES, SHEET_STYLES } from './modalStyles'
import { BOTTOM_SHEET_MOTION } from './motionPresets'

/** Rises from the bottom edge, near the thumb: for the phone's choices and short forms. */
export function Sheet(modal: ModalProps) {
  return (
    <Modal
      {...modal}
      surface={{
        motion: BOTTOM_SHEET_MOTION,
        frame: 'items-end justify-center pt-[calc(2rem+var(--spacing-safe-top))]',
        look: classNames(
          'relative max-h-full w-full max-w-xl overflow-hidden rounded-b-none border-b-0 pb-safe-bottom',
          MODAL_STYLES.MODAL_BORDER,
          'rounded-t-2xl',
        ),
        grabBar: <div aria-hidden className={classNames('absolute inset-x-0 top-2', SHEET_STYLES.DRAG_HANDLE)} />,
      }}
    />
  )
}
