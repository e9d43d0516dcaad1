import { DEFAULT_CHECKPOINT_CADENCE_MIN } from '../../../config/constants'
import { requiresGpsVerification } from '../../../services/sites/siteRows'
import { type Checkpoint, CheckpointType } from '../../../types/site'

export const MIN_CADENCE_MIN = 5
export const MAX_CADENCE_MIN = 480

/** A label or tag may carry its id before it is saved. */
export function createCheckpoint(): Checkpoint {
  return {
    id: crypto.randomUUID(),
    name: '',
    instructions: '',
    type: CheckpointType.QR,
    requiredCadenceMin: DEFAULT_CHECKPOINT_CADENCE_MIN,
    gpsVerificationEnabled: false,
  }
}

/** The changes that choosing a kind brings. */
export function chooseType(checkpoint: Checkpoint, type: CheckpointType): Partial<Checkpoint> {
  return {
    type,
    gpsVerificationEnabled: type === CheckpointType.GPS || checkpoint.gpsVerificationEnabled,
    nfcTagUid: type === CheckpointType.NFC ? checkpoint.nfcTagUid : undefined,
  }
}

export function isSameName(one: string, other: string): boolean {
  return one.trim().toLowerCase() === other.trim().toLowerCase()
}

export function clampCadence(minutes: number): number {
  return Math.min(MAX_CADENCE_MIN, Math.max(MIN_CADENCE_MIN, Math.round(minutes) || 0))
}

const TEXTS = ['name', 'instructions'] as const

/** What somebody else has put in place of a text that was changed here too. */
export function findTheirText(own: Checkpoint, before: Checkpoint, stored: Checkpoint): string | undefined {
  const text = TEXTS.find((field) => new Set([own, before, stored].map((row) => row[field] ?? '')).size === 3)
  return text && (stored[text] || 'nothing')
}

/** Why the checkpoint cannot be kept as it is; null when it can. */
export function findGap(checkpoint: Checkpoint): { title: string; message: string } | null {
  if (!checkpoint.name.trim()) return { title: 'Name Required', message: 'Give the checkpoint a name before saving.' }
  if (checkpoint.location || !requiresGpsVerification(checkpoint)) return null
  const message =
    checkpoint.type === CheckpointType.GPS
      ? 'GPS checkpoints require a captured location before saving.'
      : 'GPS verification is enabled, but no checkpoint location is configured.'
  return { title: 'Location Required', message }
}
