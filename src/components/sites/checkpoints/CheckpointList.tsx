import { MapPin, Nfc, Plus, Printer, QrCode, Timer, Trash2 } from 'lucide-react'
import { DEFAULT_CHECKPOINT_CADENCE_MIN } from '../../../config/constants'
import { type Checkpoint, CheckpointType } from '../../../types/site'
import { classNames } from '../../../utils/classNames'
import { Badge } from '../../ui/Badge'
import { Button, IconButton } from '../../ui/Button'
import { useGrowingList } from '../../ui/useGrowingList'
import type { CheckpointEditorState } from './useCheckpointEditor'

export const CHECKPOINT_ICONS = { QR: QrCode, NFC: Nfc, GPS: MapPin }

interface CheckpointListProps {
  checkpoints: Checkpoint[]
  editor: CheckpointEditorState
}

export function CheckpointList({ checkpoints, editor }: CheckpointListProps) {
  const { shownCount, growMark } = useGrowingList(checkpoints.length, '')
  return (
    <section className="min-w-0 md:col-span-5">
      <header className="mb-2 flex flex-wrap items-center justify-between gap-3">
        <h3 className="text-sm font-semibold">Checkpoints ({checkpoints.length})</h3>
        <Button size="sm" icon={Plus} onClick={editor.startNew}>
          Add New
        </Button>
      </header>
      {checkpoints.length === 0 ? (
        <p className="rounded-xl border border-dashed p-6 text-center text-sm text-muted-foreground">
          <span className="block font-medium text-foreground">No checkpoints yet.</span>
          Click "Add New" to get started.
        </p>
      ) : (
        <ol className="divide-y overflow-clip rounded-xl border bg-card">
          {checkpoints.slice(0, shownCount).map((checkpoint, index) => (
            <CheckpointRow key={checkpoint.id} checkpoint={checkpoint} position={index + 1} editor={editor} />
          ))}
        </ol>
      )}
      {growMark}
    </section>
  )
}

interface CheckpointRowProps {
  checkpoint: Checkpoint
  position: number
  editor: CheckpointEditorState
}

function CheckpointRow({ checkpoint, position, editor }: CheckpointRowProps) {
  const { type = CheckpointType.QR, name, location, gpsVerificationEnabled } = checkpoint
  const isSelected = editor.edited?.id === checkpoint.id
  const action = { size: 'sm', subject: name, className: 'relative z-1' } as const
  return (
    <li
      className={classNames(
        'group relative px-3 pt-1 pb-3 hover:bg-foreground/3',
        isSelected && 'bg-primary/10 hover:bg-primary/10',
      )}
    >
      <div className="flex items-center gap-2">
        <span className="w-5 shrink-0 text-right font-mono text-sm text-muted-foreground">{position}</span>
        <button
          type="button"
          aria-current={isSelected || undefined}
          onClick={() => editor.select(checkpoint)}
          className="min-w-0 flex-1 py-1 text-left text-sm font-medium wrap-anywhere outline-none after:absolute after:inset-0 after:-outline-offset-2 focus-visible:after:outline-2 focus-visible:after:outline-primary"
        >
          {name}
        </button>
        <span className="flex shrink-0 transition-opacity pointer-fine:opacity-0 pointer-fine:group-focus-within:opacity-100 pointer-fine:group-hover:opacity-100">
          {type === CheckpointType.QR && (
            <>
              <IconButton
                {...action}
                icon={QrCode}
                label="View & Download QR"
                onClick={() => editor.labels.show(checkpoint)}
              />
              <IconButton {...action} icon={Printer} label="Print QR" onClick={() => editor.labels.print(checkpoint)} />
            </>
          )}
          {type === CheckpointType.NFC && (
            <IconButton {...action} icon={Nfc} label="Program NFC Tag" onClick={() => editor.select(checkpoint)} />
          )}
          <IconButton {...action} icon={Trash2} label="Delete" onClick={() => editor.remove(checkpoint)} />
        </span>
      </div>
      <div className="mt-0.5 ml-7 flex flex-wrap gap-1">
        <Badge size="sm" icon={CHECKPOINT_ICONS[type]}>
          {type}
        </Badge>
        {location && <Badge size="sm">GPS</Badge>}
        {gpsVerificationEnabled && <Badge size="sm">GPS_CHECK</Badge>}
        <Badge size="sm" icon={Timer} className="normal-case!">
          {checkpoint.requiredCadenceMin || DEFAULT_CHECKPOINT_CADENCE_MIN}m
        </Badge>
      </div>
    </li>
  )
}
