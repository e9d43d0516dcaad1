import { useEffect, useEffectEvent, useState } from 'react'
import { useAction } from '../../controllers/useAction'
import { useData } from '../../providers/DataProvider'
import { useToast } from '../../providers/ToastProvider'
import type { User } from '../../types/user'
import { DATE } from '../../utils/timeOfDay'
import { Avatar } from '../ui/Avatar'
import { Button } from '../ui/Button'
import { Card } from '../ui/Card'
import { Collapsible } from '../ui/Collapsible'
import { List, ListRow } from '../ui/ListRow'

/** People who do not work here any more, with their last hours, and the way back for those whom the agency has removed. */
export function RemovedOfficers({ onOpen }: { onOpen: (user: User) => void }) {
  const { users, fetchDeactivatedUsers } = useData()
  const [isOpen, setIsOpen] = useState(false)
  const [removed, setRemoved] = useState<User[] | null>(null)

  const message = 'Failed to load removed officers'
  const load = useAction(async () => setRemoved(await fetchDeactivatedUsers()), { title: 'Error', message })
  const read = useEffectEvent(() => void load.run())
  // Whoever is removed or restored meanwhile changes the number of the others.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the number is what is followed.
  useEffect(() => {
    if (isOpen) read()
  }, [isOpen, users.length])

  return (
    <Collapsible
      title={`${isOpen ? 'Hide' : 'Show'} Removed Officers`}
      trailing={!isOpen && Boolean(removed?.length) && <span className="font-mono">{removed?.length}</span>}
      isOpen={isOpen}
      onToggle={setIsOpen}
    >
      <Card isFlush>
        {!removed?.length ? (
          <p role="status" className="px-5 py-6 text-sm text-muted-foreground">
            {load.isBusy ? 'Loading...' : removed ? 'No removed officers' : message}
          </p>
        ) : (
          <List>
            {removed.map((user) => (
              <RemovedOfficer
                key={user.id}
                user={user}
                onOpen={() => onOpen(user)}
                onRestore={() => setRemoved(removed.filter(({ id }) => id !== user.id))}
              />
            ))}
          </List>
        )}
      </Card>
    </Collapsible>
  )
}

interface RemovedOfficerProps {
  user: User
  onOpen: () => void
  onRestore: () => void
}

function RemovedOfficer({ user, onOpen, onRestore }: RemovedOfficerProps) {
  const { reactivateUser } = useData()
  const toast = useToast()
  const restore = useAction(
    async () => {
      const result = await reactivateUser(user.id)
      if (!result.success) return toast.error('Reactivation Failed', result.error || 'Please try again.')
      toast.success('Officer Reactivated', `${user.name} has been restored to your team.`)
      onRestore()
    },
    { title: 'Reactivation Failed' },
  )
  const leaving = `${user.hasLeft ? 'Last worked' : 'Removed'} ${user.deactivatedAt ? DATE.format(user.deactivatedAt) : 'previously'}`
  return (
    <ListRow
      leading={<Avatar name={user.name} size={36} />}
      title={user.name}
      // Somebody may have been invited twice.
      description={[user.email, leaving].filter(Boolean).join(' · ')}
      trailing={
        <span className="flex gap-2">
          <Button size="sm" subject={user.name} onClick={onOpen}>
            Timesheets
          </Button>
          {!user.hasLeft && (
            <Button size="sm" subject={user.name} isBusy={restore.isBusy} onClick={restore.run}>
              Restore
            </Button>
          )}
        </span>
      }
    />
  )
}
