import type { Server } from 'node:http'
import { WebSocketServer } from 'ws'
import type { BackendContext, RequestHandler } from '../context.ts'
import { ChangeFeed } from './changeFeed.ts'
import { Connection, type RealtimeParts } from './connection.ts'
import { handleBroadcast } from './httpBroadcast.ts'
import { Rooms } from './rooms.ts'

interface Realtime {
  /** Answers broadcasts sent by HTTP, which clients use before they have joined. */
  handle: RequestHandler
  /** Cuts all sockets, without which the server would never close. */
  close(): void
}

/** Serves the socket at /realtime/v1/websocket: row changes, broadcasts and presence. */
export function attachRealtime(server: Server, context: BackendContext): Realtime {
  const parts: RealtimeParts = { context, rooms: new Rooms(), feed: new ChangeFeed(context.database) }
  const sockets = new WebSocketServer({ noServer: true })
  server.on('upgrade', (request, socket, head) => {
    const { pathname, searchParams } = new URL(request.url ?? '/', 'http://localhost')
    const apiKey = searchParams.get('apikey') ?? ''
    const isAllowed = pathname === '/realtime/v1/websocket' && 'claims' in context.keys.verify(apiKey)
    if (!isAllowed) return socket.end('HTTP/1.1 403 Forbidden\r\nConnection: close\r\n\r\n')
    const version = searchParams.get('vsn') === '2.0.0' ? '2.0.0' : '1.0.0'
    sockets.handleUpgrade(request, socket, head, (client) => new Connection(client, version, apiKey, parts))
  })
  return {
    handle: (request, caller) => handleBroadcast(request, caller, parts),
    close: () => {
      parts.feed.close()
      for (const client of sockets.clients) client.terminate()
    },
  }
}
