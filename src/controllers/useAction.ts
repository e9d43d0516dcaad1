import { useEffect, useRef, useState } from 'react'
import { createLogger } from '../config/logger'
import { useToast } from '../providers/ToastProvider'
import { describeFailure, type FailureTexts } from '../utils/describeFailure'

const logger = createLogger('Action')

/**
 * Runs what a button starts: once at a time, and a failure becomes a toast. What follows a success belongs
 * into the action itself.
 *
 *   const save = useAction(async () => { await updateSite(site); onClose() }, { title: 'Save Failed' })
 *   <Button isBusy={save.isBusy} onClick={save.run}>Save</Button>
 */
export function useAction<Inputs extends unknown[]>(
  action: (...inputs: Inputs) => Promise<unknown>,
  failureTexts: FailureTexts,
) {
  const toast = useToast()
  const [isBusy, setIsBusy] = useState(false)
  // State is only seen at the next drawing: the second tap of a double tap comes before it.
  const isRunning = useRef(false)
  const failureToast = useRef('')
  const isInUse = useRef(true)
  // A "Retry" may be pressed long after the failure: it sends what is entered by then.
  const newestAction = useRef(action)
  useEffect(() => {
    newestAction.current = action
  })
  // Whoever closes a form gives up what is in it: no "Retry" may store that later.
  useEffect(() => {
    isInUse.current = true
    return () => {
      isInUse.current = false
      toast.endRetry(failureToast.current)
    }
  }, [toast])

  async function perform(...inputs: Inputs) {
    if (isRunning.current) return
    isRunning.current = true
    setIsBusy(true)
    toast.removeToast(failureToast.current)
    try {
      await newestAction.current(...inputs)
    } catch (error) {
      logger.warn(failureTexts.title, error)
      const { title, message, canRetry } = describeFailure(error, failureTexts)
      const onRetry = canRetry && isInUse.current ? () => void perform(...inputs) : undefined
      failureToast.current = toast.error(title, message, { onRetry })
    } finally {
      isRunning.current = false
      setIsBusy(false)
    }
  }

  return { isBusy, run: (...inputs: Inputs) => void perform(...inputs) }
}
