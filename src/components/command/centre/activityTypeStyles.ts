import { CircleDot, Flag, Footprints, LogIn, NotebookPen, ScanLine, TriangleAlert } from 'lucide-react'
import type { Icon } from '../../ui/icon'
import type { TimelineTone } from '../../ui/Timeline'

interface ActivityLook {
  label: string
  tone: TimelineTone
  icon: Icon
  isRoutine?: boolean
}

export const ACTIVITY_TYPE_STYLES: Record<string, ActivityLook> = {
  SCAN: { label: 'SCAN', tone: 'success', icon: ScanLine, isRoutine: true },
  SHIFT_START: { label: 'SHIFT', tone: 'primary', icon: LogIn },
  SHIFT_END: { label: 'COMPLETE', tone: 'neutral', icon: Flag },
  INCIDENT: { label: 'INCIDENT', tone: 'destructive', icon: TriangleAlert },
  NOTE: { label: 'NOTE', tone: 'neutral', icon: NotebookPen },
  PATROL_START: { label: 'PATROL', tone: 'primary', icon: Footprints },
  GEOFENCE_EXIT: { label: 'GEOFENCE', tone: 'warning', icon: TriangleAlert },
  ALERT: { label: 'ALERT', tone: 'warning', icon: TriangleAlert },
}
export const OTHER_ACTIVITY_STYLE: ActivityLook = { label: 'EVENT', tone: 'neutral', icon: CircleDot }
