import { Check, Pencil } from 'lucide-react'
import type { User } from '../../../types/user'
import { classNames } from '../../../utils/classNames'
import { formatExpiryDay } from '../../../utils/expiryDay'
import { Button } from '../../ui/Button'
import { DateField } from '../../ui/DateField'
import { toExpiryInput } from './expiryInput'
import type { GuardCardDisplayStatus } from './guardCardStatus'

export interface ExpirationEdit {
  day: string
  /** The person as the edit began. */
  original: User
}

interface CardExpirationProps {
  user: User
  status: GuardCardDisplayStatus['status']
  canEdit: boolean
  edit: ExpirationEdit | null
  setEdit: (edit: ExpirationEdit | null) => void
  isSaving: boolean
  /** Resolves to whether it was saved. */
  onSave: (expiration: number, original: User) => Promise<boolean>
}

/** The card's last day; administrators correct it in place. */
export function CardExpiration({ user, status, canEdit, edit, setEdit, isSaving, onSave }: CardExpirationProps) {
  const expiration = user.guardCard?.expiration ?? 0

  if (edit) {
    return (
      <span className="flex flex-wrap items-center justify-end gap-2">
        <DateField autoFocus aria-label="Expiration" value={edit.day} onChange={(day) => setEdit({ ...edit, day })} />
        <Button variant="ghost" size="sm" disabled={isSaving} onClick={() => setEdit(null)}>
          Cancel
        </Button>
        <Button
          variant="outline"
          size="sm"
          icon={Check}
          isBusy={isSaving}
          disabled={!edit.day}
          onClick={async () => {
            if (await onSave(Date.parse(edit.day), edit.original)) setEdit(null)
          }}
        >
          Save
        </Button>
      </span>
    )
  }
  const day = expiration ? formatExpiryDay(expiration, 'medium') : '—'
  const look = classNames(
    'font-mono font-medium',
    status === 'EXPIRED' && 'text-destructive',
    status === 'EXPIRING' && 'text-warning',
  )
  if (!canEdit) return <span className={look}>{day}</span>
  return (
    <button
      type="button"
      aria-label={`Expires ${day}, edit`}
      onClick={() => setEdit({ day: toExpiryInput(expiration), original: user })}
      className={classNames(look, '-my-2 inline-flex min-h-11 items-center gap-2 rounded-lg hover:text-primary')}
    >
      {day}
      <Pencil className="size-3.5" />
    </button>
  )
}
