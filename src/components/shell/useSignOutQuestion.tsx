import { Suspense, useState } from 'react'
import { useStableCallback } from '../../controllers/useStableCallback'
import { useToast } from '../../providers/ToastProvider'
import { lazyWithRetryNamed } from '../ui/lazyWithRetry'

const loadDialog = () => import('../ui/ConfirmDialog')
const ConfirmDialog = lazyWithRetryNamed(loadDialog, 'ConfirmDialog')
/** Before all files of the app are on the device, nobody can be asked without a connection. */
const canAskOffline = () =>
  loadDialog().then(
    () => true,
    () => false,
  )

const QUESTIONS = {
  watch: {
    title: 'Sign Out During Your Watch?',
    text: 'The watch goes on, and your office looks for you when this phone falls silent. If you are going home, end it first.',
  },
  note: { title: 'Lose Your Dictated Note?', text: 'It is not written down yet, and is lost when you sign out.' },
  offline: {
    title: 'Sign Out Without a Connection?',
    text: 'Nobody can sign in here again, to report or to call for help, until the connection is back. If you stay signed in, what could not be sent yet goes by itself then.',
  },
}

/** Asks before a sign-out, from whichever of an officer's screens, that would cost more than the officer may think. */
export function useSignOutQuestion(signOut: () => Promise<void>, isOnWatch: boolean) {
  const toast = useToast()
  const [hasUnwrittenNote, setHasUnwrittenNote] = useState(false)
  const [asked, setAsked] = useState<keyof typeof QUESTIONS | null>(null)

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
        <ConfirmDialog
          title={QUESTIONS[asked].title}
          confirmLabel="Sign Out"
          isDestructive
          onConfirm={leave}
          onClose={() => setAsked(null)}
        >
          {QUESTIONS[asked].text}
        </ConfirmDialog>
      </Suspense>
    ),
  }
}
