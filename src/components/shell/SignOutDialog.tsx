import { ConfirmDialog } from '../ui/ConfirmDialog'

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

export type SignOutReason = keyof typeof QUESTIONS

interface SignOutDialogProps {
  reason: SignOutReason
  isOnWatch: boolean
  onConfirm: () => Promise<void>
  onClose: () => void
}

export function SignOutDialog({ reason, isOnWatch, ...actions }: SignOutDialogProps) {
  return (
    <ConfirmDialog title={QUESTIONS[reason].title} confirmLabel="Sign Out" isDestructive {...actions}>
      {QUESTIONS[reason].text}
      {isOnWatch && reason !== 'watch' && <p className="mt-2">{QUESTIONS.watch.text}</p>}
    </ConfirmDialog>
  )
}
