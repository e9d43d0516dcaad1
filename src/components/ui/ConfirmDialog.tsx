import type { ReactNode } from 'react'
import { useAction } from '../../controllers/useAction'
import { Dialog } from './Dialog'
import { FormButtons } from './FormButtons'
import { Notice } from './Notice'

interface ConfirmDialogProps {
  isOpen?: boolean
  title: string
  /** What will happen, and whether it can be undone. */
  children: ReactNode
  confirmLabel: string
  cancelLabel?: string
  isDestructive?: boolean
  /** For what nobody asks a second time: a press beside the dialog is no answer. */
  needsAnswer?: boolean
  /** Said in place of the error's own words. */
  failureMessage?: string
  /** The dialog waits for it, closes when it succeeds, and shows its failure. */
  onConfirm: () => Promise<unknown>
  onClose: () => void
}

export function ConfirmDialog({
  isOpen,
  title,
  children,
  confirmLabel,
  cancelLabel = 'Cancel',
  isDestructive = false,
  needsAnswer,
  failureMessage,
  onConfirm,
  onClose,
}: ConfirmDialogProps) {
  const { isBusy, failure, clearFailure, run } = useAction(
    async () => {
      await onConfirm()
      onClose()
    },
    { title, message: failureMessage, shown: 'inPlace' },
  )

  function close() {
    clearFailure()
    onClose()
  }

  return (
    <Dialog
      isOpen={isOpen}
      size="sm"
      title={title}
      closeLabel="Close dialog"
      onClose={close}
      isLocked={isBusy}
      hasEntries={needsAnswer}
      footer={
        <FormButtons
          cancelLabel={cancelLabel}
          onCancel={close}
          variant={isDestructive ? 'destructive' : 'primary'}
          isBusy={isBusy}
          onClick={run}
        >
          {confirmLabel}
        </FormButtons>
      }
    >
      <div className="text-sm text-muted-foreground">{children}</div>
      {failure && (
        <Notice tone="destructive" className="mt-4">
          {failure}
        </Notice>
      )}
    </Dialog>
  )
}
