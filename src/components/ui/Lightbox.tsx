import { ChevronLeft, ChevronRight, X } from 'lucide-react'
import * as Primitive from 'radix-ui/dialog'
import { type ReactNode, useEffect, useEffectEvent } from 'react'
import { ToastPlace } from '../../providers/ToastContainer'
import { capitalize } from '../../utils/capitalize'
import { IconButton } from './Button'
import { MotionDiv } from './MotionDiv'
import { FADE_MOTION } from './motionPresets'
import { useBackToClose } from './useBackToClose'
import { useReturnedFocus } from './useReturnedFocus'

interface LightboxProps {
  /** Names the layer and its buttons for people who do not see it, such as "report media". */
  subject: string
  onClose: () => void
  /** Left out when there is nothing else to show. */
  onPrevious?: () => void
  onNext?: () => void
  children: ReactNode
  /** Lines under what is shown. */
  caption?: ReactNode
  /** What the buttons are called, in place of names made of the subject. */
  labels?: { close: string; previous: string; next: string }
}

/** One picture or video over everything else, also over an open dialog. A press beside it closes. */
export function Lightbox({ subject, onClose, onPrevious, onNext, children, caption, labels }: LightboxProps) {
  const { close, previous, next } = labels ?? {
    close: `Close ${subject} viewer`,
    previous: 'Previous media item',
    next: 'Next media item',
  }
  const giveFocusBack = useReturnedFocus()
  useBackToClose(true, onClose)
  const hearArrows = useEffectEvent(({ key }: KeyboardEvent) => {
    if (key === 'ArrowLeft') onPrevious?.()
    if (key === 'ArrowRight') onNext?.()
  })
  useEffect(() => {
    document.addEventListener('keydown', hearArrows)
    return () => document.removeEventListener('keydown', hearArrows)
  }, [])

  return (
    <Primitive.Root open onOpenChange={(isOpen) => !isOpen && onClose()}>
      <Primitive.Portal forceMount>
        {/* The overlay keeps the page behind from scrolling. */}
        <Primitive.Overlay forceMount className="fixed inset-0 z-lightbox" />
        <Primitive.Content
          forceMount
          asChild
          aria-describedby={undefined}
          onCloseAutoFocus={giveFocusBack}
          // It fills the screen: only alerts lie outside.
          onInteractOutside={(event) => event.preventDefault()}
        >
          <MotionDiv
            {...FADE_MOTION}
            onClick={(event) => event.target === event.currentTarget && onClose()}
            className="dark pointer-events-auto fixed inset-0 z-lightbox flex flex-col items-center justify-center gap-4 bg-night px-4 pt-[max(4rem,var(--spacing-safe-top))] pb-[max(1rem,var(--spacing-safe-bottom))] text-foreground outline-none sm:px-20"
          >
            <Primitive.Title className="sr-only">{`${capitalize(subject)} viewer`}</Primitive.Title>
            {children}
            {caption && <div className="max-w-3xl text-center text-sm text-muted-foreground">{caption}</div>}
            {/* A picture may stay open for long: what happens meanwhile is in sight. */}
            <div className="w-full max-w-3xl shrink-0">
              <ToastPlace />
            </div>
            <IconButton
              icon={X}
              label={close}
              size="lg"
              variant="secondary"
              onClick={onClose}
              className="absolute top-[max(0.75rem,var(--spacing-safe-top))] right-[max(1.25rem,var(--spacing-safe-right))] rounded-full!"
            />
            {onPrevious && (
              <IconButton
                icon={ChevronLeft}
                label={previous}
                size="lg"
                variant="secondary"
                onClick={onPrevious}
                className="absolute top-1/2 left-[max(1.25rem,var(--spacing-safe-left))] -translate-y-1/2 rounded-full!"
              />
            )}
            {onNext && (
              <IconButton
                icon={ChevronRight}
                label={next}
                size="lg"
                variant="secondary"
                onClick={onNext}
                className="absolute top-1/2 right-[max(1.25rem,var(--spacing-safe-right))] -translate-y-1/2 rounded-full!"
              />
            )}
          </MotionDiv>
        </Primitive.Content>
      </Primitive.Portal>
    </Primitive.Root>
  )
}
