import { Notice } from '../ui/Notice'

/** Where a form says what went wrong. The place is always there, so that screen readers notice the text. */
export function FormAlert({ error }: { error: string | null }) {
  return (
    <div aria-live="polite" className="empty:-mt-4">
      {error && <Notice tone="destructive">{error}</Notice>}
    </div>
  )
}
