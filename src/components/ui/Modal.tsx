import { X } from 'lucide-react'
import * as Primitive from 'radix-ui/dialog'
import { type KeyboardEvent, type MouseEvent, type ReactNode, type Ref, useContext, useRef, useState } from 'react'
import { ToastPlace } from '../../providers/ToastContainer'
import { classNames } from '../../utils/classNames'
import { AnimatePresence } from './AnimatePresence'
import { IconButton } from './Button'
import { DiscardQuestion } from './DiscardQuestion'
import { readPath, returnFocus } from './focusPath'
import { MotionDiv } from './MotionDiv'
import { MODAL_STYLES } from './modalStyles'
import { FADE_MOTION, type MotionPreset } from './motionPresets'
import { ScreenBehind } from './screenBehind'
import { useEntryGuard } from './useEntryGuard'
import { useReturnedFocus } from './useReturnedFocus'
import { useSpentTouch } from './useSpentTouch'

export interface ModalProps {
  /** Left out where the dialog is drawn only while it is open; with it, the dialog also has its way out. */
  isOpen?: boolean
  onClose: () => void
  title: string
  description?: ReactNode
  children?: ReactNode
  /** Buttons under the content. */
  footer?: ReactNode
  /** While something runs that must not be left, nothing closes the dialog. */
  isLocked?: boolean
  /** A press beside the dialog does not throw away what was entered. Forms notice by themselves what is typed. */
  hasEntries?: boolean
  /** Cross, Escape, the browser's Back and `leaveForm` ask before entries are thrown away. */
  isForm?: boolean
  /** All that was typed into the form is stored: it closes without a question. */
  isSaved?: boolean
  /** What the main button does, for those who end a line of text with Enter. */
  onEnter?: () => void
  closeLabel?: string
  className?: string
}

interface ModalSurface {
  motion: MotionPreset
  /** Lighter than the usual one, where what lies behind is still read. */
  backdrop?: string
  /** Places the surface on the screen. */
  frame: string
  frameRef?: Ref<HTMLDivElement>
  look: string
  /** Gets what a pull does: it asks first where something was typed. */
  grabBar?: (onPulledDown: () => void) => ReactNode
  icon?: ReactNode
  /** Lets the content reach the edges. */
  isFlush?: boolean
  /** A round button that a finger finds at once. */
  hasLargeClose?: boolean
  /** Keeps the footer in sight also where all else scrolls. */
  hasPinnedFooter?: boolean
}

type ModalContentProps = Omit<ModalProps, 'isOpen'> & { surface: ModalSurface }

/** What dialogs, sheets and panels share: layer, backdrop, focus kept inside and given back, header and footer. */
export function Modal({ isOpen: isWanted = true, ...content }: ModalProps & { surface: ModalSurface }) {
  const isBehind = useContext(ScreenBehind)
  // What opens there asks for something; what was open waits with its entries.
  const [hasOpenedBehind] = useState(isBehind)
  const isOpen = isWanted && (!isBehind || hasOpenedBehind)
  return (
    <Primitive.Root open={isOpen} onOpenChange={(open) => !open && content.onClose()}>
      <AnimatePresence>
        {isOpen && (
          <Primitive.Portal key="modal" forceMount>
            {/* The library's own overlay adds a style sheet to hold the page behind, which takes an old phone longer
                than all else in here. No screen with dialogs scrolls as a page. */}
            <MotionDiv
              {...FADE_MOTION}
              // Phones of one maker report taps only on what hears them.
              onClick={() => {}}
              className={classNames(
                'pointer-events-auto fixed inset-0',
                MODAL_STYLES.MODAL_Z_INDEX,
                content.surface.backdrop ?? MODAL_STYLES.MODAL_BACKDROP,
              )}
            />
            <ModalContent {...content} />
          </Primitive.Portal>
        )}
      </AnimatePresence>
    </Primitive.Root>
  )
}

