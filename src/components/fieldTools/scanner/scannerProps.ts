import type { ScanVerification } from '../../../types/patrolEntry'
import type { Checkpoint, GeoPoint } from '../../../types/site'
import type { FreshFix } from '../useFreshFix'

export interface ScannerProps {
  onClose: () => void
  /** Rejects after the officer was told why the scan does not count. */
  onScanComplete: (
    checkpointId: string,
    verification?: ScanVerification | null,
    metadata?: Record<string, unknown>,
    /** Where the officer stood, as far as the phone knew. */
    fix?: GeoPoint | null,
  ) => Promise<void>
  checkpoints: Checkpoint[]
}

/** What each way of scanning works with. */
export interface ScanWork extends ScannerProps {
  position: FreshFix
}
