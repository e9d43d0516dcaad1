import { Check, Copy } from 'lucide-react'
import { useEffect, useState } from 'react'
import { COPY_FEEDBACK_DURATION_MS } from '../../config/constants'
import { useToast } from '../../providers/ToastProvider'
import { copyText } from '../../utils/copyText'
import { Button, IconButton } from './Button'

interface CopyButtonProps {
  text: string
  /** What it copies: "Copy link". */
  label?: string
  /** Shows the label beside the icon. */
  hasLabel?: boolean
  size?: 'sm' | 'md'
  onCopy?: () => void
  className?: string
}

/** Puts a text into the clipboard and says so for a moment. */
export function CopyButton({
  text,
  label = 'Copy',
  hasLabel = false,
  size = 'sm',
  onCopy,
  className,
}: CopyButtonProps) {
  const toast = useToast()
  const [copiedAt, setCopiedAt] = useState(0)

  useEffect(() => {
    if (!copiedAt) return
    const timer = setTimeout(() => setCopiedAt(0), COPY_FEEDBACK_DURATION_MS)
    return () => clearTimeout(timer)
  }, [copiedAt])

  async function copy() {
    try {
      await copyText(text)
      setCopiedAt(Date.now())
      onCopy?.()
    } catch {
      toast.error('Copy Failed', 'Select the text and copy it by hand.')
    }
  }

  const shared = { size, className, icon: copiedAt ? Check : Copy, onClick: () => void copy() }
  const shownLabel = copiedAt ? 'Copied' : label
  return (
    <>
      {hasLabel ? <Button {...shared}>{shownLabel}</Button> : <IconButton {...shared} label={shownLabel} />}
      <span role="status" className="sr-only">
        {copiedAt ? 'Copied' : ''}
      </span>
    </>
  )
}
