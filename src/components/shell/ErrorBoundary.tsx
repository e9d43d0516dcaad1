import { Component, type ErrorInfo, type ReactNode } from 'react'
import { createLogger } from '../../config/logger'
import { STORAGE_KEYS } from '../../config/storageKeys'
import { type ReportContext, reportError } from '../../services/monitoringService'
import { isIgnorableNetworkError } from '../../utils/networkErrors'
import { parseStoredUser, readObfuscatedItem } from '../../utils/obfuscatedStorage'
import { forgetFailedScreens } from '../ui/lazyWithRetry'
import { ErrorFallback } from './ErrorFallback'

const logger = createLogger('ErrorBoundary')

type CaughtInfo = Pick<ErrorInfo, 'componentStack'>

interface ErrorBoundaryProps {
  children?: ReactNode
  fallback?: ReactNode
  onError?: (error: Error, info: CaughtInfo) => void
  /** Also shows the error page for uncaught errors and rejections of the whole page. */
  captureRuntimeErrors?: boolean
}

interface ErrorBoundaryState {
  hasError: boolean
  error: Error | null
  errorInfo: CaughtInfo | null
}

const NO_ERROR: ErrorBoundaryState = { hasError: false, error: null, errorInfo: null }

export class ErrorBoundary extends Component<ErrorBoundaryProps, ErrorBoundaryState> {
  override state = NO_ERROR

  static getDerivedStateFromError(failure: unknown): Partial<ErrorBoundaryState> {
    return { hasError: true, error: toError(failure) }
  }

  override componentDidMount(): void {
    if (!this.props.captureRuntimeErrors) return
    window.addEventListener('error', this.handleWindowError)
    window.addEventListener('unhandledrejection', this.handleUnhandledRejection)
  }

  override componentWillUnmount(): void {
    window.removeEventListener('error', this.handleWindowError)
    window.removeEventListener('unhandledrejection', this.handleUnhandledRejection)
  }

  override componentDidCatch(error: Error, info: ErrorInfo): void {
    logger.error('The error boundary caught an error:', error, info.componentStack)
    this.setState({ errorInfo: info })
    this.tell(error, info, { extra: { componentStack: info.componentStack } })
  }

  handleWindowError = ({ error }: ErrorEvent): void => {
    if (error instanceof Error) this.reportRuntimeError(error, 'window.error')
  }

  handleUnhandledRejection = ({ reason }: PromiseRejectionEvent): void => {
    this.reportRuntimeError(toError(reason), 'unhandledrejection')
  }

  reportRuntimeError = (error: Error, source: string): void => {
    // A dropped connection must not take the patrol screen away.
    if (isIgnorableNetworkError(error)) return
    logger.error(`Global runtime error captured from ${source}`, error)
    if (!this.state.hasError) this.setState({ hasError: true, error, errorInfo: null })
    this.tell(error, { componentStack: source }, { tags: { boundary_source: source } })
  }

  handleRetry = (): void => {
    forgetFailedScreens()
    this.setState(NO_ERROR)
  }

  handleGoHome = (): void => window.location.assign(this.getRecoveryPath())

  handleReload = (): void => window.location.reload()

  getRecoveryPath = (): string => {
    try {
      return parseStoredUser(readObfuscatedItem(STORAGE_KEYS.USER)) ? '/dashboard' : '/login'
    } catch {
      return '/login'
    }
  }

  private tell(error: Error, info: CaughtInfo, context: ReportContext): void {
    this.props.onError?.(error, info)
    reportError(error, context)
  }

  override render(): ReactNode {
    if (!this.state.hasError) return this.props.children
    if (this.props.fallback !== undefined) return this.props.fallback
    return (
      <ErrorFallback
        error={this.state.error}
        onRetry={this.handleRetry}
        onGoHome={this.handleGoHome}
        onReload={this.handleReload}
      />
    )
  }
}

/** Anything can be thrown; the error page needs a name and a message. */
function toError(thrown: unknown): Error {
  if (thrown instanceof Error) return thrown
  return new Error(typeof thrown === 'string' ? thrown : 'Unhandled promise rejection')
}
