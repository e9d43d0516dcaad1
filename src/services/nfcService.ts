/** Reads and writes the tags of checkpoints, in the phone shell alone. One session at a time: a new one ends the last. */

import { Capacitor } from '@capacitor/core'
import type { CapacitorNfcPlugin, NfcTag, PluginListenerHandle, StartScanningOptions } from '@capgo/capacitor-nfc'
import { createLogger } from '../config/logger'
import { readTime } from '../utils/clock'
import { isNativeApp } from '../utils/deviceDetection'
import { getErrorMessage } from '../utils/errors'
import { buildCheckpointNdefRecord, formatTagUid, readCheckpointIdFromNdef } from '../utils/ndef'

const logger = createLogger('NfcService')

/** Android's flags for NFC-A, NFC-B and NFC-V. */
const NFC_READER_MODE_FLAGS = 1 + 2 + 8
/** One touch raises several events, and the message may come with a later one. */
const MESSAGE_WAIT_MS = 300
/** Once nobody reads here, Android opens another app over this one for a tag that still touches the phone. */
const LEAVING_MS = 3000
const TAG_EVENTS = [
  'nfcEvent',
  'tagDiscovered',
  'ndefDiscovered',
  'ndefMimeDiscovered',
  'ndefFormatableDiscovered',
] as const

const MESSAGES = {
  NO_NFC: 'NFC requires the Tarvoxen Quarn mobile app.',
  SCAN_TIMEOUT: 'Timed out waiting for NFC tag.',
  INVALID_TAG: 'This tag is not a Tarvoxen Quarn checkpoint.',
  SCAN_START_FAILED: 'Unable to start NFC scanning session.',
  INVALID_CHECKPOINT: 'Checkpoint ID is required for NFC programming.',
  WRITE_TIMEOUT: 'Timed out waiting for an NFC tag to program.',
  WRITE_FAILED: 'NFC write failed',
  WRITE_START_FAILED: 'Unable to start NFC write session.',
}
export type NfcErrorCode = keyof typeof MESSAGES

export class NfcError extends Error {
  constructor(
    readonly code: NfcErrorCode,
    detail?: string,
  ) {
    super(detail ? `${MESSAGES[code]}: ${detail}` : MESSAGES[code])
    this.name = 'NfcError'
  }
}

export type NfcAvailability = 'ready' | 'disabled' | 'unavailable'

export interface NfcScanResult {
  checkpointId: string
  /** The hardware id of the tag; empty when it does not tell. */
  tagUid: string
  /** Milliseconds. */
  timestamp: number
}

export function isNfcPlatform(): boolean {
  return isNativeApp() && ['android', 'ios'].includes(Capacitor.getPlatform())
}

export async function getNfcAvailability(): Promise<NfcAvailability> {
  if (!isNfcPlatform()) return 'unavailable'
  try {
    const { CapacitorNfc } = await loadPlugin()
    const { status } = await CapacitorNfc.getStatus()
    if (status === 'NFC_OK') return 'ready'
    return status === 'NFC_DISABLED' || status === 'NDEF_PUSH_DISABLED' ? 'disabled' : 'unavailable'
  } catch (error) {
    logger.warn('Failed to check NFC availability', error)
    return 'unavailable'
  }
}

export async function openNfcSettings(): Promise<void> {
  const { CapacitorNfc } = await loadPlugin()
  await CapacitorNfc.showSettings()
}

/** Never rejects. One that has read its tag ends by itself. */
export async function stopNfcSession(): Promise<void> {
  if (active && !active.isTouched) await endSession(active)
}

/** The checkpoint whose tag is next held to the phone. Rejects with an `NfcError`. */
export function scanCheckpointTag(timeoutMs = 15_000): Promise<NfcScanResult> {
  let messageTimer: ReturnType<typeof setTimeout> | undefined
  let tagUid = ''
  return runSession<NfcScanResult>(
    {
      timeoutMs,
      timeoutCode: 'SCAN_TIMEOUT',
      startCode: 'SCAN_START_FAILED',
      startFailure: 'Unable to listen for NFC events',
      invalidateAfterFirstRead: true,
      alertMessage: 'Hold your phone near a Tarvoxen Quarn NFC checkpoint tag.',
    },
    (tag, _plugin, succeed, fail) => {
      tagUid = formatTagUid(tag.id) || tagUid
      const checkpointId = readCheckpointIdFromNdef(tag.ndefMessage)
      if (checkpointId) {
        clearTimeout(messageTimer)
        succeed({ checkpointId, tagUid, timestamp: readTime() })
      } else messageTimer ??= setTimeout(() => fail(new NfcError('INVALID_TAG')), MESSAGE_WAIT_MS)
    },
  )
}