function ModalContent(props: ModalContentProps) {
  const { surface, title, description, children, footer, isLocked = false, className, onClose } = props
  const { closeLabel = 'Close', isForm = false, isSaved = false, hasEntries: isChanged = false } = props
  const giveFocusBack = useReturnedFocus()
  const lastFocusPath = useRef<Element[]>([])
  const guard = useEntryGuard({ isForm, isChanged, isSaved, isLocked, onClose })
  useSpentTouch()

  function hearEscape(event: globalThis.KeyboardEvent) {
    if (isLocked || guard.hasEntries || isOpenList(event.target)) event.preventDefault()
    if (isLocked || !guard.hasEntries || isOpenList(event.target)) return
    if (guard.isAsking) guard.keepEditing()
    else guard.ask()
  }

  return (
    <div
      ref={surface.frameRef}
      className={classNames('pointer-events-none fixed inset-0 flex', MODAL_STYLES.MODAL_Z_INDEX, surface.frame)}
    >
      <Primitive.Content
        forceMount
        asChild
        {...(!description && { 'aria-describedby': undefined })}
        onOpenAutoFocus={focusDialogItself}
        onCloseAutoFocus={giveFocusBack}
        onEscapeKeyDown={hearEscape}
        onInteractOutside={(event) =>
          (isLocked || props.hasEntries || (isForm && !isSaved) || isInAlert(event.target)) && event.preventDefault()
        }
      >
        <MotionDiv
          {...surface.motion}
          // Not what is typed into a dialog above.
          onInput={({ target, currentTarget }) => currentTarget.contains(target as Element) && guard.touch()}
          onFocus={({ target, currentTarget }) => {
            const path = lastFocusPath.current
            lastFocusPath.current = readPath(target).filter((element) => currentTarget.contains(element))
            // What had the focus is gone, and the library would begin again at the top.
            if (target === currentTarget && path[0]?.isConnected === false) returnFocus(path)
          }}
          onKeyDown={(event) => {
            if (!props.onEnter || isLocked || !endsLine(event)) return
            event.preventDefault()
            props.onEnter()
          }}
          className={classNames(
            'pointer-events-auto flex flex-col bg-raised shadow-raised outline-none',
            surface.look,
            // A phone on its side has no room for content that scrolls between fixed ends.
            !surface.isFlush && 'short:overflow-y-auto',
            className,
          )}
        >
          {surface.grabBar?.(guard.close)}
          <header className={classNames('flex items-start gap-3', MODAL_STYLES.MODAL_HEADER)}>
            {surface.icon}
            <div className="min-w-0 flex-1 self-center">
              <Primitive.Title className="font-semibold">{title}</Primitive.Title>
              {description && (
                <Primitive.Description className="mt-0.5 text-sm text-muted-foreground">
                  {description}
                </Primitive.Description>
              )}
            </div>
            <IconButton
              icon={X}
              label={closeLabel}
              size={surface.hasLargeClose ? 'lg' : 'sm'}
              disabled={isLocked}
              onMouseDown={keepFocus}
              onClick={guard.close}
              className={surface.hasLargeClose ? 'rounded-full! border border-border-strong bg-card' : CLOSE_IN_LINE}
            />
          </header>
          {/* A camera's buttons lie on its picture, at the lower edge. */}
          {surface.isFlush && <ToastPlace />}
          <div
            // Some forms save a field as it is left. The question takes the focus too, but what it asks about must not be stored;
            // and whoever looks something up in another window is still typing.
            onBlurCapture={(event) =>
              (guard.isAsking || document.activeElement === event.target) && event.stopPropagation()
            }
            className={classNames(
              'min-h-0 flex-1 scroll-py-4 overflow-y-auto',
              !surface.isFlush && `${MODAL_STYLES.MODAL_BODY} short:flex-none short:overflow-visible`,
            )}
          >
            {children}
          </div>
          {!surface.isFlush && <ToastPlace />}
          {(footer || guard.isAsking) && (
            <footer
              className={classNames(
                'flex flex-wrap justify-end gap-3',
                MODAL_STYLES.MODAL_FOOTER,
                surface.hasPinnedFooter && 'sticky bottom-0 bg-raised!',
              )}
            >
              {guard.isAsking ? <DiscardQuestion onKeep={guard.keepEditing} onDiscard={guard.discard} /> : footer}
            </footer>
          )}
        </MotionDiv>
      </Primitive.Content>
    </div>
  )
}

/** Its cross ends where the content ends, and its larger form for fingers makes the header no higher. */
const CLOSE_IN_LINE = '-mr-3 pointer-coarse:-my-1 pointer-coarse:-mr-4'

/** For buttons that throw away what was typed: some forms save a field as it is left. */
export function keepFocus(event: MouseEvent): void {
  event.preventDefault()
}

/** So that a screen reader begins with the title, and no button waits under the Enter key. */
function focusDialogItself(event: Event): void {
  event.preventDefault()
  if (event.currentTarget instanceof HTMLElement) event.currentTarget.focus()
}

const NO_LINES = ['button', 'checkbox', 'radio', 'range', 'file', 'submit']

/** Enter in an entry of this dialog, not in a list, a longer text or a dialog above. */
function endsLine({ key, target, currentTarget, defaultPrevented, nativeEvent }: KeyboardEvent<Element>): boolean {
  return (
    key === 'Enter' &&
    !defaultPrevented &&
    !nativeEvent.isComposing &&
    target instanceof HTMLInputElement &&
    !NO_LINES.includes(target.type) &&
    currentTarget.contains(target)
  )
}

/** Escape first closes the selection list that is open inside the dialog. */
function isOpenList(target: EventTarget | null): boolean {
  return target instanceof Element && target.matches('[role="combobox"][aria-expanded="true"]')
}

/** Toasts and alert pop-ups lie above every dialog: answering one is no press outside. */
function isInAlert(target: EventTarget | null): boolean {
  return target instanceof Element && target.closest('[role="alert"], [data-alarm]') !== null
}
