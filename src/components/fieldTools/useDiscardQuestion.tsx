import { type ReactNode, useState } from 'react'
import { ConfirmDialog } from '../ui/ConfirmDialog'

interface DiscardQuestion {
  title: string
  /** What would be lost. */
  text: ReactNode
}

/** Closing a sheet asks first where words or pictures would be lost: a cold finger soon hits the cross. */
export function useDiscardQuestion(hasEntries: boolean, onClose: () => void, { title, text }: DiscardQuestion) {
  const [isAsking, setIsAsking] = useState(false)
  return {
    close: () => (hasEntries ? setIsAsking(true) : onClose()),
    question: isAsking && (
      <ConfirmDialog
        title={title}
        cancelLabel="Keep Editing"
        confirmLabel="Discard"
        isDestructive
        onConfirm={async () => onClose()}
        onClose={() => setIsAsking(false)}
      >
        {text}
      </ConfirmDialog>
    ),
  }
}
