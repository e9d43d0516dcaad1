import { Trash2 } from 'lucide-react'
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

/** Columns for the eye to run down; on narrow screens what is said of somebody stands below the name. */
const ROW =
  'grid grid-cols-[auto_minmax(0,1fr)] items-center gap-x-3 px-4 lg:grid-cols-[auto_minmax(0,5fr)_minmax(0,3fr)_minmax(0,2fr)_minmax(0,4fr)_auto] lg:gap-x-4'

interface PersonnelListItemProps {
  user: User
  displayStatus: PersonnelDisplayStatus
  cardStatus: PersonnelCardStatus
  isOnline: boolean
  isSelf: boolean
  /** The card may keep an old one of the two, for they are not compared. */
  onSelect: (userId: string) => void
  onDelete: (userId: string) => void
}

function PlainListItem(props: PersonnelListItemProps) {
  const { user, displayStatus, cardStatus, isOnline, isSelf, onSelect, onDelete } = props
  const { isLive, siteName, label, tone } = displayStatus
  // Administrators need none unless they go on patrol themselves.
  const mayLackLicence = user.role === UserRole.ADMIN && !user.guardCard
  const licenceTone = mayLackLicence
    ? 'text-muted-foreground'
    : (LICENCE_TONES[cardStatus.variant] ?? 'text-destructive')
  return (
    <li
      className={classNames(
        ROW,
        'group relative min-h-14 gap-y-0.5 py-2 text-sm transition-colors hover:bg-foreground/3 has-[button:focus-visible]:bg-foreground/3',
        isLive && 'bg-success/5',
      )}
    >
      <span className="relative row-span-2 self-start lg:row-span-1 lg:self-center">
        <Avatar src={user.avatar} name={user.name} size={40} />
        <span
          aria-hidden
          className={classNames(
            'absolute right-0 bottom-0 size-2.5 rounded-full ring-2 ring-card',
            isLive || isOnline ? 'bg-success' : 'bg-border-strong',
            isLive && 'shadow-[0_0_8px_var(--color-emerald)]',
          )}
        />
      </span>
      <div className="min-w-0 max-lg:pr-9">
        <h3>
          <button
            type="button"
            onClick={() => onSelect(user.id)}
            className="line-clamp-2 text-left font-semibold wrap-anywhere outline-none after:absolute after:inset-0 after:-outline-offset-2 focus-visible:after:outline-2 focus-visible:after:outline-primary"
          >
            {user.name}
          </button>
        </h3>
        <div className="flex items-center gap-2">
          <Badge size="sm" variant={user.role === UserRole.ADMIN ? 'info' : 'success'}>
            {user.role}
          </Badge>
          {user.email && <p className="truncate text-muted-foreground">{user.email}</p>}
        </div>
      </div>
      <dl className="contents max-lg:col-start-2 max-lg:flex max-lg:flex-wrap max-lg:gap-x-4">
        <div className="flex min-w-0 gap-1.5">
          <dt className="text-muted-foreground lg:sr-only">License</dt>
          <dd className={classNames('font-semibold', licenceTone)}>{cardStatus.label}</dd>
        </div>
        <div className="min-w-0">
          <dt className="sr-only">Status</dt>
          <dd className={classNames('flex items-center gap-1.5 font-semibold', STATUS_TONES[tone])}>
            {isLive && <span aria-hidden className="size-2 shrink-0 animate-pulse rounded-full bg-current" />}
            {label}
          </dd>
        </div>
        <div className="min-w-0 max-lg:empty:hidden">
          {isLive && siteName && (
            <>
              <dt className="sr-only">Site</dt>
              <dd className="line-clamp-2 wrap-anywhere">{siteName}</dd>
            </>
          )}
        </div>
      </dl>
      <IconButton
        icon={Trash2}
        size="sm"
        label={`Delete ${user.name}`}
        onClick={() => {
          vibrateTab()
          onDelete(user.id)
        }}
        className={classNames(
          'max-lg:absolute! max-lg:top-1.5 max-lg:right-1.5 hover:text-destructive! focus-visible:opacity-100 md:pointer-fine:not-group-hover:not-focus-visible:opacity-0',
          // Nobody can remove themselves.
          isSelf && 'invisible!',
        )}
      />
    </li>
  )
}

/** Above the list: each entry names its figures itself for whoever does not see them. */
export function PersonnelHeadings() {
  return (
    <div
      aria-hidden
      className={classNames(ROW, 'h-9 border-b bg-muted/50 text-label text-muted-foreground uppercase max-lg:hidden')}
    >
      <span className="w-10" />
      <span>Name</span>
      <span>License</span>
      <span>Status</span>
      <span>Site</span>
      <span className="w-9 pointer-coarse:w-11" />
    </div>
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
