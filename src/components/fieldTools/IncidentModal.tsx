import type { IncidentSubmission } from '../../types/patrolEntry'
import type { GeoPoint } from '../../types/site'
import { SidePanel } from '../ui/SidePanel'

interface IncidentModalProps {
  isOpen: boolean
  onClose: () => void
  /** Closes the panel itself; rejects, after the officer was told, when the report could not be kept. */
  onSubmit: (incident: IncidentSubmission) => Promise<void>
  /** The owner of the evidence. */
  userId: string
  /** The report is being recorded. */
  isLoading?: boolean
  currentLocation?: GeoPoint | null
  siteLocation?: { lat: number; lng: number }
  siteRadiusMeters?: number
  siteName?: string
}

export function IncidentModal({ isOpen, onClose }: IncidentModalProps) {
  return <SidePanel isOpen={isOpen} title="Report Incident" closeLabel="Close incident report" onClose={onClose} />
}
