import type { ScanVerification } from '../../types/patrolEntry'
import type { Checkpoint, GeoPoint } from '../../types/site'
import { FullScreenPanel } from '../ui/Dialog'

interface UnifiedScannerModalProps {
  isOpen: boolean
  onClose: () => void
  onScanComplete: (
    checkpointId: string,
    verification?: ScanVerification | null,
    metadata?: Record<string, unknown>,
  ) => Promise<void>
  checkpoints: Checkpoint[]
  /** The patrol's last accepted fix. */
  currentLocation: GeoPoint | null
}

export function UnifiedScannerModal({ isOpen, onClose }: UnifiedScannerModalProps) {
  return <FullScreenPanel isOpen={isOpen} title="Scan Checkpoint" onClose={onClose} />
}
