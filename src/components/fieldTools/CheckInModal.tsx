import type { PendingCheckInLocation } from '../../types/patrolEntry'
import { Button } from '../ui/Button'
import { Sheet } from '../ui/Sheet'

interface CheckInModalProps {
  isOpen: boolean
  onClose: () => void
  /** The fix to check in with; goes back whole to `onSubmit`. */
  location?: PendingCheckInLocation | null
  siteName: string
  /** Metres. */
  distanceToSite?: number
  offSiteWarning?: boolean
  siteRadiusMeters?: number
  /** Closes the sheet itself; rejects, after the officer was told, when the check-in could not be kept. */
  onSubmit: (notes: string, location: PendingCheckInLocation) => Promise<void>
}

export function CheckInModal({ isOpen, onClose, location, siteName, onSubmit }: CheckInModalProps) {
  return (
    <Sheet isOpen={isOpen} centredFrom="sm" title="Location Check-In" description={siteName} onClose={onClose}>
      <Button variant="primary" disabled={!location} onClick={() => location && void onSubmit('', location)}>
        Complete Check-In
      </Button>
    </Sheet>
  )
}
