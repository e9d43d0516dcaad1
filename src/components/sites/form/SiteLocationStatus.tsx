import { CircleCheck, LoaderCircle, LocateFixed, TriangleAlert } from 'lucide-react'
import { useState } from 'react'
import { createLogger } from '../../../config/logger'
import { CoarsePositionError, getCurrentFix } from '../../../services/positionService'
import type { GeoPoint } from '../../../types/site'
import { classNames } from '../../../utils/classNames'
import { Button } from '../../ui/Button'
import { checkSiteLocation, type SiteDraft } from './siteDraft'

const logger = createLogger('SiteFormModal')

const PROBLEMS = {
  no_location: 'Enter an address to verify location',
  zero_coords: 'Address not geocoded - try a different address, or use current location if you are at the site',
  location_mismatch: "Warning: Coordinates don't match the address. Use current location if you are at the site.",
}

interface SiteLocationStatusProps {
  draft: SiteDraft
  isGeocoding: boolean
  /** The address was looked up in vain. */
  isUnknown: boolean
  onCapture: (location: GeoPoint) => void
}

/** Whether the position behind an address can be trusted, and a way to take that of the device. */
export function SiteLocationStatus({ draft, isGeocoding, isUnknown, onCapture }: SiteLocationStatusProps) {
  const { location, address } = draft
  const { reason } = checkSiteLocation(location, address)

  if (isGeocoding) {
    return (
      <p role="status" className="flex items-center gap-2 text-sm text-muted-foreground">
        <LoaderCircle className="size-4 animate-spin" />
        Verifying address...
      </p>
    )
  }
  if (!reason && !isUnknown) {
    return (
      <p role="status" className="flex items-center gap-2 text-sm text-success">
        <CircleCheck className="size-4 shrink-0" />
        <span>
          Location verified: <span className="font-mono">{formatPosition(location)}</span>
        </span>
      </p>
    )
  }
  return (
    <div className="flex flex-col items-start gap-2 text-sm">
      <p
        role="status"
        className={classNames(
          'flex items-start gap-2',
          reason === 'location_mismatch' ? 'text-destructive' : 'text-warning',
        )}
      >
        <TriangleAlert className="mt-0.5 size-4 shrink-0" />
        {reason ? (
          PROBLEMS[reason === 'no_location' && isUnknown ? 'zero_coords' : reason]
        ) : (
          <span>
            Address not found: the site stays at <span className="font-mono">{formatPosition(location)}</span>. Use
            current location only if you are at the site.
          </span>
        )}
      </p>
      {reason === 'location_mismatch' && (
        <p className="text-muted-foreground">
          Geocoded to: <span className="font-mono">{formatPosition(location)}</span> (suspicious location)
        </p>
      )}
      <CurrentLocationButton onCapture={onCapture} />
    </div>
  )
}

function CurrentLocationButton({ onCapture }: { onCapture: (location: GeoPoint) => void }) {
  const [isCapturing, setIsCapturing] = useState(false)
  const [failure, setFailure] = useState<string | null>(null)

  async function capture() {
    setIsCapturing(true)
    setFailure(null)
    try {
      const fix = await getCurrentFix({ enableHighAccuracy: true, timeout: 10_000, maximumAge: 0 })
      logger.info('Captured site location', fix)
      onCapture({ lat: fix.latitude, lng: fix.longitude, timestamp: Date.now() })
    } catch (error) {
      logger.error('Failed to capture site location:', error)
      setFailure(describeFixFailure(error))
    } finally {
      setIsCapturing(false)
    }
  }

  return (
    <>
      <Button size="sm" icon={LocateFixed} isBusy={isCapturing} onClick={() => void capture()}>
        {isCapturing ? 'Capturing...' : 'Use Current Location'}
      </Button>
      {failure && (
        <p role="alert" className="text-destructive">
          {failure}
        </p>
      )}
    </>
  )
}

function describeFixFailure(error: unknown): string {
  if (!navigator.geolocation) return 'Geolocation not supported by your browser'
  const { code } = error as { code?: number }
  if (code === 1) return 'Location permission denied'
  return code === 2 || error instanceof CoarsePositionError ? 'Location unavailable' : 'Failed to get location'
}

function formatPosition(location: GeoPoint | undefined): string {
  return location ? `${location.lat.toFixed(5)}, ${location.lng.toFixed(5)}` : ''
}
