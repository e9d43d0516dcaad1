import { Suspense, useState } from 'react'
import { useStableCallback } from '../../controllers/useStableCallback'
import { useToast } from '../../providers/ToastProvider'
import { lazyWithRetryNamed } from '../ui/lazyWithRetry'
import type { SignOutReason } from './SignOutDialog'

const loadDialog = () => import('./SignOutDialog')
const SignOutDialog = lazyWithRetryNamed(loadDialog, 'SignOutDialog')
/** Before all files of the app are on the device, nobody can be asked without a connection. */
const canAskOffline = () =>
  loadDialog().then(
    () => true,
    () => false,
  )

export type SignOutQuestion = ReturnType<typeof useSignOutQuestion>

/** Asks before a sign-out, from whichever screen, that would cost more than the officer may think. */
export function useSignOutQuestion(signOut: () => Promise<void>, isOnWatch: boolean) {
  const toast = useToast()
  const [hasUnwrittenNote, setHasUnwrittenNote] = useState(false)
  const [asked, setAsked] = useState<SignOutReason | null>(null)

  function leave() {
    toast.info('Logging out...')
    return signOut()
  }
  return {
    setHasUnwrittenNote,
    signOut: useStableCallback(async () => {
      if (hasUnwrittenNote) setAsked('note')
      else if (!navigator.onLine && (await canAskOffline())) setAsked('offline')
      else if (isOnWatch) setAsked('watch')
      else await leave()
    }),
    question: asked && (
      <Suspense fallback={null}>
        <SignOutDialog reason={asked} isOnWatch={isOnWatch} onConfirm={leave} onClose={() => setAsked(null)} />
      </Suspense>
    ),
  }
}
