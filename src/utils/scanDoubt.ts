import { formatDistance } from './distance.ts'

/**
 * Why the scan of a checkpoint did not prove the place, in a few words that follow "unverified"; undefined when it did.
 * It counts all the same.
 */
export function findScanDoubt(metadata: Record<string, unknown> | null | undefined): string | undefined {
  const { nfcUidVerified, scanVerified, scanDistanceMeters, verification, positionValidation } = metadata ?? {}
  if (nfcUidVerified === false) return 'perhaps a copied tag'
  if (scanVerified !== false && readField(verification, 'withinRange') !== false) return undefined
  if (readField(positionValidation, 'valid') === false) return 'doubtful position'
  return typeof scanDistanceMeters === 'number' ? `${formatDistance(scanDistanceMeters)} away` : 'no position'
}

/** The words under which a scan enters the timeline. */
export function describeScan(checkpointName: string, metadata: Record<string, unknown>): string {
  if (!findScanDoubt(metadata)) return `Verified Checkpoint: ${checkpointName}`
  const proof = metadata.nfcUidVerified === false ? 'Tag' : 'GPS'
  return `Checkpoint Scanned (${proof} Unverified): ${checkpointName}`
}

function readField(record: unknown, name: string): unknown {
  return typeof record === 'object' && record !== null ? (record as Record<string, unknown>)[name] : undefined
}
