/*
 * Shows in one card how good the position fix is, what the officer can do about it, and buttons to
 * retry or override. The setup state is first reduced to one named signal, which picks title, icon
 * and colours from a table; the detail line and the help text are worked out separately from the
 * same state. All of it is derived anew on each drawing, so the card holds nothing that could go
 * stale.
 */
import { CircleCheck, LoaderCircle, LocateFixed, MapPinCheck, RotateCw, ShieldCheck, Wifi } from 'lucide-react'
import { GPS_ACCURACY_MODERATE_M } from '../../../config/constants'
import type { GpsSignalState } from '../../../types/gps'
import { classNames } from '../../../utils/classNames'
import { formatDistance } from '../../../utils/distance'
import { Button, IconButton } from '../../ui/Button'
import type { PatrolSetupState } from './usePatrolSetup'

/**
 * Serves the accepted signal, and also replaces the quiet tone on narrow screens while a fix is
 * being acquired.
 */
const ACCENT = 'border-primary/40 bg-primary/10 text-primary'
const WARNING = 'border-warning/40 bg-warning/10 text-warning'
const QUIET = 'bg-card text-muted-foreground'

/** Titles for wide and narrow screens. */
const SIGNALS = {
  accepted: { wide: 'Static Location Confirmed', narrow: 'Location Confirmed', icon: ShieldCheck, tone: ACCENT },
  locked: {
    ...{ wide: 'GPS Signal Locked', narrow: 'Signal Locked', icon: MapPinCheck },
    tone: 'border-success/40 bg-success/10 text-success',
  },
  vague: { wide: 'GPS Signal Locked', narrow: 'Signal Locked', icon: LocateFixed, tone: WARNING },
  coarse: { wide: 'Network Triangulation', narrow: 'Low Accuracy (IP Only)', icon: Wifi, tone: WARNING },
  acquiring: { wide: 'Acquiring Telemetry...', narrow: 'Acquiring Signal...', icon: LocateFixed, tone: QUIET },
  ready: { wide: 'Ready for GPS Sync', narrow: 'Waiting for GPS', icon: LocateFixed, tone: QUIET },
}

/** What the officer can do where no position comes. */
const HELP: Partial<Record<GpsSignalState, string>> = {
  permission_denied: 'Allow it in the settings of your browser or phone, then retry.',
  unavailable: 'No position found. Switch on location on your device, then retry.',
  timeout: 'No position found yet. Step outside or to a window, then retry.',
}

/** How well the phone knows where the officer stands. */
export function SignalCard({ setup, isWide }: { setup: PatrolSetupState; isWide: boolean }) {
  const { location, canOverride } = setup
  // Both states count as searching: they turn the icon into a spinner and disable the retry
  // button, so a second attempt can't be started from here during the first.
  const isSearching = location.currentGPSStatus === 'acquiring' || location.currentGPSStatus === 'initializing'
  const signal = findSignal(setup, isSearching)
  const { icon, tone, ...titles } = SIGNALS[signal]
  // The spinner wins over the signal's own icon, so a location already accepted still shows that a
  // search is running, while its title and colours stay.
  const SignalIcon = isSearching ? LoaderCircle : icon
  const detail = describeFix(setup, isWide)
  // The vague case comes first, as it arises with a usable fix, for which the status alone would
  // explain nothing. Otherwise the status is looked up in HELP, and one without an entry gives
  // undefined, which leaves the line out.
  const help = isTooVague(setup)
    ? `±${formatDistance(location.locationAccuracy ?? 0)} is too coarse, ${formatDistance(GPS_ACCURACY_MODERATE_M)} is needed. Step into the open and try again.`
    : HELP[location.currentGPSStatus]

  return (
    <section
      aria-label="GPS Status"
      className={classNames(
        'flex min-h-14 items-center gap-3 rounded-xl border py-1 pr-1 pl-4',
        !isWide && signal === 'acquiring' ? ACCENT : tone,
      )}
    >
      <SignalIcon className={classNames('size-5 shrink-0', isSearching && 'animate-spin')} />
      <div role="status" className="min-w-0 flex-1">
        <p className="text-sm font-semibold">{isWide ? titles.wide : titles.narrow}</p>
        {detail && <p className={classNames('font-mono text-xs', signal !== 'vague' && 'text-foreground')}>{detail}</p>}
        {help && <p className="text-xs text-pretty text-foreground">{help}</p>}
      </div>
      {canOverride &&
        (isWide ? (
          <IconButton icon={CircleCheck} label="Override" variant="outline" onClick={location.forceAcceptLocation} />
        ) : (
          <Button icon={CircleCheck} variant="outline" onClick={location.forceAcceptLocation}>
            Override
          </Button>
        ))}
      <IconButton
        icon={RotateCw}
        label="Retry GPS"
        disabled={isSearching}
        onClick={location.handleRetryGPS}
        className={classNames(isSearching && '*:animate-spin')}
      />
    </section>
  )
}

/**
 * The first match wins, so the order is part of the logic. An override beats whatever is measured.
 * Vague must be asked before locked: it also requires a usable fix on site, so the locked test
 * would catch it and show success although the patrol can't start.
 */
function findSignal(setup: PatrolSetupState, isSearching: boolean): keyof typeof SIGNALS {
  const { location, isCoarse } = setup
  if (location.gps.forceAccepted) return 'accepted'
  if (isTooVague(setup)) return 'vague'
  if (location.isGPSUsable && location.isOnSiteUnified) return 'locked'
  if (isCoarse) return 'coarse'
  return isSearching ? 'acquiring' : 'ready'
}

/** The officer seems to be at the site, but could as well be beside it. Indoors the map asks instead. */
function isTooVague({ site, location, isCoarse }: PatrolSetupState): boolean {
  const { isGPSUsable, isOnSiteUnified, canStartPatrol, locationAccuracy } = location
  // An unknown accuracy counts as 0 and so is not vague. The comparison is strict: a fix exactly
  // at the limit passes.
  const isVague = (locationAccuracy ?? 0) > GPS_ACCURACY_MODERATE_M && !isCoarse
  return site !== null && !site.isIndoorSite && isGPSUsable && isOnSiteUnified && !canStartPatrol && isVague
}

function describeFix({ location }: PatrolSetupState, isWide: boolean): string {
  const {
    locationAccuracy,
    distanceToSiteUnified: distanceM,
    isGPSUsable,
    isOnSiteUnified,
    siteLocationValid,
  } = location
  // An accuracy of 0 is treated like null, as not known, so "±0" is not shown.
  const hasAccuracy = locationAccuracy !== null && locationAccuracy > 0
  // The distance appears only while on site. When off site, the site step shows its own figure
  // from setup.offSiteDistanceM.
  const hasDistance = isGPSUsable && isOnSiteUnified && distanceM !== null && siteLocationValid
  const accuracy = hasAccuracy && `${isWide ? 'RES' : 'Accuracy'}: ±${formatDistance(locationAccuracy)}`
  const distance = hasDistance && `${isWide ? 'OFF' : 'Distance'}: ${formatDistance(distanceM)}`
  // A phone says nothing about the distance before it knows how good the fix is.
  if (!isWide && !hasAccuracy) return ''
  // Parts that don't apply are false and drop out before joining, so the separator stands only
  // between two real parts. With both, a wide screen gets "RES: ±… | OFF: …"; with neither, the
  // result is an empty string and the card omits the line.
  return [accuracy, distance].filter(Boolean).join(isWide ? ' | ' : ' · ')
}
