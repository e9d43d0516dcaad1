import { useState } from 'react'
import { useAction } from '../../controllers/useAction'
import { useData } from '../../providers/DataProvider'
import { useToast } from '../../providers/ToastProvider'
import type { User } from '../../types/user'
import { Avatar } from '../ui/Avatar'
import { Button } from '../ui/Button'
import { Card } from '../ui/Card'
import { Collapsible } from '../ui/Collapsible'
import { List, ListRow } from '../ui/ListRow'

/** People whom an administrator has removed, and their way back. */
export function RemovedOfficers() {
  const { fetchDeactivatedUsers, reactivateUser } = useData()
  const toast = useToast()
  const [isOpen, setIsOpen] = useState(false)
  const [removed, setRemoved] = useState<User[]>([])
  const [restoringId, setRestoringId] = useState<string | null>(null)

  const load = useAction(async () => setRemoved(await fetchDeactivatedUsers()), {
    title: 'Error',
    message: 'Failed to load removed officers',
  })

  async function restore({ id, name }: User) {
    setRestoringId(id)
    const result = await reactivateUser(id)
    setRestoringId(null)
    if (!result.success) {
      toast.error('Reactivation Failed', result.error || 'Please try again.')
      return
    }
    toast.success('Officer Reactivated', `${name} has been restored to your team.`)
    setRemoved((listed) => listed.filter((user) => user.id !== id))
  }

  return (
    <Collapsible
      title={`${isOpen ? 'Hide' : 'Show'} Removed Officers`}
      trailing={!isOpen && removed.length > 0 && <span className="font-mono">{removed.length}</span>}
      isOpen={isOpen}
      onToggle={(opens) => {
        setIsOpen(opens)
        if (opens) load.run()
      }}
    >
      <Card isFlush>
        {load.isBusy || removed.length === 0 ? (
          <p role="status" className="px-5 py-6 text-sm text-muted-foreground">
            {load.isBusy ? 'Loading...' : 'No removed officers'}
          </p>
        ) : (
          <List>
            {removed.map((user) => (
              <ListRow
                key={user.id}
                leading={<Avatar name={user.name} size={36} />}
                title={user.name}
                description={`Removed ${user.deactivatedAt ? new Date(user.deactivatedAt).toLocaleDateString() : 'previously'}`}
                trailing={
                  <Button size="sm" isBusy={restoringId === user.id} onClick={() => void restore(user)}>
                    Restore
                  </Button>
                }
              />
            ))}
          </List>
        )}
      </Card>
    </Collapsible>
  )
}
