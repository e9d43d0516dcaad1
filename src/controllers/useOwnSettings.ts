import { useCallback, useEffect, useRef } from 'react'
import { useAuth } from '../providers/AuthProvider'
import { useData } from '../providers/DataProvider'
import type { User, UserSettings } from '../types/user'

/** Several panels save preferences of the same person: each waits for the one before, whose answer it must not undo. */
let lastSave: Promise<unknown> = Promise.resolve()

/** Saves preferences of the signed-in person, and of these only the given ones; also after the screen was closed. */
export function useOwnSettings(user: User): (changes: UserSettings) => Promise<void> {
  const { updateCurrentUser } = useAuth()
  const { updateUser } = useData()
  const newest = useRef({ user, updateUser })
  useEffect(() => {
    newest.current = { user, updateUser }
  })

  return useCallback(
    (changes) => {
      const saving = lastSave.then(async () => {
        const { user: known, updateUser: save } = newest.current
        const stored = await save({ ...known, settings: { ...known.settings, ...changes } }, known)
        updateCurrentUser(stored)
      })
      lastSave = saving.catch(() => {})
      return saving
    },
    [updateCurrentUser],
  )
}
