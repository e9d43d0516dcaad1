import { MapPinned, Plus } from 'lucide-react'
import type { Checkpoint } from '../../../types/site'
import { Button } from '../../ui/Button'
import { CheckpointForm } from './CheckpointForm'
import { CheckpointList } from './CheckpointList'
import { CheckpointQrDialog } from './CheckpointQrDialog'
import type { CheckpointEditorState } from './useCheckpointEditor'

interface CheckpointEditorProps {
  checkpoints: Checkpoint[]
  editor: CheckpointEditorState
}

/** The points that officers scan at a site: the list, and the one that is edited. */
export function CheckpointEditor({ checkpoints, editor }: CheckpointEditorProps) {
  const { edited, labels } = editor
  return (
    <div className="grid items-start gap-5 md:grid-cols-12">
      <CheckpointList checkpoints={checkpoints} editor={editor} />
      {edited ? (
        <CheckpointForm key={editor.openId} checkpoint={edited} editor={editor} />
      ) : (
        <div className="flex flex-col items-center rounded-xl border border-dashed p-8 text-center md:col-span-7">
          <MapPinned className="size-6 text-muted-foreground" />
          <h3 className="mt-3 font-semibold">Select a Checkpoint</h3>
          <p className="mt-1 mb-4 text-sm text-balance text-muted-foreground">
            Select a checkpoint from the list to edit, or create a new one to add to this site.
          </p>
          <Button icon={Plus} onClick={editor.startNew}>
            Create Checkpoint
          </Button>
        </div>
      )}
      {labels.shown && (
        <CheckpointQrDialog
          {...labels.shown}
          onPrint={() => labels.shown && labels.print(labels.shown.checkpoint)}
          onClose={labels.close}
        />
      )}
    </div>
  )
}
