import { useEffect, useRef, useState } from 'react'
import { createLogger } from '../config/logger'
import { useToast } from '../providers/ToastProvider'
import { describeFailure, type FailureTexts } from '../utils/describeFailure'

const logger = createLogger('Action')

interface ActionTexts extends FailureTexts {
  /** "inPlace": the form shows `failure`. "already": whatever the action calls has told the person. Else a toast does. */
  shown?: 'inPlace' | 'already'
}

/**
 * Runs what a button starts: once at a time, and a failure becomes a toast. What follows a success belongs
 * into the action itself; `run` resolves to whether it worked.
 *
 *   const save = useAction(async () => { await updateSite(site); onClose() }, { title: 'Save Failed' })
 *   <Button isBusy={save.isBusy} onClick={save.run}>Save</Button>
 */
export function useAction<Inputs extends unknown[]>(
  action: (...inputs: Inputs) => Promise<unknown>,
  { shown, ...failureTexts }: ActionTexts,
) {
  const toast = useToast()
  const [isBusy, setIsBusy] = useState(false)
  const [failure, setFailure] = useState<string | null>(null)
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

  async function run(...inputs: Inputs): Promise<boolean> {
    if (isRunning.current) return false
    isRunning.current = true
    setIsBusy(true)
    setFailure(null)
    toast.removeToast(failureToast.current)
    try {
      await newestAction.current(...inputs)
      return true
    } catch (error) {
      logger.warn(failureTexts.title, error)
      const { title, message, canRetry } = describeFailure(error, failureTexts)
      const onRetry = canRetry && isInUse.current ? () => void run(...inputs) : undefined
      if (shown === 'inPlace') setFailure(message)
      else if (!shown) failureToast.current = toast.error(title, message, { onRetry })
      return false
    } finally {
      isRunning.current = false
      setIsBusy(false)
    }
  }

  return { isBusy, failure, clearFailure: () => setFailure(null), run }
}
