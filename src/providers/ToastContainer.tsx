import { CircleAlert, CircleCheck, Info, TriangleAlert, X } from 'lucide-react'
import { useEffect, useState, useSyncExternalStore } from 'react'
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

/** Room for two toasts at a time. */
export const PHONE_QUERY = '(width < 40rem), (height < 32rem)'

const placeChanges = new EventTarget()

export function ToastContainer(props: ToastContainerProps) {
  // Looking for their place costs the browser a layout.
  return props.toasts.length > 0 && <PlacedToasts {...props} />
}

function PlacedToasts({ toasts, removeToast }: ToastContainerProps) {
  const place = useToastPlace()
  return createPortal(
    <div
      className={classNames(
        'pointer-events-none flex flex-col items-center gap-1.5',
        place === document.body
          ? 'fixed inset-x-4 top-[calc(76px+var(--spacing-safe-top))] z-emergency sm:right-[max(1rem,var(--spacing-safe-right))] sm:left-auto sm:items-end [body:has([data-alarm])_&]:top-auto [body:has([data-alarm])_&]:bottom-[max(5rem,var(--spacing-safe-bottom))]'
          : // On a wide screen each takes one line: the page above it hardly moves.
            '@container max-h-[50dvh] overflow-y-auto px-3 py-2 xl:items-end xl:px-6 xl:pb-3',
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
 * Where toasts stand: in the page's flow, so that they lie over nothing that a hand is after. Above the buttons at the lower
 * edge, which then stay where they are.
 */
export function ToastPlace() {
  useEffect(() => {
    const tell = () => void placeChanges.dispatchEvent(new Event('change'))
    tell()
    return tell
  }, [])
  return <div data-toast-place className="shrink-0" />
}

/** The place of the page, or of the dialog over it. */
export function useToastPlace(): Element {
  return useSyncExternalStore(watchPlaces, findToastPlace)
}

/** Without one, beside the app's root, which an open dialog hides from screen readers. */
function findToastPlace(): Element {
  const places = [...document.querySelectorAll('[data-toast-place]')]
  return places.findLast((place) => place.getClientRects().length > 0) ?? document.body
}

function watchPlaces(onChange: () => void): () => void {
  placeChanges.addEventListener('change', onChange)
  return () => placeChanges.removeEventListener('change', onChange)
}

/** When each toast first stood on the page (ms). */
const shownSince = new WeakMap<Toast, number>()

/** How long ago that was when it was drawn anew in another place, as a sheet opened or closed; null for a new one. */
function useEarlierTime(toast: Toast): number | null {
  const [earlierMs] = useState(() => {
    const since = shownSince.get(toast)
    return since === undefined ? null : performance.now() - since
  })
  useEffect(() => {
    if (!shownSince.has(toast)) shownSince.set(toast, performance.now())
  }, [toast])
  return earlierMs
}

function ToastItem({ toast, onDismiss }: { toast: Toast; onDismiss: () => void }) {
  const { icon: Icon, text, strip } = LOOKS[toast.type]
  const earlierMs = useEarlierTime(toast)
  const isNew = earlierMs === null
  const { onUndo, onRetry, onResume } = toast
  return (
    <div
      {...(isNew ? { role: 'alert', 'aria-live': 'polite' } : { role: 'group' })}
      className={classNames(
        'pointer-events-auto relative w-full shrink-0 max-w-96 overflow-hidden rounded-xl border bg-raised shadow-raised sm:w-96 sm:[--toast-from:16px_0] @3xl:w-auto @3xl:max-w-full',
        isNew && 'animate-toast-in',
      )}
    >
      <div className={classNames('absolute inset-x-0 top-0 h-0.5', strip)} />
      <div className="flex items-start gap-3 py-3 pr-2 pl-4">
        <Icon aria-hidden className={classNames('mt-0.5 size-5 shrink-0', text)} />
        <div className="min-w-0 flex-1 py-0.5 text-sm @3xl:flex @3xl:flex-wrap @3xl:items-center @3xl:gap-x-3">
          <p className="wrap-anywhere font-semibold">{toast.title}</p>
          {toast.message && (
            <p className="mt-0.5 @3xl:mt-0 wrap-anywhere whitespace-pre-line text-muted-foreground max-sm:max-h-[15dvh] max-sm:overflow-y-auto">
              {toast.message}
            </p>
          )}
          {(onUndo || onRetry || onResume) && (
            <div className="mt-2 flex gap-2 @3xl:mt-0">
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
          style={{ animationDuration: `${toast.duration}ms`, animationDelay: `-${earlierMs ?? 0}ms` }}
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
