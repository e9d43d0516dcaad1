import { MapPin, Trash2 } from 'lucide-react'
import { memo } from 'react'
import { vibrateTab } from '../../services/haptics'
import { type User, UserRole } from '../../types/user'
import { classNames } from '../../utils/classNames'
import { Avatar } from '../ui/Avatar'
import { Badge } from '../ui/Badge'
import { IconButton } from '../ui/Button'
import type { PersonnelCardStatus } from './card/guardCardStatus'
import type { PersonnelDisplayStatus } from './personnelList'

const STATUS_TONES = {
  danger: 'text-destructive',
  success: 'text-success',
  primary: 'text-primary',
  muted: 'text-muted-foreground',
}
const LICENCE_TONES: { [variant: string]: string | undefined } = { success: 'text-success', warning: 'text-warning' }

interface PersonnelListItemProps {
  user: User
  displayStatus: PersonnelDisplayStatus
  cardStatus: PersonnelCardStatus
  isOnline: boolean
  /** The card may keep an old one of the two, for they are not compared. */
  onSelect: (userId: string) => void
  onDelete: (userId: string) => void
}

function PlainListItem({ user, displayStatus, cardStatus, isOnline, onSelect, onDelete }: PersonnelListItemProps) {
  const { isLive, siteName, label, tone } = displayStatus
  // Administrators need none unless they go on patrol themselves.
  const mayLackLicence = user.role === UserRole.ADMIN && !user.guardCard
  const licenceTone = mayLackLicence
    ? 'text-muted-foreground'
    : (LICENCE_TONES[cardStatus.variant] ?? 'text-destructive')
  return (
    <li
      className={classNames(
        'group relative flex flex-col gap-3 rounded-2xl border p-4 transition-colors hover:border-primary/50 has-[button:focus-visible]:border-primary',
        isLive ? 'border-success/30 bg-success/5' : 'bg-card',
      )}
    >
      <div className="flex items-center gap-3">
        <span className="relative shrink-0">
          <Avatar src={user.avatar} name={user.name} size={56} />
          <span
            aria-hidden
            className={classNames(
              'absolute right-0.5 bottom-0.5 size-3 rounded-full ring-3 ring-card',
              isLive || isOnline ? 'bg-success' : 'bg-border-strong',
              isLive && 'shadow-[0_0_8px_var(--color-emerald)]',
            )}
          />
        </span>
        <div className="min-w-0 flex-1">
          <h3 className="pr-9">
            <button
              type="button"
              onClick={() => onSelect(user.id)}
              className="line-clamp-2 text-left font-semibold wrap-anywhere outline-none after:absolute after:inset-0 after:rounded-2xl focus-visible:after:outline-2 focus-visible:after:outline-primary"
            >
              {user.name}
            </button>
          </h3>
          {user.email && <p className="truncate text-sm text-muted-foreground">{user.email}</p>}
          <Badge size="sm" variant={user.role === UserRole.ADMIN ? 'info' : 'success'} className="mt-1">
            {user.role}
          </Badge>
        </div>
      </div>
      <dl className="grid grid-cols-[11fr_9fr] divide-x rounded-xl border text-sm">
        <div className="min-w-0 px-3 py-2">
          <dt className="text-muted-foreground">License</dt>
          <dd className={classNames('font-semibold', licenceTone)}>{cardStatus.label}</dd>
        </div>
        <div className="min-w-0 px-3 py-2">
          <dt className="text-muted-foreground">Status</dt>
          <dd className={classNames('flex items-center gap-1.5 font-semibold', STATUS_TONES[tone])}>
            {isLive && <span aria-hidden className="size-2 shrink-0 animate-pulse rounded-full bg-current" />}
            {label}
          </dd>
        </div>
      </dl>
      {isLive && siteName && (
        <p className="flex items-center gap-2 text-sm">
          <MapPin className="size-4 shrink-0 text-success" />
          <span className="truncate">{siteName}</span>
        </p>
      )}
      <IconButton
        icon={Trash2}
        size="sm"
        label={`Delete ${user.name}`}
        onClick={() => {
          vibrateTab()
          onDelete(user.id)
        }}
        className="absolute! top-2 right-2 hover:text-destructive! focus-visible:opacity-100 md:pointer-fine:not-group-hover:not-focus-visible:opacity-0"
      />
    </li>
  )
}

const USER_FIELDS = ['id', 'name', 'email', 'role', 'avatar', 'guardCard'] as const

/** A reload brings new records of everybody; only cards that would look different are drawn again. */
export const PersonnelListItem = memo(
  PlainListItem,
  (a, b) =>
    USER_FIELDS.every((field) => a.user[field] === b.user[field]) &&
    a.displayStatus.label === b.displayStatus.label &&
    a.displayStatus.isLive === b.displayStatus.isLive &&
    a.displayStatus.siteName === b.displayStatus.siteName &&
    a.cardStatus.label === b.cardStatus.label &&
    a.cardStatus.variant === b.cardStatus.variant &&
    a.isOnline === b.isOnline,
)
