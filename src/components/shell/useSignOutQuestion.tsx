import { Suspense, useState } from 'react'
import { useStableCallback } from '../../controllers/useStableCallback'
import { useToast } from '../../providers/ToastProvider'
import { lazyWithRetryNamed } from '../ui/lazyWithRetry'

const ConfirmDialog = lazyWithRetryNamed(() => import('../ui/ConfirmDialog'), 'ConfirmDialog')

/** Asks before a sign-out, from whichever of an officer's screens, that would lose what was dictated on patrol. */
export function useSignOutQuestion(signOut: () => Promise<void>) {
  const toast = useToast()
  const [hasUnwrittenNote, setHasUnwrittenNote] = useState(false)
  const [isAsking, setIsAsking] = useState(false)

  function leave() {
    toast.info('Logging out...')
    return signOut()
  }
  return {
    setHasUnwrittenNote,
    signOut: useStableCallback(async () => {
      if (hasUnwrittenNote) setIsAsking(true)
      else await leave()
    }),
    question: isAsking && (
      <Suspense fallback={null}>
        <ConfirmDialog
          title="Lose Your Dictated Note?"
          confirmLabel="Sign Out"
          isDestructive
          onConfirm={leave}
          onClose={() => setIsAsking(false)}
        >
          It is not written down yet, and is lost when you sign out.
        </ConfirmDialog>
      </Suspense>
    ),
  }
}
