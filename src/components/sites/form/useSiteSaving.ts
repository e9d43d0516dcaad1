import { useRef, useState } from 'react'
import { isBackendConfigured } from '../../../services/backendClient'
import { saveSite } from '../../../services/siteEditing'
import type { Site } from '../../../types/site'
import { isSameJson } from '../../../utils/pickChanges'

/** Saves what a form holds, one save after another, each with what has changed since the last one. */
export function useSiteSaving(stored: Site | undefined, onSaved: (site: Site) => void) {
  const [saveState, setSaveState] = useState<'idle' | 'saving' | 'saved' | 'failed'>('idle')
  const queue = useRef<Promise<unknown>>(Promise.resolve())
  // As the form knew it: what others have changed since is theirs.
  const lastSaved = useRef(stored)

  async function saveNow(site: Site, actorId?: string): Promise<void> {
    const isSaved = lastSaved.current !== undefined && isSameJson(site, lastSaved.current)
    // Saves without an actor leave no audit entry: the last one tells of everything that the form has changed.
    if (isSaved && (!actorId || isSameJson(site, stored))) return
    setSaveState('saving')
    try {
      const saved = isBackendConfigured() ? await saveSite(site, actorId, lastSaved.current, stored) : site
      lastSaved.current = { ...site, id: saved.id }
      setSaveState('saved')
      onSaved(saved)
    } catch (error) {
      setSaveState('failed')
      throw error
    }
  }

  return {
    saveState,
    /** `build` is called when the save's turn has come, so that it takes the newest entries. */
    save(build: (lastSaved: Site | undefined) => Site, actorId?: string): Promise<void> {
      const save = queue.current.then(() => saveNow(build(lastSaved.current), actorId))
      queue.current = save.catch(() => {})
      return save
    },
  }
}
