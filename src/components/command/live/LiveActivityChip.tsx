import {
  Binoculars,
  CircleDot,
  Flag,
  Image,
  LogIn,
  MapPinCheck,
  NotebookPen,
  ScanLine,
  TimerReset,
  TriangleAlert,
} from 'lucide-react'
import type { LiveActivity } from '../../../services/liveOperationsService'
import { readCheckpointName } from '../../../utils/activityFeed'
import { CLOCK, describeDelay, formatMoment } from '../../../utils/timeOfDay'
import type { Icon } from '../../ui/icon'

const LOOKS: Record<string, { icon: Icon; look: string }> = {
  SHIFT_START: { icon: LogIn, look: 'text-success' },
  SHIFT_END: { icon: Flag, look: 'text-warning' },
  SHIFT_EXTENDED: { icon: TimerReset, look: 'text-primary' },
  INCIDENT: { icon: TriangleAlert, look: 'text-destructive' },
  SCAN: { icon: ScanLine, look: 'text-cyan' },
  CHECK_IN: { icon: MapPinCheck, look: 'text-primary' },
  OBSERVATION: { icon: Binoculars, look: 'text-cyan' },
  NOTE: { icon: NotebookPen, look: 'text-muted-foreground' },
  IMAGE: { icon: Image, look: 'text-orange' },
}
const OTHER = { icon: CircleDot, look: 'text-muted-foreground' }

export function LiveActivityChip({ activity, officerName }: { activity: LiveActivity; officerName?: string }) {
  const { type, content, happenedAt, arrivedAt } = activity
  const { icon: ActivityIcon, look } = LOOKS[type] ?? OTHER
  const delay = describeDelay(happenedAt, arrivedAt, CLOCK)
  const checkpoint = readCheckpointName(type, content)
  return (
    <li className="flex shrink-0 items-center gap-2 rounded-lg border bg-card px-3 py-1.5 text-sm">
      <ActivityIcon aria-hidden className={`size-4 shrink-0 ${look}`} />
      {officerName && <span className="font-medium">{officerName}</span>}
      <span className="max-w-52 truncate">{checkpoint ? `Scanned ${checkpoint}` : content}</span>
      <time className="font-mono text-xs text-muted-foreground">
        {[formatMoment(happenedAt, CLOCK), delay].filter(Boolean).join(' · ')}
      </time>
    </li>
  )
}
