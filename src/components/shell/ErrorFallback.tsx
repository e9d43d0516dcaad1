import { ChevronDown, House, RotateCw, TriangleAlert } from 'lucide-react'
import { useEffect } from 'react'
import { SUPPORT_EMAIL } from '../../config/buildSettings'
import { createLogger } from '../../config/logger'
import { Button } from '../ui/Button'

const logger = createLogger('ErrorBoundary')

interface ErrorFallbackProps {
  error?: Error | null
  onRetry?: () => void
  onGoHome?: () => void
  onReload?: () => void
}

/** The error page, dark in every theme. */
export function ErrorFallback({ error, onRetry, onGoHome, onReload }: ErrorFallbackProps) {
  if (error) logger.error('ErrorFallback displaying error:', error)
  // Perhaps code was missing: an officer whose line is back for a moment has no time to lose.
  useEffect(() => {
    if (!onRetry) return
    window.addEventListener('online', onRetry)
    return () => window.removeEventListener('online', onRetry)
  }, [onRetry])
  return (
    <main className="dark flex min-h-dvh items-center justify-center bg-background p-screen text-foreground">
      <div role="alert" className="w-full max-w-md rounded-2xl border bg-card p-6 text-center shadow-raised sm:p-8">
        <span className="mx-auto grid size-16 place-items-center rounded-full border border-destructive/25 bg-destructive/10 text-destructive">
          <TriangleAlert className="size-7" />
        </span>
        <h1 className="mt-5 text-xl font-bold tracking-tight">Something went wrong</h1>
        <p className="mt-2 text-sm text-pretty text-muted-foreground">
          We encountered an unexpected error. Don't worry, your data is safe. Try refreshing the page or going back to
          the dashboard.
        </p>
        {error && (
          <details className="group mt-5 rounded-xl border bg-field text-left text-sm">
            <summary className="flex min-h-11 cursor-pointer items-center justify-between gap-3 px-4 font-medium text-muted-foreground select-none group-open:text-foreground">
              View error details
              <ChevronDown aria-hidden className="size-4 shrink-0 transition-transform group-open:rotate-180" />
            </summary>
            <p className="border-t px-4 py-3 font-mono wrap-anywhere text-destructive">
              {error.name}: {error.message}
            </p>
          </details>
        )}
        <div className="mt-6 flex flex-col gap-3 sm:flex-row *:flex-1">
          {onRetry && (
            <Button variant="primary" icon={RotateCw} onClick={onRetry}>
              Try Again
            </Button>
          )}
          {onGoHome && (
            <Button icon={House} onClick={onGoHome}>
              Go to Dashboard
            </Button>
          )}
          {!onRetry && !onGoHome && (
            <Button variant="primary" icon={RotateCw} onClick={onReload}>
              Reload Page
            </Button>
          )}
        </div>
        <p className="mt-6 text-sm text-muted-foreground">
          If this problem persists, please contact support at{' '}
          <a href={`mailto:${SUPPORT_EMAIL}`} className="font-medium text-primary hover:underline">
            {SUPPORT_EMAIL}
          </a>
        </p>
      </div>
    </main>
  )
}
