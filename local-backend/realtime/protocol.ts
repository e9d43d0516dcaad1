/** The socket's messages in both forms the client library uses: objects (1.0.0) and lists (2.0.0). */
export interface Message {
  joinRef: string | null
  ref: string | null
  topic: string
  event: string
  payload: Record<string, unknown>
}

export type ProtocolVersion = '1.0.0' | '2.0.0'

const BROADCAST_FRAME = 3
const JSON_CONTENT = 1

export function encodeMessage(version: ProtocolVersion, message: Message): string {
  const { joinRef, ref, topic, event, payload } = message
  return JSON.stringify(
    version === '1.0.0' ? { join_ref: joinRef, ref, topic, event, payload } : [joinRef, ref, topic, event, payload],
  )
}

/** Throws on anything that is not a message. */
export function decodeMessage(data: Buffer, isBinary: boolean): Message {
  if (isBinary) return decodeBroadcastFrame(data)
  const parsed = JSON.parse(data.toString())
  const [joinRef, ref, topic, event, payload] = Array.isArray(parsed)
    ? parsed
    : [parsed.join_ref, parsed.ref, parsed.topic, parsed.event, parsed.payload]
  if (typeof topic !== 'string' || typeof event !== 'string') throw new Error('Not a message')
  return { joinRef: joinRef ?? null, ref: ref ?? null, topic, event, payload: payload ?? {} }
}

/** Version 2.0.0 sends broadcasts as a frame: kind, five lengths, encoding, the five texts, the content. */
function decodeBroadcastFrame(data: Buffer): Message {
  if (data[0] !== BROADCAST_FRAME || data[6] !== JSON_CONTENT) throw new Error('Only JSON broadcasts are supported')
  let offset = 7
  const texts = [...data.subarray(1, 6)].map((length) => {
    offset += length
    return data.toString('utf8', offset - length, offset)
  })
  const [joinRef = '', ref = '', topic = '', event = ''] = texts
  const payload = { type: 'broadcast', event, payload: JSON.parse(data.toString('utf8', offset)) }
  return { joinRef: joinRef || null, ref: ref || null, topic, event: 'broadcast', payload }
}
