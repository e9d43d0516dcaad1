/** `LOCKED` is set by the backend at a hard shift limit and only read by the client. */
export const ShiftStatus = { ACTIVE: 'ACTIVE', COMPLETED: 'COMPLETED', LOCKED: 'LOCKED' } as const
export type ShiftStatus = (typeof ShiftStatus)[keyof typeof ShiftStatus]

export const ShiftEventType = {
  SHIFT_START: 'SHIFT_START',
  /** Written by the backend when it closes the shift. */
  SHIFT_END: 'SHIFT_END',
  SHIFT_EXTENDED: 'SHIFT_EXTENDED',
  SCAN: 'SCAN',
  PATROL_START: 'PATROL_START',
  PATROL_END: 'PATROL_END',
  NOTE: 'NOTE',
  INCIDENT: 'INCIDENT',
  ALERT: 'ALERT',
  IMAGE: 'IMAGE',
  CHECK_IN: 'CHECK_IN',
  OBSERVATION: 'OBSERVATION',
} as const
export type ShiftEventType = (typeof ShiftEventType)[keyof typeof ShiftEventType]

/** A `shift_events` row as stored. */
export interface ShiftEventRow {
  id: string
  shift_id: string
  organization_id: string
  event_type: string
  content: string | null
  location_lat: number | null
  location_lng: number | null
  metadata: Record<string, unknown>
  timestamp: string
}
