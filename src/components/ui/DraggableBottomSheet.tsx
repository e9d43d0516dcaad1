import { ChevronUp, X } from 'lucide-react'
import { type ReactNode, type TouchEvent, useEffect, useEffectEvent, useId, useRef, useState } from 'react'
import { ToastPlace } from '../../providers/ToastContainer'
import { classNames } from '../../utils/classNames'
import { IconButton } from './Button'
import { MODAL_STYLES, SHEET_STYLES } from './modalStyles'

const MIN_HEIGHT_PX = 60
const MAX_WINDOW_SHARE = 0.85
const SNAP_PX = 50

interface DraggableBottomSheetProps {
  isOpen: boolean
  onClose?: () => void
  /** Resting heights, as lengths of a style sheet. */
  collapsedHeight?: string
  expandedHeight?: string
  title?: ReactNode
  subtitle?: ReactNode
  icon?: ReactNode
  /** Stands under the header while the sheet is collapsed. */
  peekContent?: ReactNode
  children?: ReactNode
  /** Stays in sight below the body while that scrolls. */
  footer?: ReactNode
  className?: string
  showCloseButton?: boolean
  zIndex?: number
  defaultExpanded?: boolean
  onExpandChange?: (isExpanded: boolean) => void
  /** Shows the body also while collapsed, in place of the peek content. */
  showContentCollapsed?: boolean
}

/** A panel over a map that rests low or high. What lies behind stays in use while it is low; a `Sheet` asks for an answer. */
export function DraggableBottomSheet({ isOpen, ...sheet }: DraggableBottomSheetProps) {
  // Each opening starts fresh.
  return isOpen ? <OpenSheet {...sheet} /> : null
}

function OpenSheet({
  onClose,
  collapsedHeight = '140px',
  expandedHeight = '85dvh',
  title,
  subtitle,
  icon,
  peekContent,
  children,
  footer,
  className = '',
  showCloseButton = true,
  zIndex = 50,
  defaultExpanded = false,
  onExpandChange,
  showContentCollapsed = false,
}: Omit<DraggableBottomSheetProps, 'isOpen'>) {
  const [isExpanded, setIsExpanded] = useState(defaultExpanded)
  const panel = useRef<HTMLElement>(null)
  const { offsetPx, isDragging, handlers } = useHandleDrag(panel, isExpanded, setIsExpanded)
  const bodyId = useId()
  const isBodyShown = isExpanded || showContentCollapsed

  const report = useEffectEvent((state: boolean) => onExpandChange?.(state))
  useEffect(() => report(isExpanded), [isExpanded])

  return (
    <>
      {isExpanded && (
        <div
          aria-hidden
          onClick={() => setIsExpanded(false)}
          className="fixed inset-0 animate-fade-in bg-night/60 backdrop-blur-sm"
          style={{ zIndex: zIndex - 1 }}
        />
      )}
      <section
        ref={panel}
        aria-label={typeof title === 'string' ? title : undefined}
        className={classNames(
          'fixed inset-x-0 bottom-0 flex max-h-[95dvh] flex-col overflow-hidden rounded-t-2xl border-b-0 bg-raised pb-safe-bottom shadow-raised',
          MODAL_STYLES.MODAL_BORDER,
          !isDragging && 'transition-[height] duration-300 ease-out',
          className,
        )}
        style={{ zIndex, height: `calc(${isExpanded ? expandedHeight : collapsedHeight} + ${offsetPx}px)` }}
      >
        <div {...handlers} className="relative shrink-0 touch-none border-b pt-2">
          <div className={SHEET_STYLES.DRAG_HANDLE} />
          <div className="flex min-h-14 items-center gap-3 px-4 py-2">
            {icon && (
              <span className="grid size-10 shrink-0 place-items-center rounded-xl border bg-card text-primary">
                {icon}
              </span>
            )}
            <span className="min-w-0 flex-1">
              {title && <span className="line-clamp-2 leading-snug font-semibold wrap-anywhere">{title}</span>}
              {subtitle && <span className="block truncate text-sm text-muted-foreground">{subtitle}</span>}
            </span>
            <button
              type="button"
              aria-label={isExpanded ? 'Show less' : 'Show more'}
              aria-expanded={isExpanded}
              aria-controls={bodyId}
              onClick={() => {
                navigator.vibrate?.(5)
                setIsExpanded(!isExpanded)
              }}
              // The whole handle is its target.
              className="grid size-11 shrink-0 place-items-center rounded-xl text-muted-foreground after:absolute after:inset-0"
            >
              <ChevronUp
                className={classNames('size-5 transition-transform duration-300', isExpanded && 'rotate-180')}
              />
            </button>
            {isExpanded && showCloseButton && onClose && (
              <IconButton icon={X} label="Close panel" onClick={onClose} className="relative z-1" />
            )}
          </div>
        </div>
        {!isBodyShown && peekContent && <div className="px-4 py-3">{peekContent}</div>}
        <div
          id={bodyId}
          hidden={!isBodyShown}
          className={classNames('min-h-0 flex-1 scroll-py-4 overflow-y-auto px-4 pt-4', footer ? 'pb-4' : 'pb-10')}
        >
          {children}
        </div>
        <ToastPlace />
        {isBodyShown && footer && <footer className="shrink-0 border-t px-4 py-3">{footer}</footer>}
      </section>
    </>
  )
}

/** The panel's height follows a finger on its handle and snaps to one of the two when the finger lifts. */
function useHandleDrag(
  panel: { current: HTMLElement | null },
  isExpanded: boolean,
  setIsExpanded: (isExpanded: boolean) => void,
) {
  const [drag, setDrag] = useState<{ startY: number; startHeightPx: number; offsetPx: number } | null>(null)

  function end() {
    if (!drag) return
    setDrag(null)
    if (isExpanded && drag.offsetPx < -SNAP_PX) setIsExpanded(false)
    if (!isExpanded && drag.offsetPx > SNAP_PX) setIsExpanded(true)
  }

  return {
    offsetPx: drag?.offsetPx ?? 0,
    isDragging: drag !== null,
    handlers: {
      onTouchStart(event: TouchEvent) {
        const touch = event.touches[0]
        if (touch && panel.current) {
          setDrag({ startY: touch.clientY, startHeightPx: panel.current.offsetHeight, offsetPx: 0 })
        }
      },
      onTouchMove(event: TouchEvent) {
        const touch = event.touches[0]
        if (!drag || !touch) return
        // A sheet that rests higher than that is not pulled down by a finger that goes up.
        const highest = Math.max(0, window.innerHeight * MAX_WINDOW_SHARE - drag.startHeightPx)
        const offsetPx = Math.min(highest, Math.max(MIN_HEIGHT_PX - drag.startHeightPx, drag.startY - touch.clientY))
        setDrag({ ...drag, offsetPx })
      },
      onTouchEnd: end,
      onTouchCancel: end,
    },
  }
}
