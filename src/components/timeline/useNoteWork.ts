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

/** Changing and deleting the officer's notes, one at a time. Both stay open when they fail. */
export function useNoteWork(onUpdateLog?: UpdateLog, onDeleteLog?: DeleteLog) {
  const [draft, setDraft] = useState<Draft | null>(null)
  const [deletingId, setDeletingId] = useState<string | null>(null)

  const saveDraft = useStableCallback(async () => {
    const text = draft?.text.trim()
    if (draft && text) await onUpdateLog?.(draft.id, draft.tag + text)
    // On a slow line, the officer goes on writing meanwhile, here or in the next note.
    setDraft((open) => (open === draft ? null : open))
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
      startEditing: canEdit ? (entry: LogEntry) => setDraft(openDraft(entry)) : undefined,
      changeDraft: (text) => setDraft((open) => open && { ...open, text }),
      stopEditing: () => setDraft(null),
      saveDraft,
      askToDelete: canDelete ? setDeletingId : undefined,
      deleteNote,
    }
  }, [canEdit, canDelete, saveDraft, deleteNote])

  return { work, draft, deletingId }
}

function openDraft(entry: LogEntry): Draft {
  const [tag, text] = splitCategoryTag(readText(entry))
  return { id: entry.id, tag, text }
}
