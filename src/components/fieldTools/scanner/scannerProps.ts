import type { ScanVerification } from '../../../types/patrolEntry'
import type { Checkpoint, GeoPoint } from '../../../types/site'

export interface ScannerProps {
  onClose: () => void
  /** Rejects after the officer was told why the scan does not count. */
  onScanComplete: (
    checkpointId: string,
    verification?: ScanVerification | null,
    metadata?: Record<string, unknown>,
  ) => Promise<void>
  checkpoints: Checkpoint[]
  /** The patrol's last accepted fix. */
  currentLocation: GeoPoint | null
}
