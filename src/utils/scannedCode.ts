import type { Checkpoint } from '../types/site'

/** The checkpoint that a code names: by its id, by a scan link, or by a record of an older label. */
export function findScannedCheckpoint(checkpoints: Checkpoint[], code: string): Checkpoint | undefined {
  const id = readCheckpointId(code)
  // Some labels have text around the id.
  return (
    checkpoints.find((checkpoint) => checkpoint.id === id) ?? checkpoints.find(({ id: known }) => id.includes(known))
  )
}

function readCheckpointId(code: string): string {
  try {
    if (code.includes('/scan?') || code.includes('?cp=')) {
      return new URL(code, 'https://scan.invalid').searchParams.get('cp') || code
    }
    const record: { id?: unknown; type?: unknown } | null = JSON.parse(code)
    return record?.type === 'CHECKPOINT' && record.id ? String(record.id) : code
  } catch {
    return code
  }
}
