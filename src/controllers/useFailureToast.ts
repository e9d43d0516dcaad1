import { useEffect } from 'react'
import { useToast } from '../providers/ToastProvider'
import { describeFailure, type FailureTexts } from '../utils/describeFailure'
import type { Load } from './useLoad'

/** Tells of a failed load that would not be seen where the person looks. The toast goes with the failure. */
export function useFailureToast({ error, reload }: Pick<Load<unknown>, 'error' | 'reload'>, texts: FailureTexts): void {
  const toast = useToast()
  // biome-ignore lint/correctness/useExhaustiveDependencies: once for each failure.
  useEffect(() => {
    if (!error) return
    const { title, message, canRetry } = describeFailure(error, texts)
    const id = toast.error(title, message, { onRetry: canRetry ? () => void reload() : undefined })
    return () => toast.removeToast(id)
  }, [error])
}
