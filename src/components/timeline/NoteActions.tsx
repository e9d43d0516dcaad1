import { Pencil, Trash2 } from 'lucide-react'
import { useAction } from '../../controllers/useAction'
import type { LogEntry } from '../../types/log'
import { Button } from '../ui/Button'
import { Textarea } from '../ui/Textarea'

/** What can be done with a note; stays the same between drawings. */
export interface NoteWork {
  startEditing?: (entry: LogEntry) => void
  changeDraft: (entryId: string, text: string) => void
  stopEditing: (entryId: string) => void
  saveDraft: (entryId: string) => Promise<void>
  /** Absent where notes cannot be deleted. */
  askToDelete?: (entryId: string | null) => void
  deleteNote: () => Promise<void>
}

interface NoteActionsProps {
  entry: LogEntry
  isDeleting: boolean
  work: NoteWork
}

export function NoteActions({ entry, isDeleting, work }: NoteActionsProps) {
  const { startEditing, askToDelete, deleteNote } = work
  const { isBusy, run } = useAction(deleteNote, { title: 'Delete Failed', shown: 'already' })
  if (isDeleting) {
    return (
      <div className="flex flex-wrap items-center gap-2">
        <p className="min-w-0 flex-1 font-medium">Delete this log?</p>
        <Button disabled={isBusy} onClick={() => askToDelete?.(null)}>
          Cancel
        </Button>
        <Button variant="destructive" isBusy={isBusy} onClick={run}>
          Delete
        </Button>
      </div>
    )
  }
  return (
    <div className="-mb-1 -ml-3 flex gap-1">
      {startEditing && (
        <Button variant="ghost" icon={Pencil} aria-label="Edit note" onClick={() => startEditing(entry)}>
          Edit
        </Button>
      )}
      {askToDelete && (
        <Button variant="ghost" icon={Trash2} aria-label="Delete note" onClick={() => askToDelete(entry.id)}>
          Delete
        </Button>
      )}
    </div>
  )
}

export function NoteEditor({ entryId, draft, work }: { entryId: string; draft: string; work: NoteWork }) {
  const { isBusy, run } = useAction(() => work.saveDraft(entryId), { title: 'Save Failed', shown: 'already' })
  const close = () => work.stopEditing(entryId)
  return (
    <div className="space-y-2">
      <Textarea
        aria-label="Note"
        ref={placeCaret}
        value={draft}
        rows={Math.max(2, draft.split('\n').length + 1)}
        onChange={(event) => work.changeDraft(entryId, event.target.value)}
        onKeyDown={(event) => {
          if (event.key === 'Escape') close()
        }}
      />
      <div className="flex justify-end gap-2">
        <Button disabled={isBusy} onClick={close}>
          Cancel
        </Button>
        <Button variant="primary" isBusy={isBusy} onClick={run}>
          Save
        </Button>
      </div>
    </div>
  )
}

function placeCaret(field: HTMLTextAreaElement | null): void {
  field?.focus()
  field?.setSelectionRange(field.value.length, field.value.length)
}
