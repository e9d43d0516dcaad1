import {
  CircleAlert,
  CircleHelp,
  CircleX,
  Crosshair,
  LocateFixed,
  LocateOff,
  SatelliteDish,
  Signal,
  SignalLow,
  Timer,
} from 'lucide-react'
import {
  GPS_ACCURACY_EXCELLENT_M,
  GPS_ACCURACY_GOOD_M,
  GPS_ACCURACY_MODERATE_M,
  GPS_ACCURACY_POOR_M,
} from '../../../config/constants'
import type { Icon } from '../../ui/icon'

export type GpsQuality =
  'excellent' | 'good' | 'moderate' | 'poor' | 'unusable' | 'acquiring' | 'stale' | 'signal_lost' | 'error'

interface GpsQualityStyle {
  icon: Icon
  label: string
  description: string
  look: string
}

const GREEN = 'border-success/25 bg-success/10 text-success'
const CYAN = 'border-primary/25 bg-primary/10 text-primary'
const AMBER = 'border-warning/25 bg-warning/10 text-warning'
const ORANGE = 'border-orange/25 bg-orange/10 text-orange'
const RED = 'border-destructive/25 bg-destructive/10 text-destructive'
const GREY = 'border-border-strong bg-muted text-muted-foreground'

const STYLES: Record<GpsQuality, GpsQualityStyle> = {
  excellent: { icon: LocateFixed, label: 'Excellent', description: 'High-accuracy GPS lock', look: GREEN },
  good: { icon: Crosshair, label: 'Good', description: 'GPS locked', look: CYAN },
  moderate: { icon: Signal, label: 'Moderate', description: 'Using WiFi/cell positioning', look: AMBER },
  poor: { icon: SignalLow, label: 'Poor', description: 'Low accuracy - move to open area', look: ORANGE },
  unusable: { icon: CircleX, label: 'Unusable', description: 'GPS signal too weak', look: RED },
  acquiring: { icon: SatelliteDish, label: 'Acquiring', description: 'Acquiring GPS...', look: CYAN },
  stale: { icon: Timer, label: 'Stale', description: 'Position is stale - refreshing', look: AMBER },
  signal_lost: { icon: LocateOff, label: 'GPS Lost', description: 'GPS signal lost - tracking stopped', look: RED },
  error: { icon: CircleAlert, label: 'Error', description: 'GPS error - tap to retry', look: RED },
}
const UNKNOWN: GpsQualityStyle = { icon: CircleHelp, label: 'Unknown', description: 'Unknown GPS state', look: GREY }

/** Grades an accuracy in metres; each limit still belongs to its grade. */
export function getGpsQuality(accuracyM: number | undefined): GpsQuality {
  if (accuracyM === undefined) return 'acquiring'
  if (accuracyM <= GPS_ACCURACY_EXCELLENT_M) return 'excellent'
  if (accuracyM <= GPS_ACCURACY_GOOD_M) return 'good'
  if (accuracyM <= GPS_ACCURACY_MODERATE_M) return 'moderate'
  return accuracyM <= GPS_ACCURACY_POOR_M ? 'poor' : 'unusable'
}

export function getGpsQualityStyle(quality: string): GpsQualityStyle {
  return STYLES[quality as GpsQuality] ?? UNKNOWN
}
