import { FileText } from 'lucide-react'
import type { ActiveGuard } from '../../types/guard'
import type { LogEntry } from '../../types/log'
import type { Checkpoint, GeoPoint } from '../../types/site'
import { FullScreenPanel } from '../ui/Dialog'
import { EmptyState } from '../ui/EmptyState'

interface ShiftDetailModalProps {
  isOpen: boolean
  onClose: () => void
  guard?: ActiveGuard & { path?: GeoPoint[] }
  /** Oldest first. */
  logs?: LogEntry[]
  checkpoints?: Checkpoint[]
  /** The shift is being closed: the dialog composes and saves its report. */
  isEndShiftContext?: boolean
  onConfirmEndShift?: () => void
  shiftStartTime?: number
  /** The report's id, or the shift's while it is being closed. */
  shiftId?: string
  siteId?: string
  siteName?: string
  siteAddress?: string
  clientName?: string
  locationPings?: GeoPoint[]
  otherOfficersOnSite?: { id: string; name: string; status: string }[]
  siteLocation?: { lat: number; lng: number }
  geofenceRadius?: number
  isCorrected?: boolean
  correctionReason?: string
  originalShiftStartTime?: number
  originalShiftEndTime?: number
}

/** One shift of one officer, from its entries and positions. */
export function ShiftDetailModal({ isOpen, onClose, guard, logs = [], siteName, siteAddress }: ShiftDetailModalProps) {
  if (!guard) return null
  return (
    <FullScreenPanel
      isOpen={isOpen}
      onClose={onClose}
      title={siteName || guard.assignedRoute}
      description={siteAddress}
      closeLabel="Close shift details"
    >
      {logs.length === 0 ? (
        <EmptyState icon={FileText} title="No entries" description="Nothing was recorded during this shift." />
      ) : (
        <ol className="mx-auto max-w-3xl divide-y rounded-xl border bg-card">
          {logs.map((entry) => (
            <li key={entry.id} className="flex gap-4 px-4 py-3 text-sm">
              <time className="shrink-0 font-mono text-muted-foreground">
                {new Date(entry.timestamp).toLocaleTimeString(undefined, { hour: '2-digit', minute: '2-digit' })}
              </time>
              <span className="min-w-0 whitespace-pre-line wrap-anywhere">{entry.content}</span>
            </li>
          ))}
        </ol>
      )}
    </FullScreenPanel>
  )
}
