import { CircleAlert, CircleCheck, Info, TriangleAlert, X } from 'lucide-react'
import { useEffect, useSyncExternalStore } from 'react'
import { createPortal } from 'react-dom'
import { classNames } from '../utils/classNames'
import type { Toast, ToastType } from './ToastProvider'

const LOOKS: Record<ToastType, { icon: typeof Info; text: string; strip: string }> = {
  success: { icon: CircleCheck, text: 'text-success', strip: 'bg-success' },
  error: { icon: CircleAlert, text: 'text-destructive', strip: 'bg-destructive' },
  warning: { icon: TriangleAlert, text: 'text-warning', strip: 'bg-warning' },
  info: { icon: Info, text: 'text-primary', strip: 'bg-primary' },
}

interface ToastContainerProps {
  toasts: Toast[]
  removeToast: (id: string) => void
}

/** Too small for toasts that lie over the page: they would cover what a thumb is after. */
export const PHONE_QUERY = '(width < 40rem), (height < 32rem)'

const placeChanges = new EventTarget()

export function ToastContainer({ toasts, removeToast }: ToastContainerProps) {
  const place = useToastPlace()
  if (toasts.length === 0) return null
  return createPortal(
    <div
      className={classNames(
        'pointer-events-none flex flex-col items-center gap-1.5',
        place === document.body
          ? 'fixed inset-x-4 top-[calc(76px+var(--spacing-safe-top))] z-emergency sm:right-[max(1rem,var(--spacing-safe-right))] sm:left-auto sm:items-end [body:has([data-alarm])_&]:top-auto [body:has([data-alarm])_&]:bottom-[max(5rem,var(--spacing-safe-bottom))]'
          : 'px-3 py-2',
      )}
    >
      {toasts.map((toast) => (
        <ToastItem key={toast.id} toast={toast} onDismiss={() => removeToast(toast.id)} />
      ))}
    </div>,
    place,
  )
}

/**
 * Where a phone shows toasts: in the page's flow, so that they lie over no button. Stands above the buttons at the lower
 * edge, which then stay where they are. Of several, the last one in sight has them.
 */
export function ToastPlace() {
  useEffect(() => {
    const tell = () => void placeChanges.dispatchEvent(new Event('change'))
    tell()
    return tell
  }, [])
  return <div data-toast-place className="shrink-0" />
}

/** The page's body where toasts lie over it. */
export function useToastPlace(): Element {
  return useSyncExternalStore(watchPlaces, findToastPlace)
}

/** For what must be seen at once on any screen, and cover nothing: the place of the page, or of the dialog over it. */
export function usePlaceInSight(): Element {
  return useSyncExternalStore(watchPlaces, findPlaceInSight)
}

const findToastPlace = () => (window.matchMedia?.(PHONE_QUERY).matches ? findPlaceInSight() : document.body)

/** Without one, beside the app's root, which an open dialog hides from screen readers. */
function findPlaceInSight(): Element {
  const places = [...document.querySelectorAll('[data-toast-place]')]
  return places.findLast((place) => place.getClientRects().length > 0) ?? document.body
}

function watchPlaces(onChange: () => void): () => void {
  const screen = window.matchMedia?.(PHONE_QUERY)
  const sources = [placeChanges, ...(screen ? [screen] : [])]
  for (const source of sources) source.addEventListener('change', onChange)
  return () => {
    for (const source of sources) source.removeEventListener('change', onChange)
  }
}

export function ToastItem({ toast, onDismiss }: { toast: Toast; onDismiss: () => void }) {
  const { icon: Icon, text, strip } = LOOKS[toast.type]
  const { onUndo, onRetry, onResume } = toast
  return (
    <div
      role="alert"
      aria-live="polite"
      className="pointer-events-auto relative w-full max-w-96 animate-toast-in overflow-hidden rounded-xl border bg-raised shadow-raised sm:w-96 sm:[--toast-from:16px_0]"
    >
      <div className={classNames('absolute inset-x-0 top-0 h-0.5', strip)} />
      <div className="flex items-start gap-3 py-3 pr-2 pl-4">
        <Icon aria-hidden className={classNames('mt-0.5 size-5 shrink-0', text)} />
        <div className="min-w-0 flex-1 py-0.5 text-sm">
          <p className="wrap-anywhere font-semibold">{toast.title}</p>
          {toast.message && <p className="mt-0.5 wrap-anywhere text-muted-foreground">{toast.message}</p>}
          {(onUndo || onRetry || onResume) && (
            <div className="mt-2 flex gap-2">
              {onUndo && <ToastAction label="Undo" run={onUndo} onDismiss={onDismiss} />}
              {onRetry && <ToastAction label="Retry" run={onRetry} onDismiss={onDismiss} />}
              {onResume && <ToastAction label="Resume" run={onResume} onDismiss={onDismiss} />}
            </div>
          )}
        </div>
        {toast.dismissible && (
          <button
            type="button"
            aria-label="Dismiss"
            onClick={onDismiss}
            className="relative -mt-1 grid size-8 shrink-0 place-items-center rounded-lg text-muted-foreground transition-colors after:absolute after:-inset-1.5 hover:bg-foreground/5 hover:text-foreground"
          >
            <X aria-hidden className="size-4" />
          </button>
        )}
      </div>
      {toast.showProgress && toast.duration > 0 && (
        <div
          className={classNames('absolute inset-x-0 bottom-0 h-0.5 origin-left animate-time-left', strip)}
          style={{ animationDuration: `${toast.duration}ms` }}
        />
      )}
    </div>
  )
}

function ToastAction({ label, run, onDismiss }: { label: string; run: () => void; onDismiss: () => void }) {
  return (
    <button
      type="button"
      onClick={() => {
        run()
        onDismiss()
      }}
      className="min-h-9 rounded-lg border border-border-strong px-3 font-semibold transition-colors hover:bg-foreground/5 pointer-coarse:min-h-11"
    >
      {label}
    </button>
  )
}
