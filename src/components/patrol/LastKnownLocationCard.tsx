import { LocateFixed, Map as MapIcon, MapPinOff, ShieldCheck } from 'lucide-react'
import { type ReactNode, useState } from 'react'
import { MINUTE_MS } from '../../config/constants'
import { MAP_ACCESS_TOKEN, MAP_API_URL } from '../../config/mapboxConfig'
import { useNow } from '../../controllers/useNow'
import { useTheme } from '../../providers/ThemeProvider'
import type { Site } from '../../types/site'
import { classNames } from '../../utils/classNames'
import { readTime } from '../../utils/clock'
import { formatDistance } from '../../utils/distance'
import { verifyOnSite } from '../../utils/siteVerification'
import { CLOCK } from '../../utils/timeOfDay'
import { isInLosAngeles, isValidLocation } from '../../utils/validLocation'
import type { Icon } from '../ui/icon'

export interface OfficerPosition {
  lat: number
  lng: number
  /** Milliseconds. */
  timestamp?: number
}

interface LastKnownLocationCardProps {
  site: Pick<Site, 'name' | 'address' | 'location' | 'geofenceRadius'>
  guardLocation: OfficerPosition | null
  onOpenMap: () => void
}

/** Where the officer was last seen. A press opens the live map. */
export function LastKnownLocationCard({ site, guardLocation, onOpenMap }: LastKnownLocationCardProps) {
  const age = describeAge(guardLocation?.timestamp, useNow(MINUTE_MS, readTime))
  const isPlausible = guardLocation !== null && isPlausiblePosition(guardLocation, site.address)
  return (
    <button
      type="button"
      aria-label="Open live map"
      onClick={onOpenMap}
      className="relative flex size-full flex-col overflow-hidden rounded-2xl border bg-card text-left"
    >
      {isPlausible ? (
        <PositionCard site={site} position={guardLocation} age={age} />
      ) : (
        <AwaitingLocationCard site={site} />
      )}
    </button>
  )
}

/** Geocoders like to answer with Los Angeles: a site there must say so in its address. */
function isPlausiblePosition(position: OfficerPosition, address: string): boolean {
  return isValidLocation(position, address) && (address !== '' || !isInLosAngeles(position.lat, position.lng))
}

function describeAge(time: number | undefined, now: number): string {
  if (!time) return 'GPS Confirmed'
  const minutes = Math.floor((now - time) / MINUTE_MS)
  if (minutes < 1) return 'Just now'
  if (minutes < 60) return `${minutes}m ago`
  if (minutes < 24 * 60) return `${Math.floor(minutes / 60)}h ${minutes % 60}m ago`
  return CLOCK.format(time)
}

interface PositionCardProps extends Pick<LastKnownLocationCardProps, 'site'> {
  position: OfficerPosition
  age: string
}

function PositionCard({ site, position, age }: PositionCardProps) {
  const place = verifyOnSite(position, site)
  const coordinates = `${position.lat.toFixed(4)}, ${position.lng.toFixed(4)}`
  return (
    <>
      <MapPicture position={position} alt={`Guard location near ${site.name}`} coordinates={coordinates} />
      <span className="absolute top-1/2 left-1/2 -translate-1/2">
        <span className="absolute -inset-3 animate-pulse rounded-full border-2 border-emerald bg-emerald/20" />
        <span className="relative block size-4 rounded-full border-2 border-white bg-emerald shadow-raised" />
      </span>
      <span className="relative flex w-full flex-wrap items-start justify-between gap-1 p-2 sm:p-3">
        <Chip icon={LocateFixed}>
          Last Known Location <span className="text-muted-foreground">{age}</span>
        </Chip>
        <Chip icon={ShieldCheck} className="text-success">
          Secured
        </Chip>
      </span>
      <span className="relative mt-auto flex w-full items-center gap-3 border-t bg-raised px-3 py-2 text-xs">
        <span className="shrink-0 font-mono">{coordinates}</span>
        <span className="min-w-0 flex-1 truncate text-right text-muted-foreground">
          {/* Whoever reads it out to the police must not send them to the site. */}
          {place?.isOffSite && `${formatDistance(place.distanceMeters)} from `}
          {site.address}
        </span>
        <MapIcon className="size-4 shrink-0 text-primary" />
      </span>
    </>
  )
}

function Chip({ icon: ChipIcon, className, children }: { icon: Icon; className?: string; children: ReactNode }) {
  return (
    <span
      className={classNames(
        'flex items-center gap-1.5 rounded-full border bg-raised px-2 py-1 text-xs font-semibold',
        className,
      )}
    >
      <ChipIcon className="size-3.5 shrink-0" />
      <span>{children}</span>
    </span>
  )
}

function MapPicture({ position, alt, coordinates }: { position: OfficerPosition; alt: string; coordinates: string }) {
  const { theme } = useTheme()
  const [loadedUrl, setLoadedUrl] = useState<string>()
  const [failedUrl, setFailedUrl] = useState<string>()
  const style = theme === 'dark' ? 'dark-v11' : 'streets-v12'
  const url = `${MAP_API_URL}/styles/v1/mapbox/${style}/static/${position.lng},${position.lat},15,0/800x600@2x?access_token=${MAP_ACCESS_TOKEN}&attribution=false&logo=false`

  if (!MAP_ACCESS_TOKEN || failedUrl === url) return <LocationGridBackdrop coordinates={coordinates} />
  return (
    <>
      {loadedUrl !== url && <span className="absolute inset-0 animate-pulse bg-muted" />}
      <img
        src={url}
        alt={alt}
        onLoad={() => setLoadedUrl(url)}
        onError={() => setFailedUrl(url)}
        className={classNames(
          'absolute inset-0 size-full object-cover transition-opacity duration-700',
          loadedUrl !== url && 'opacity-0',
        )}
      />
    </>
  )
}

function LocationGridBackdrop({ coordinates }: { coordinates: string }) {
  return (
    <span className="absolute inset-0 grid place-items-center bg-muted bg-[linear-gradient(var(--color-border)_1px,transparent_1px),linear-gradient(90deg,var(--color-border)_1px,transparent_1px)] bg-size-[2rem_2rem]">
      <span className="absolute inset-0 bg-radial from-primary/15 to-transparent" />
      <span className="relative mt-16 font-mono text-sm text-muted-foreground">{coordinates}</span>
    </span>
  )
}

function AwaitingLocationCard({ site }: Pick<LastKnownLocationCardProps, 'site'>) {
  return (
    <>
      <span className="grid flex-1 place-items-center p-6 text-center">
        <span>
          <MapPinOff className="mx-auto mb-3 size-8 text-muted-foreground" />
          <span className="block font-semibold">Awaiting Location</span>
          <span className="mt-1 block text-sm text-balance text-muted-foreground">
            Perform a check-in or scan to confirm your position
          </span>
        </span>
      </span>
      <span className="w-full truncate border-t px-3 py-2 text-xs text-muted-foreground">
        <span className="font-semibold text-foreground">{site.name}</span>
        {site.address && ` · ${site.address}`}
      </span>
    </>
  )
}
