import { LogOut, Monitor, Smartphone, Tablet } from 'lucide-react'
import { useAction } from '../../../controllers/useAction'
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
  /** Null for all sessions. */
  onLogout: (session: UserSession | null) => Promise<void>
}

/** One person's sign-ins. */
export function SessionUserGroup({ group, isOwn, onLogout }: SessionUserGroupProps) {
  const { name, email, sessions } = group
  const endAll = useAction(() => onLogout(null), { title: 'Logout Failed' })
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
          <Button size="sm" variant="destructiveOutline" isBusy={endAll.isBusy} onClick={endAll.run}>
            Force Logout All ({sessions.length})
          </Button>
        )}
      </header>
      <ul className="divide-y">
        {sessions.map((session) => (
          <SessionRow key={session.id} session={session} isOwn={isOwn} onEnd={onLogout} />
        ))}
      </ul>
    </section>
  )
}

interface SessionRowProps {
  session: UserSession
  isOwn: boolean
  onEnd: (session: UserSession) => Promise<void>
}

function SessionRow({ session, isOwn, onEnd }: SessionRowProps) {
  const { deviceType, browser, os, lastActiveAt, ipAddress } = session
  const end = useAction(() => onEnd(session), { title: 'Logout Failed' })
  const DeviceIcon = DEVICE_ICONS[deviceType] ?? Monitor
  return (
    <li className="flex min-h-12 items-center gap-3 px-4 py-1">
      <DeviceIcon className="size-4 shrink-0 text-muted-foreground" />
      <p className="flex min-w-0 flex-1 flex-wrap gap-x-3">
        <span>
          {browser} on {os}
        </span>
        <span className="text-muted-foreground">
          {formatSessionActivity(lastActiveAt)}
          {ipAddress && ` · ${ipAddress}`}
        </span>
      </p>
      {!isOwn && (
        <IconButton
          icon={LogOut}
          label="Force Logout"
          subject={`${browser} on ${os}`}
          size="sm"
          isBusy={end.isBusy}
          onClick={end.run}
        />
      )}
    </li>
  )
}

function formatSessionActivity(time: number): string {
  return formatAge(time, { justNow: 'Active now', maxDays: 1 })
}
