/** A position; `timestamp` in milliseconds, `accuracy` in metres where a GPS fix supplied it. */
export interface GeoPoint {
  lat: number
  lng: number
  timestamp: number
  accuracy?: number
}

/** A position of a patrol's path. */
export interface PathPoint extends GeoPoint {
  /** Of which patrol; older apps left none. */
  shiftId?: string
}

export const CheckpointType = { QR: 'QR', GPS: 'GPS', NFC: 'NFC' } as const
export type CheckpointType = (typeof CheckpointType)[keyof typeof CheckpointType]

export interface Checkpoint {
  id: string
  name: string
  location?: GeoPoint
  gpsVerificationEnabled?: boolean
  /** Milliseconds. */
  lastScanned?: number
  /** Hardware id of the tag, compared by the NFC scanner. */
  nfcTagUid?: string
  requiredCadenceMin?: number
  type?: CheckpointType
  instructions?: string
  createdAt?: number
  /** On patrol: when the phone learned of the checkpoint, or of its new interval, in the middle of the shift. */
  knownSince?: number
}

/** What lists show of a site; the opened one is read whole. */
export interface ListedSite {
  id: string
  name: string
  clientName: string
  address: string
  location: Pick<GeoPoint, 'lat' | 'lng'>
  /** How many there are: only a whole site has them. */
  checkpoints: { length: number }
  patrolScanRequired: boolean
  isIndoorSite?: boolean
  /** IANA zone name. */
  timezone?: string
  /** Metres. */
  geofenceRadius: number
  organizationId?: string
  /** As the database writes it, to see whether the stored site or one of its checkpoints is newer. */
  updatedAt?: string
}

export interface Site extends ListedSite {
  location: GeoPoint
  checkpoints: Checkpoint[]
  contactName: string
  contactPhone: string
  /** The site protocol that officers see. */
  instructions: string
  expectedPatrolDurationMin?: number
  /** Of the site of a running watch: what the agency has changed since its briefing, until its officer has put that away. */
  news?: ('orders' | 'checkpoints')[]
}
