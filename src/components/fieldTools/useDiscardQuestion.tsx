import { type ReactNode, useState } from 'react'
import { ConfirmDialog } from '../ui/ConfirmDialog'
import { useBackToClose } from '../ui/useBackToClose'

interface DiscardQuestion {
  title: string
  /** What would be lost. */
  text: ReactNode
  /** While it is being sent, nothing closes the sheet. */
  isLocked?: boolean
}

/** Closing a sheet asks first where words or pictures would be lost: a cold finger soon hits the cross, or Back. */
export function useDiscardQuestion(
  hasEntries: boolean,
  onClose: () => void,
  { title, text, isLocked = false }: DiscardQuestion,
) {
  const [isAsking, setIsAsking] = useState(false)
  const close = () => (hasEntries ? setIsAsking(true) : onClose())
  useBackToClose(true, () => {
    if (isLocked) return false
    if (isAsking) setIsAsking(false)
    else close()
    return !hasEntries
  })
  return {
    close,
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
