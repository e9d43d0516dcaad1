import { useEffect } from 'react'
import { type Load, useLoad } from '../../controllers/useLoad'
import { useAuth } from '../../providers/AuthProvider'
import { useData } from '../../providers/DataProvider'
import { fetchUsers } from '../../services/userService'
import type { User } from '../../types/user'

/**
 * The person whose profile is open, whole: the list has only what it shows. Of somebody who has left, the agency reads no
 * more than `former`. Null for somebody who is gone.
 */
export function useOpenedPerson(id: string | null, former: User | null): Load<User | null> {
  const { dbConnected } = useAuth()
  const listed = useData().users.find((user) => user.id === id)
  const person = useLoad(async () => {
    if (!id || !dbConnected) return null
    // Also one who was removed, for the last hours may still wait.
    const [user] = await fetchUsers({ ids: [id], includeDeactivated: true, includeTimeLogs: false })
    return user ?? (former?.id === id ? former : null)
  }, [id, dbConnected, former])
  const { data, reload } = person

  const isOutdated = data != null && listed?.updatedAt !== undefined && listed.updatedAt !== data.updatedAt
  useEffect(() => {
    if (isOutdated) void reload()
  }, [isOutdated, reload])

  // Without a backend the list has everything.
  return dbConnected ? person : { ...person, status: 'loaded', data: listed ?? null, error: undefined }
}
