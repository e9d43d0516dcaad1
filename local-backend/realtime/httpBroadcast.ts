import type { Caller } from '../context.ts'
import type { RealtimeParts } from './connection.ts'
import { checkTopicAccess } from './topicAccess.ts'

interface Broadcast {
  topic: string
  event: string
  payload: unknown
  private?: boolean
}

/** Takes broadcasts of clients that have not joined: a list, or one with topic and event in the path. */
export async function handleBroadcast(request: Request, caller: Caller, parts: RealtimeParts): Promise<Response> {
  const { pathname, searchParams } = new URL(request.url)
  const path = /\/api\/broadcast(?:\/([^/]+)\/events\/([^/]+))?$/.exec(pathname)
  if (!path || request.method !== 'POST') return Response.json({ message: 'Not found' }, { status: 404 })
  const [topic, event] = path.slice(1).map((part) => part && decodeURIComponent(part))
  const body = await request.json().catch(() => null)
  const isPrivate = searchParams.get('private') === 'true'
  const broadcasts = topic && event ? [{ topic, event, payload: body, private: isPrivate }] : body?.messages
  if (!Array.isArray(broadcasts)) return Response.json({ message: 'Malformed broadcast' }, { status: 422 })
  for (const broadcast of broadcasts) await passOn(broadcast, caller, parts)
  return new Response(null, { status: 202 })
}

/** As on the socket, writing to a private topic needs the right to; without it nobody hears the broadcast. */
async function passOn(broadcast: Broadcast, caller: Caller, { context, rooms }: RealtimeParts): Promise<void> {
  const { topic, event, payload, private: isPrivate = false } = broadcast
  const isAllowed = !isPrivate || (await checkTopicAccess(context.database, caller, topic)).canWrite
  if (isAllowed) rooms.broadcast({ topic: `realtime:${topic}`, isPrivate }, { type: 'broadcast', event, payload })
}
