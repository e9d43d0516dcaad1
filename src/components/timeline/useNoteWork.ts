import { useMemo, useState } from 'react'
import { useStableCallback } from '../../controllers/useStableCallback'
import type { LogEntry } from '../../types/log'
import { readText, splitCategoryTag } from './entryRules'
import type { NoteWork } from './NoteActions'

type UpdateLog = (entryId: string, content: string) => Promise<void>
type DeleteLog = (entryId: string) => Promise<void>

interface Draft {
  id: string
  /** Stands before the note in what is stored; the officer does not see it. */
  tag: string
  text: string
}

/** Changing and deleting the officer's notes. Both stay open when they fail, and a change until it is saved or given up. */
export function useNoteWork(onUpdateLog?: UpdateLog, onDeleteLog?: DeleteLog) {
  const [drafts, setDrafts] = useState<Draft[]>([])
  const [deletingId, setDeletingId] = useState<string | null>(null)

  const saveDraft = useStableCallback(async (id: string) => {
    const draft = drafts.find((open) => open.id === id)
    const text = draft?.text.trim()
    if (draft && text) await onUpdateLog?.(id, draft.tag + text)
    // On a slow line, the officer goes on writing meanwhile.
    setDrafts((open) => open.filter((other) => other !== draft))
  })
  const deleteNote = useStableCallback(async () => {
    if (deletingId) await onDeleteLog?.(deletingId)
    setDeletingId(null)
  })

  const canEdit = Boolean(onUpdateLog)
  const canDelete = Boolean(onDeleteLog)
  const work = useMemo<NoteWork | undefined>(() => {
    if (!canEdit && !canDelete) return undefined
    return {
      startEditing: canEdit ? (entry: LogEntry) => setDrafts((open) => [...open, openDraft(entry)]) : undefined,
      changeDraft: (id, text) =>
        setDrafts((open) => open.map((draft) => (draft.id === id ? { ...draft, text } : draft))),
      stopEditing: (id) => setDrafts((open) => open.filter((draft) => draft.id !== id)),
      saveDraft,
      askToDelete: canDelete ? setDeletingId : undefined,
      deleteNote,
    }
  }, [canEdit, canDelete, saveDraft, deleteNote])

  return { work, drafts, deletingId }
}

function openDraft(entry: LogEntry): Draft {
  const [tag, text] = splitCategoryTag(readText(entry))
  return { id: entry.id, tag, text }
}
