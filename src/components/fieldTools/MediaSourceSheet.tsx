import { X } from 'lucide-react'
import type { Icon } from '../ui/icon'
import { Sheet } from '../ui/Sheet'
import { useBackToClose } from '../ui/useBackToClose'

interface MediaSource {
  icon: Icon
  label: string
  description: string
  onChoose: () => void
}

interface MediaSourceSheetProps {
  title: string
  description?: string
  sources: MediaSource[]
  onClose: () => void
}

const ROW = 'flex min-h-14 w-full touch-manipulation items-center gap-4 rounded-xl px-3 py-2 text-left hover:bg-muted'

/** Where photos and videos come from. Each choice closes it. */
export function MediaSourceSheet({ title, description, sources, onClose }: MediaSourceSheetProps) {
  useBackToClose(true, onClose)
  return (
    <Sheet title={title} description={description} onClose={onClose}>
      <ul className="-mx-2 -my-2 space-y-1">
        {sources.map(({ icon: SourceIcon, label, description: hint, onChoose }) => (
          <li key={label}>
            <button
              type="button"
              className={ROW}
              onClick={() => {
                onClose()
                onChoose()
              }}
            >
              <span className="grid size-10 shrink-0 place-items-center rounded-lg bg-primary/10 text-primary">
                <SourceIcon className="size-5" />
              </span>
              <span>
                <span className="block text-sm font-semibold">{label}</span>
                <span className="block text-sm text-muted-foreground">{hint}</span>
              </span>
            </button>
          </li>
        ))}
        <li>
          <button type="button" className={ROW} onClick={onClose}>
            <span className="grid size-10 shrink-0 place-items-center rounded-lg bg-muted text-muted-foreground">
              <X className="size-5" />
            </span>
            <span className="text-sm font-semibold">Cancel</span>
          </button>
        </li>
      </ul>
    </Sheet>
  )
}
