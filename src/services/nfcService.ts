import { isNativeApp } from '../utils/deviceDetection'

export type NfcAvailability = 'ready' | 'disabled' | 'unavailable'

/** Tags are read and written inside the phone shell alone. */
export function isNfcPlatform(): boolean {
  return isNativeApp()
}

export async function getNfcAvailability(): Promise<NfcAvailability> {
  return 'unavailable'
}

/** Writes the checkpoint's id to the first tag held to the phone, and resolves to the tag's own id. */
export async function writeCheckpointTag(_checkpointId: string, _timeoutMs = 20_000): Promise<{ tagUid: string }> {
  throw new Error('NFC requires the Tarvoxen Quarn mobile app.')
}
