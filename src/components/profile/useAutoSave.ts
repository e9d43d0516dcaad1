import { useCallback, useEffect, useRef, useState } from 'react'
import { SAVED_INDICATOR_DURATION_MS } from '../../config/constants'
import { createLogger } from '../../config/logger'
import { useToast } from '../../providers/ToastProvider'
import type { UpdateUser, User } from '../../types/user'

const logger = createLogger('UserProfile')

const TYPING_PAUSE_MS = 800

/** What was changed here and is not known to be stored yet. */
type Edits = Partial<Pick<User, 'phone' | 'certifications'>>
type SaveStatus = 'idle' | 'saving' | 'saved' | 'failed'

/**
 * Saves the profile by itself: typing after a pause, all else at once, and with the next connection or on the way out what
 * is still waiting. Only the edits lie over the person's record, so that changes made elsewhere show in all other fields.
 */
export function useAutoSave(user: User, onUpdateUser: UpdateUser) {
  const toast = useToast()
  const [edits, setEdits] = useState<Edits>({})
  const [status, setStatus] = useState<SaveStatus>('idle')
  const newest = useRef({ user, onUpdateUser })
  const unsaved = useRef<Edits>({})
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined)
  const lastSave = useRef<Promise<unknown>>(Promise.resolve())

  useEffect(() => {
    newest.current = { user, onUpdateUser }
  })

  useEffect(() => {
    if (status !== 'saved' && status !== 'failed') return
    const end = setTimeout(() => setStatus('idle'), SAVED_INDICATOR_DURATION_MS)
    return () => clearTimeout(end)
  }, [status])

  /** One save after another, each with all that is unsaved by then. Resolves to whether nothing is left over. */
  const save = useCallback((): Promise<boolean> => {
    clearTimeout(timer.current)
    const saving = lastSave.current.then(async () => {
      const sent = unsaved.current
      if (Object.keys(sent).length === 0) return true
      const { user: known, onUpdateUser: update } = newest.current
      setStatus('saving')
      try {
        await update({ ...known, ...sent }, known)
      } catch (error) {
        logger.error('Auto-save failed:', error)
        setStatus('failed')
        return false
      }
      // What was typed meanwhile stays.
      const isStored = ([field, value]: [string, unknown]) => sent[field as keyof Edits] === value
      unsaved.current = Object.fromEntries(Object.entries(unsaved.current).filter((edit) => !isStored(edit)))
      setEdits(unsaved.current)
      setStatus('saved')
      return true
    })
    lastSave.current = saving
    return saving
  }, [])

  useEffect(() => {
    const saveOnLeaving = () => document.visibilityState === 'hidden' && void save()
    const saveOnReturn = () => void save()
    document.addEventListener('visibilitychange', saveOnLeaving)
    window.addEventListener('online', saveOnReturn)
    return () => {
      document.removeEventListener('visibilitychange', saveOnLeaving)
      window.removeEventListener('online', saveOnReturn)
      void save().then((isStored) => {
        if (!isStored) toast.error('Profile Not Saved', 'Your last changes were not sent. Please enter them again.')
      })
    }
  }, [save, toast])

  function change(changes: Edits) {
    unsaved.current = { ...unsaved.current, ...changes }
    setEdits(unsaved.current)
    clearTimeout(timer.current)
  }

  return {
    /** The person as the officer sees them. */
    shown: { ...user, ...edits },
    status,
    type(changes: Edits) {
      change(changes)
      timer.current = setTimeout(() => void save(), TYPING_PAUSE_MS)
    },
    change(changes: Edits): Promise<boolean> {
      change(changes)
      return save()
    },
  }
}
