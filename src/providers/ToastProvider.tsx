import { createContext, type ReactNode, useContext, useState } from 'react'
import { MINUTE_MS, TOAST_DEFAULT_DURATION_MS } from '../config/constants'
import { PHONE_QUERY, ToastContainer } from './ToastContainer'

export type ToastType = 'success' | 'error' | 'warning' | 'info'

export interface Toast {
  id: string
  type: ToastType
  title: string
  message?: string
  /** Milliseconds from when it shows; 0 keeps the toast until it is dismissed. */
  duration: number
  dismissible: boolean
  onUndo?: () => void
  onRetry?: () => void
  /** Leads to what is under way already. */
  onResume?: () => void
  /** Shows the time left as a bar. */
  showProgress?: boolean
}

type NewToast = Omit<Toast, 'id' | 'duration' | 'dismissible'> & Partial<Pick<Toast, 'duration' | 'dismissible'>>

export interface ToastContextValue {
  /** Oldest first; on a phone some of them may still wait for room. */
  readonly toasts: Toast[]
  /** Gives the toast's id, as do the short forms below. */
  addToast: (toast: NewToast) => string
  removeToast: (id: string) => void
  /** For when there is nothing left to repeat: the message stays as long as one without "Retry". */
  endRetry: (id: string) => void
  clearAll: () => void
  success: (title: string, message?: string, options?: { onUndo?: () => void }) => string
  error: (title: string, message?: string, options?: Pick<Toast, 'onRetry' | 'onResume'>) => string
  warning: (title: string, message?: string) => string
  info: (title: string, message?: string) => string
}

const UNDO_DURATION_MS = 6000
const ERROR_DURATION_MS = 8000
const MOST_ON_A_PHONE = 2

const ToastContext = createContext<ToastContextValue | null>(null)

export function ToastProvider({ children }: { children: ReactNode }) {
  const [toasts, showToasts] = useState<Toast[]>([])
  // One object for the life of the page: screens name it in their effects, and a toast must not run those again.
  const [value] = useState(() => createToasts(showToasts))
  return (
    <ToastContext value={value}>
      {children}
      <ToastContainer toasts={toasts} removeToast={value.removeToast} />
    </ToastContext>
  )
}

export function useToast(): ToastContextValue {
  const value = useContext(ToastContext)
  if (!value) throw new Error('useToast must be used within a ToastProvider')
  return value
}

function createToasts(show: (toasts: Toast[]) => void): ToastContextValue {
  let toasts: Toast[] = []
  const passingIds = new Set<string>()

  function change(next: Toast[]) {
    toasts = next
    const shown = chooseShown(toasts, passingIds)
    for (const toast of shown) {
      if (toast.duration === 0 || passingIds.has(toast.id)) continue
      passingIds.add(toast.id)
      letPass(toast)
    }
    show(shown)
  }
  /** What stays longer than usual must be read: whoever has pocketed the phone meanwhile still has the whole time. */
  function letPass(toast: Toast) {
    const { id, duration } = toast
    const mustBeRead = duration > TOAST_DEFAULT_DURATION_MS && duration <= MINUTE_MS
    const isWaiting = mustBeRead && document.visibilityState === 'hidden'
    const timer = isWaiting ? undefined : setTimeout(() => removeToast(id), duration)
    if (!mustBeRead) return
    const beginAnew = () => {
      clearTimeout(timer)
      if (passingIds.has(id)) letPass(toast)
    }
    document.addEventListener('visibilitychange', beginAnew, { once: true })
  }
  function removeToast(id: string) {
    passingIds.delete(id)
    change(toasts.filter((toast) => toast.id !== id))
  }
  function addToast(toast: NewToast) {
    const added: Toast = {
      ...toast,
      id: `toast-${Date.now()}-${Math.random().toString(36).slice(2, 11)}`,
      duration: toast.duration ?? TOAST_DEFAULT_DURATION_MS,
      dismissible: toast.dismissible ?? true,
    }
    change([...toasts.filter((earlier) => !isRepetition(added, earlier)), added])
    return added.id
  }
  function endRetry(id: string) {
    if (!toasts.some((toast) => toast.id === id && toast.onRetry)) return
    const ended = { onRetry: undefined, duration: ERROR_DURATION_MS }
    change(toasts.map((toast) => (toast.id === id ? { ...toast, ...ended } : toast)))
  }

  return {
    get toasts() {
      return toasts
    },
    addToast,
    removeToast,
    endRetry,
    clearAll: () => change([]),
    success: (title, message, { onUndo } = {}) =>
      addToast({
        type: 'success',
        title,
        message,
        ...(onUndo && { onUndo, duration: UNDO_DURATION_MS, showProgress: true }),
      }),
    error: (title, message, options = {}) => {
      const isAnswered = options.onRetry || options.onResume
      return addToast({ type: 'error', title, message, ...options, duration: isAnswered ? 0 : ERROR_DURATION_MS })
    },
    warning: (title, message) => addToast({ type: 'warning', title, message }),
    info: (title, message) => addToast({ type: 'info', title, message }),
  }
}

/** Whether one replaces the other: the same words, save where each has an "Undo" or a "Retry" of its own. */
function isRepetition(added: Toast, earlier: Toast): boolean {
  const hasAction = [added, earlier].some(({ onUndo, onRetry, onResume }) => onUndo || onRetry || onResume)
  return !hasAction && earlier.title === added.title && earlier.message === added.message
}

/**
 * On a phone the others wait: one that stays leaves the second place to those that pass, and none of these gives way once it
 * has begun. What stays until somebody acts comes before what stays for an hour.
 */
function chooseShown(toasts: Toast[], passingIds: Set<string>): Toast[] {
  if (!window.matchMedia?.(PHONE_QUERY).matches) return toasts
  const isStaying = ({ duration }: Toast) => duration === 0 || duration > MINUTE_MS
  const passing = toasts.filter((toast) => !isStaying(toast) && passingIds.has(toast.id))
  const next = toasts.filter((toast) => !isStaying(toast) && !passingIds.has(toast.id))
  const [staying, ...furtherStaying] = toasts.filter(isStaying).sort((one, other) => one.duration - other.duration)
  const chosen = [...passing, ...(staying ? [staying] : []), ...next, ...furtherStaying].slice(0, MOST_ON_A_PHONE)
  return toasts.filter((toast) => chosen.includes(toast))
}
