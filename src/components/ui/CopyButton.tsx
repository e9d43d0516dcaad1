import { Check, Copy } from 'lucide-react'
import { COPY_FEEDBACK_DURATION_MS } from '../../config/constants'
import { useBriefState } from '../../controllers/useBriefState'
import { useToast } from '../../providers/ToastProvider'
import { copyText } from '../../utils/copyText'
import { Button, IconButton } from './Button'

interface CopyButtonProps {
  text: string
  /** What it copies: "Copy link". */
  label?: string
  /** Shows the label beside the icon. */
  hasLabel?: boolean
  title?: string
  subject?: string
  size?: 'sm' | 'md'
  onCopy?: () => void
  /** Where the text cannot be copied by hand, since it is not in sight. */
  failureMessage?: string
  className?: string
}

/** Puts a text into the clipboard and says so for a moment. */
export function CopyButton({
  text,
  label = 'Copy',
  hasLabel = false,
  title,
  subject,
  size = 'sm',
  onCopy,
  failureMessage = 'Select the text and copy it by hand.',
  className,
}: CopyButtonProps) {
  const toast = useToast()
  const [copiedAt, setCopiedAt] = useBriefState<number>(COPY_FEEDBACK_DURATION_MS)

  async function copy() {
    try {
      await copyText(text)
      setCopiedAt(Date.now())
      onCopy?.()
    } catch {
      toast.error('Copy Failed', failureMessage)
    }
  }

  const shared = { size, subject, className, icon: copiedAt ? Check : Copy, onClick: () => void copy() }
  return (
    <>
      {hasLabel ? (
        <Button {...shared} title={title}>
          {copiedAt ? 'Copied' : label}
        </Button>
      ) : (
        <IconButton {...shared} label={copiedAt ? 'Copied!' : label} />
      )}
      <span role="status" className="sr-only">
        {copiedAt ? 'Copied' : ''}
      </span>
    </>
  )
}
