import { useState } from 'react'
import type { ActiveGuard } from '../../types/guard'
import type { LogEntry } from '../../types/log'
import type { VcBreakdown } from '../../types/shiftReport'
import type { Checkpoint, GeoPoint } from '../../types/site'
import { ReportTimeZone } from '../ui/reportTimeZone'
import { ShiftDetail } from './shift/ShiftDetail'

export interface ShiftDetailModalProps {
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
  /** As the stored report tells the shift; absent while it is being closed. */
  shiftEndTime?: number
  durationHours?: number
  summary?: string
  complianceScore?: number | null
  vcBreakdown?: VcBreakdown | null
  /** The report's id, or the shift's while it is being closed. */
  shiftId?: string
  siteId?: string
  siteName?: string
  siteAddress?: string
  clientName?: string
  /** The site's zone, in which all times are told. */
  timeZone?: string
  locationPings?: GeoPoint[]
  otherOfficersOnSite?: { id: string; name: string; status: string }[]
  siteLocation?: { lat: number; lng: number }
  /** Metres. */
  geofenceRadius?: number
  isCorrected?: boolean
  correctedAt?: number
  correctionReason?: string
  originalShiftStartTime?: number
  originalShiftEndTime?: number
  colleagueIncidentCount?: number
}

/** One shift of one officer, from its entries and positions. Closed, it keeps what belongs to the shift. */
export function ShiftDetailModal({ guard, timeZone, ...props }: ShiftDetailModalProps) {
  // Stays from one shift to the next.
  const [recipient, setRecipient] = useState('')
  if (!guard) return null
  return (
    <ReportTimeZone value={timeZone}>
      <ShiftDetail
        key={[guard.id, props.shiftId, props.shiftStartTime].join(' ')}
        {...props}
        guard={guard}
        recipient={recipient}
        setRecipient={setRecipient}
      />
    </ReportTimeZone>
  )
}
