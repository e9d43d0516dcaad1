/** The records on an NFC tag, by the NFC Forum's formats. */
import { extractCheckpointId } from './checkpointCodes'

/** All bytes as numbers. */
export interface NdefRecord {
  tnf: number
  type: number[]
  id: number[]
  payload: number[]
}

const WELL_KNOWN_TYPE = 1
const NO_PREFIX = 0

/** By their code, from 0 on. */
const NDEF_URI_PREFIXES = [
  ...['', 'http://www.', 'https://www.', 'http://', 'https://', 'tel:', 'mailto:', 'ftp://anonymous:anonymous@'],
  ...['ftp://ftp.', 'ftps://', 'sftp://', 'smb://', 'nfs://', 'ftp://', 'dav://', 'news:', 'telnet://', 'imap:'],
  ...['rtsp://', 'urn:', 'pop:', 'sip:', 'sips:', 'tftp:', 'btspp://', 'btl2cap://', 'btgoep://', 'tcpobex://'],
  ...['irdaobex://', 'file://', 'urn:epc:id:', 'urn:epc:tag:', 'urn:epc:pat:', 'urn:epc:raw:', 'urn:epc:', 'urn:nfc:'],
]

export function buildCheckpointNdefRecord(checkpointId: string): NdefRecord {
  const address = new TextEncoder().encode(`tq://checkpoint/${checkpointId}`)
  return { tnf: WELL_KNOWN_TYPE, type: [0x55], id: [], payload: [NO_PREFIX, ...address] }
}

/** The first record that names a checkpoint decides. */
export function readCheckpointIdFromNdef(message: NdefRecord[] | null | undefined): string | null {
  for (const record of message ?? []) {
    const id = extractCheckpointId(readText(record))
    if (id) return id
  }
  return null
}

/** "04A21B"; empty when the tag does not tell. */
export function formatTagUid(bytes: number[] | null | undefined): string {
  // Phones count bytes from -128.
  return (bytes ?? []).map((byte) => (byte & 0xff).toString(16).padStart(2, '0').toUpperCase()).join('')
}

function readText({ type, payload }: NdefRecord): string {
  const [first, ...rest] = payload
  const kind = decode(type)
  if (kind !== 'U' && kind !== 'T') return decode(payload)
  if (first === undefined) return ''
  const code = first & 0xff
  if (kind === 'U') return (NDEF_URI_PREFIXES[code] ?? '') + decode(rest)
  const text = rest.slice(code & 0x3f)
  return (code & 0x80 && decode(text, 'utf-16le')) || decode(text)
}

/** Empty when the bytes are no such text. */
function decode(bytes: number[], encoding = 'utf-8'): string {
  try {
    return new TextDecoder(encoding, { fatal: true }).decode(Uint8Array.from(bytes))
  } catch {
    return ''
  }
}
