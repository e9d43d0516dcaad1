import type { ReactNode } from 'react'

interface TextButtonProps {
  disabled?: boolean
  onClick: () => void
  children: ReactNode
}

/** A link in a line of text that does something on this page. */
export function TextButton(props: TextButtonProps) {
  return (
    <button
      type="button"
      {...props}
      className="relative rounded-sm text-sm font-semibold text-primary after:absolute after:-inset-3 hover:underline disabled:opacity-60"
    />
  )
}
