import { SendHorizontal } from 'lucide-react'
import { type KeyboardEvent, useEffect, useRef } from 'react'
import { useAction } from '../../controllers/useAction'
import { useMediaQuery } from '../../controllers/useMediaQuery'
import { classNames } from '../../utils/classNames'
import { IconButton } from '../ui/Button'
import { Sheet } from '../ui/Sheet'
import { Textarea } from '../ui/Textarea'
import { useCloseThis } from './useCloseThis'
import { useDiscardQuestion } from './useDiscardQuestion'
import { useKeptEntry } from './useKeptEntry'

const MAX_LENGTH = 2000
const WARNING_LENGTH = 1800
/** After the sheet has come to rest. */
const FOCUS_DELAY_MS = 350
const DISCARD_NOTE = { title: 'Discard Note?', text: 'It has not been saved.' }

interface TextNoteModalProps {
  isOpen: boolean
  onClose: () => void
  /** Rejects, after the officer was told, when the note could not be kept. */
  onSubmit: (text: string) => Promise<void>
  /** Another note is being transcribed or saved. */
  isProcessing?: boolean
}

/** A short note that is typed instead of dictated. */
export function TextNoteModal({ isOpen, ...note }: TextNoteModalProps) {
  return isOpen && <OpenNote {...note} />
}

function OpenNote({ onClose, onSubmit, isProcessing = false }: Omit<TextNoteModalProps, 'isOpen'>) {
  const isWide = useMediaQuery('(width >= 48rem)')
  const [text, setText, forgetSoon] = useKeptEntry('note', '')
  const closeThis = useCloseThis(onClose)
  const field = useRef<HTMLTextAreaElement>(null)
  const hasMouse = useMediaQuery('(hover: hover) and (pointer: fine)')
  const submission = useAction(
    async () => {
      forgetSoon()
      await onSubmit(text.trim())
      closeThis()
    },
    { title: 'Note Failed', shown: 'already' },
  )
  const isSubmitting = submission.isBusy
  const discarding = useDiscardQuestion(text.trim() !== '' && !isSubmitting, onClose, DISCARD_NOTE)
  const canSubmit = text.trim() !== '' && !isSubmitting && !isProcessing

  useEffect(() => {
    if (!hasMouse) return
    const focusing = setTimeout(() => field.current?.focus(), FOCUS_DELAY_MS)
    return () => clearTimeout(focusing)
  }, [hasMouse])

  function submitOnEnter(event: KeyboardEvent) {
    // While letters are being composed, Enter only takes them over.
    if (event.key !== 'Enter' || event.shiftKey || event.nativeEvent.isComposing) return
    event.preventDefault()
    if (canSubmit) void submission.run()
  }

  return (
    <Sheet
      title="New Note"
      description={isWide && 'OBSERVATION OR FIELD NOTE'}
      closeLabel="Close note"
      hasEntries={text !== ''}
      onClose={discarding.close}
    >
      <div className="relative">
        <Textarea
          ref={field}
          aria-label="Note"
          rows={4}
          maxLength={MAX_LENGTH}
          placeholder="What did you observe?"
          enterKeyHint="send"
          value={text}
          disabled={isSubmitting}
          onChange={(event) => setText(event.target.value)}
          onKeyDown={submitOnEnter}
          className="pr-16"
        />
        <div className="absolute right-2 bottom-2">
          <IconButton
            icon={SendHorizontal}
            label="Submit note"
            variant="primary"
            disabled={!canSubmit && !isSubmitting}
            isBusy={isSubmitting}
            onClick={submission.run}
          />
        </div>
      </div>
      <p className="mt-2 flex min-h-4 justify-between text-xs text-muted-foreground">
        <span className={classNames('font-mono', text.length > WARNING_LENGTH && 'font-semibold text-warning')}>
          {text && `${text.length}/${MAX_LENGTH}`}
        </span>
        <span className="text-label">ENTER TO SUBMIT</span>
      </p>
      {discarding.question}
    </Sheet>
  )
}
