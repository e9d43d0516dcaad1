import { type PointerEvent, type ReactNode, useRef } from 'react'
import { useMediaQuery } from '../../controllers/useMediaQuery'
import { classNames } from '../../utils/classNames'
import { Modal, type ModalProps } from './Modal'
import { MODAL_STYLES, SHEET_STYLES } from './modalStyles'
import { BOTTOM_SHEET_MOTION, MODAL_MOTION } from './motionPresets'
import { useKeyboardFrame } from './useKeyboardFrame'

const WIDE_QUERIES = { sm: '(width >= 40rem)', md: '(width >= 48rem)' }

interface SheetProps extends ModalProps {
  /** From which width on it is a panel in the middle of the screen. */
  centredFrom?: keyof typeof WIDE_QUERIES
  /** Before the title. */
  icon?: ReactNode
}

/**
 * Rises from the bottom edge, near the thumb: for the phone's choices and short forms. The main button belongs
 * into `footer`, which stays in sight above the keyboard. Pulling the bar down closes it, but asks first where something
 * was typed into a form.
 */
export function Sheet({ centredFrom = 'md', icon, ...modal }: SheetProps) {
  const isCentred = useMediaQuery(WIDE_QUERIES[centredFrom])
  const frame = useKeyboardFrame()

  return (
    <Modal
      {...modal}
      surface={{
        frameRef: frame,
        hasPinnedFooter: true,
        icon,
        ...(isCentred
          ? {
              motion: MODAL_MOTION,
              frame: 'items-center justify-center p-4 pb-[calc(1rem+var(--keyboard-height,0px))]',
              look: `max-h-full w-full max-w-lg overflow-hidden ${MODAL_STYLES.MODAL_BORDER} rounded-2xl`,
            }
          : {
              motion: BOTTOM_SHEET_MOTION,
              frame:
                'items-end justify-center pt-[calc(1rem+var(--spacing-safe-top))] pb-[var(--keyboard-height,0px)] transition-[padding] duration-200',
              look: classNames(
                'relative max-h-full w-full overflow-hidden rounded-t-2xl border-b-0 pb-safe-bottom in-[.keyboard-open]:pb-0',
                MODAL_STYLES.MODAL_BORDER,
              ),
              grabBar: (onPulledDown) => !modal.isLocked && <GrabBar onPulledDown={onPulledDown} />,
            }),
      }}
    />
  )
}

const CLOSING_PULL_PX = 80

/** Only a finger or mouse needs it: the cross and Escape do the same. */
function GrabBar({ onPulledDown }: { onPulledDown: () => void }) {
  const startY = useRef<number | null>(null)

  function follow(event: PointerEvent<HTMLElement>) {
    if (startY.current === null) return
    const sheet = event.currentTarget.parentElement
    if (sheet) sheet.style.translate = `0 ${Math.max(0, event.clientY - startY.current)}px`
  }

  function release(event: PointerEvent<HTMLElement>) {
    const sheet = event.currentTarget.parentElement
    if (startY.current === null || !sheet) return
    const isClosing = event.type === 'pointerup' && event.clientY - startY.current > CLOSING_PULL_PX
    startY.current = null
    const settle = () => {
      sheet.style.transition = 'translate 200ms ease-out'
      sheet.style.translate = ''
    }
    if (!isClosing) return settle()
    onPulledDown()
    // A sheet that asks first whether to discard its entries comes back up.
    setTimeout(settle, 300)
  }

  return (
    <div
      aria-hidden
      onPointerDown={(event) => {
        startY.current = event.clientY
        event.currentTarget.setPointerCapture(event.pointerId)
        if (event.currentTarget.parentElement) event.currentTarget.parentElement.style.transition = 'none'
      }}
      onPointerMove={follow}
      onPointerUp={release}
      onPointerCancel={release}
      // As high as the header, and clear of its cross.
      className="absolute inset-x-16 top-0 z-1 h-14 cursor-grab touch-none pt-2"
    >
      <div className={SHEET_STYLES.DRAG_HANDLE} />
    </div>
  )
}
