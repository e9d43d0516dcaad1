import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { useToast } from '../../../providers/ToastProvider'
import { isBackendConfigured } from '../../../services/backendClient'
import { fetchSitesById } from '../../../services/siteService'
import { saveSite } from '../../../services/sites/siteEditing'
import type { Site } from '../../../types/site'
import type { SiteDraft } from './siteDraft'
import { findConflicts, findLostCheckpoints, isSameSite, rebaseSite, type TextConflict } from './siteMerge'

export interface EditedSite {
  draft: SiteDraft
  /** The stored site as last heard of; none for a new one. */
  known?: Site
  /** Texts that somebody else has stored in other words, until one of the two is chosen. */
  conflicts: TextConflict[]
  /** How often others have stored something that the person has to read before saving. */
  newsCount: number
}

/** What a form holds of a site. It follows the stored one, and saves one change after another. */
export function useSiteRecord(
  createDraft: () => SiteDraft,
  site: Site | undefined,
  actorId: string,
  onSaved: (site: Site, before: Site | undefined) => void,
) {
  const toast = useToast()
  const [edited, setEdited] = useState<EditedSite>(() => ({
    draft: createDraft(),
    known: site,
    conflicts: [],
    newsCount: 0,
  }))
  // A save may begin right after the change that it is to store, before the next drawing.
  const newest = useRef(edited)
  const [saveState, setSaveState] = useState<'idle' | 'saving' | 'saved' | 'failed'>('idle')
  const queue = useRef<Promise<unknown>>(Promise.resolve())

  function put(changes: Partial<EditedSite>) {
    newest.current = { ...newest.current, ...changes }
    setEdited(newest.current)
  }

  function enqueue<Result>(step: () => Promise<Result>): Promise<Result> {
    const done = queue.current.then(step)
    queue.current = done.catch(() => {})
    return done
  }

  function follow(stored: Site): void {
    const { draft, known, conflicts, newsCount } = newest.current
    // An answer may have been overtaken by a save.
    if (!known || String(stored.updatedAt) <= String(known.updatedAt)) return
    const added = findConflicts(draft, known, stored)
    const lost = findLostCheckpoints(draft, known, stored)
    put({
      draft: rebaseSite(draft, known, stored),
      known: stored,
      conflicts: [...conflicts.filter(({ text, theirs }) => stored[text] === theirs), ...added],
      newsCount: newsCount + added.length + lost.length,
    })
    for (const { name } of lost) {
      toast.warning('Checkpoint Deleted', `Somebody else has deleted "${name}". What you changed of it is not saved.`)
    }
  }

  async function readStored(): Promise<void> {
    const { known } = newest.current
    const [stored] = known && isBackendConfigured() ? await fetchSitesById([known.id]) : []
    if (stored) follow(stored)
  }

  const followListed = useEffectEvent((listed: Site) => void enqueue(async () => follow(listed)))
  useEffect(() => {
    if (site) followListed(site)
  }, [site])

  async function saveNow(build: (edited: EditedSite) => Site, isLast: boolean): Promise<void> {
    const { known } = newest.current
    if (known && isSameSite(build(newest.current), known)) return
    setSaveState('saving')
    try {
      // Before the last one, the form has asked for it already.
      if (!isLast) await readStored()
      const given = build(newest.current)
      const saved = isBackendConfigured() ? await saveSite(given, actorId, newest.current.known) : given
      const before = newest.current.known
      put({ draft: rebaseSite(newest.current.draft, given, saved), known: known && saved })
      setSaveState('saved')
      onSaved(saved, before)
    } catch (error) {
      setSaveState('failed')
      throw error
    }
  }

  return {
    ...edited,
    newest,
    saveState,
    change(changes: Partial<SiteDraft>) {
      const draft = { ...newest.current.draft, ...changes }
      put({ draft, conflicts: newest.current.conflicts.filter(({ text, theirs }) => draft[text] !== theirs) })
    },
    /** Hears what others have stored, also where no live message tells of it. */
    readStored: () => enqueue(readStored),
    /** `build` is called when the save's turn has come, so that it takes the newest entries. */
    save: (build: (edited: EditedSite) => Site, isLast = false) => enqueue(() => saveNow(build, isLast)),
  }
}
