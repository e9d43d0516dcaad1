import { LogOut, Monitor, Smartphone, Tablet } from 'lucide-react'
import type { UserSession } from '../../../types/session'
import { formatAge } from '../../../utils/formatAge'
import { Avatar } from '../../ui/Avatar'
import { Badge } from '../../ui/Badge'
import { Button, IconButton } from '../../ui/Button'
import type { SessionGroup } from './useSessionManagement'

const DEVICE_ICONS: Record<string, typeof Monitor> = { mobile: Smartphone, tablet: Tablet }

interface SessionUserGroupProps {
  group: SessionGroup
  isOwn: boolean
  busyId: string | null
  onEndSession: (session: UserSession) => void
  onEndAll: () => void
}

/** One person's sign-ins. */
export function SessionUserGroup({ group, isOwn, busyId, onEndSession, onEndAll }: SessionUserGroupProps) {
  const { name, email, sessions } = group
  return (
    <section className="rounded-xl border bg-card text-sm">
      <header className="flex flex-wrap items-center gap-3 border-b px-4 py-3">
        <Avatar name={name} size={36} rounded="lg" />
        <div className="min-w-32 flex-1">
          <h3 className="flex items-center gap-2 font-semibold">
            <span className="truncate">{name ?? 'Unknown User'}</span>
            {isOwn && (
              <Badge size="sm" variant="info">
                You
              </Badge>
            )}
          </h3>
          {email && <p className="truncate text-muted-foreground">{email}</p>}
        </div>
        {!isOwn && sessions.length > 1 && (
          <Button size="sm" variant="destructive" isBusy={busyId === group.userId} onClick={onEndAll}>
            Force Logout All ({sessions.length})
          </Button>
        )}
      </header>
      <ul className="divide-y">
        {sessions.map((session) => {
          const DeviceIcon = DEVICE_ICONS[session.deviceType] ?? Monitor
          return (
            <li key={session.id} className="flex min-h-12 items-center gap-3 px-4 py-1">
              <DeviceIcon className="size-4 shrink-0 text-muted-foreground" />
              <p className="flex min-w-0 flex-1 flex-wrap gap-x-3">
                <span>
                  {session.browser} on {session.os}
                </span>
                <span className="text-muted-foreground">
                  {formatSessionActivity(session.lastActiveAt)}
                  {session.ipAddress && ` · ${session.ipAddress}`}
                </span>
              </p>
              {!isOwn && (
                <IconButton
                  icon={LogOut}
                  label="Force Logout"
                  size="sm"
                  isBusy={busyId === session.id}
                  onClick={() => onEndSession(session)}
                />
              )}
            </li>
          )
        })}
      </ul>
    </section>
  )
}

function formatSessionActivity(time: number): string {
  return formatAge(time, { justNow: 'Active now', maxDays: 1, formatDate: (date) => date.toLocaleDateString() })
}