/** Writes the checkpoint's id to the first tag held to the phone, and resolves to the tag's own id. */
export async function writeCheckpointTag(checkpointId: string, timeoutMs = 20_000): Promise<{ tagUid: string }> {
  if (!checkpointId) throw new NfcError('INVALID_CHECKPOINT')
  let isWriting = false
  return runSession<{ tagUid: string }>(
    {
      timeoutMs,
      timeoutCode: 'WRITE_TIMEOUT',
      startCode: 'WRITE_START_FAILED',
      startFailure: 'Unable to listen for NFC write events',
      invalidateAfterFirstRead: false,
      alertMessage: 'Hold your phone near a blank NFC tag to program this checkpoint.',
    },
    (tag, plugin, succeed, fail) => {
      if (isWriting) return
      isWriting = true
      const tagUid = formatTagUid(tag.id)
      const record = buildCheckpointNdefRecord(checkpointId)
      logger.info('Writing NFC tag', { tagUid, checkpointId, record })
      plugin.write({ records: [record], allowFormat: true }).then(
        () => succeed({ tagUid }),
        (error) => {
          const message = getErrorMessage(error, String(error))
          logger.error('Failed to write NFC tag', { tagUid, message, checkpointId })
          fail(new NfcError('WRITE_FAILED', message))
        },
      )
    },
  )
}

interface Session {
  listeners: PluginListenerHandle[]
  hasEnded: boolean
  isTouched: boolean
}

interface SessionPlan extends StartScanningOptions {
  timeoutMs: number
  timeoutCode: NfcErrorCode
  startCode: NfcErrorCode
  startFailure: string
}

type TagHandler<Result> = (
  tag: NfcTag,
  plugin: CapacitorNfcPlugin,
  succeed: (result: Result) => void,
  fail: (error: NfcError) => void,
) => void

let active: Session | null = null

async function runSession<Result>(plan: SessionPlan, onTag: TagHandler<Result>): Promise<Result> {
  const { timeoutMs, timeoutCode, startCode, startFailure, ...options } = plan
  const { CapacitorNfc } = await loadPlugin()
  const session: Session = { listeners: [], hasEnded: false, isTouched: false }
  const earlier = active
  active = session
  let timer: ReturnType<typeof setTimeout> | undefined
  try {
    return await new Promise<Result>((succeed, fail) => {
      timer = setTimeout(() => fail(new NfcError(timeoutCode)), timeoutMs)
      let isScanning = false
      const start = async () => {
        if (earlier) await endSession(earlier, true)
        for (const event of TAG_EVENTS) {
          if (session.hasEnded) return
          // The phone keeps what nobody heard for the next listener: a tag of an earlier touch, at another place.
          const hear = ({ tag }: { tag: NfcTag }) => {
            if (!isScanning) return
            session.isTouched = true
            onTag(tag, CapacitorNfc, succeed, fail)
          }
          session.listeners.push(await CapacitorNfc.addListener(event as 'nfcEvent', hear))
        }
        if (session.hasEnded) return removeListeners(session)
        isScanning = true
        await CapacitorNfc.startScanning({
          ...options,
          // Else an iPhone does not tell the tag's own id, and each tag would pass for a copy.
          iosSessionType: 'tag',
          androidReaderModeFlags: NFC_READER_MODE_FLAGS,
        })
      }
      start().catch((error) => {
        logger.error(startFailure, error)
        fail(new NfcError(startCode))
      })
    })
  } finally {
    clearTimeout(timer)
    if (session.isTouched && Capacitor.getPlatform() === 'android') setTimeout(() => endSession(session), LEAVING_MS)
    else await endSession(session)
  }
}

/** Leaves the phone's scan alone when it is a later session's by now. */
async function endSession(session: Session, ownsScan = session === active): Promise<void> {
  session.hasEnded = true
  if (session === active) active = null
  await removeListeners(session)
  if (!ownsScan) return
  try {
    const { CapacitorNfc } = await loadPlugin()
    await CapacitorNfc.stopScanning()
  } catch (error) {
    logger.debug('No active NFC scan session to stop', error)
  }
}

async function removeListeners({ listeners }: Session): Promise<void> {
  for (const listener of listeners.splice(0)) {
    await listener.remove().catch((error) => logger.warn('Failed to remove NFC listener', error))
  }
}

/** The module, not the plugin: a promise would take the plugin for another promise and never settle. */
async function loadPlugin() {
  if (!isNativeApp()) throw new NfcError('NO_NFC')
  return import('@capgo/capacitor-nfc')
}
