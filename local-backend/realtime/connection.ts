import type { WebSocket } from 'ws'
import type { BackendContext } from '../context.ts'
import type { ChangeFeed, ChangeRequest } from './changeFeed.ts'
import { type Channel, identify, isExpired } from './channel.ts'
import { decodeMessage, encodeMessage, type Message, type ProtocolVersion } from './protocol.ts'
import type { Rooms } from './rooms.ts'
import { checkTopicAccess } from './topicAccess.ts'

export interface RealtimeParts {
  context: BackendContext
  rooms: Rooms
  feed: ChangeFeed
}

interface JoinPayload {
  access_token?: string
  config?: {
    private?: boolean
    broadcast?: { ack?: boolean; self?: boolean }
    presence?: { key?: string; enabled?: boolean }
    postgres_changes?: ChangeRequest[]
  }
}

/** The client sends a heartbeat every 25 seconds; without one it is gone, and so is its presence. */
const SILENCE_LIMIT_MS = 60_000

/** One client's socket with the channels it has joined. Its messages are handled one after the other. */
export class Connection {
  private readonly channels = new Map<string, Channel>()
  private readonly socket: WebSocket
  private readonly version: ProtocolVersion
  private readonly apiKey: string
  private readonly parts: RealtimeParts
  private work: Promise<void> = Promise.resolve()

  constructor(socket: WebSocket, version: ProtocolVersion, apiKey: string, parts: RealtimeParts) {
    this.socket = socket
    this.version = version
    this.apiKey = apiKey
    this.parts = parts
    const silence = setTimeout(() => socket.terminate(), SILENCE_LIMIT_MS)
    socket.on('message', (data: Buffer, isBinary) => {
      silence.refresh()
      this.work = this.work.then(() => this.receive(data, isBinary))
    })
    socket.on('close', () => {
      clearTimeout(silence)
      this.work = this.work.then(() => {
        for (const channel of this.channels.values()) this.leave(channel)
      })
    })
    // A broken frame also closes the socket, which is all there is to do.
    socket.on('error', () => {})
  }

  private async receive(data: Buffer, isBinary: boolean): Promise<void> {
    let message: Message
    try {
      message = decodeMessage(data, isBinary)
    } catch {
      return this.socket.close(1003, 'Not a message')
    }
    try {
      const response = await this.handle(message)
      if (response) this.reply(message, 'ok', response)
    } catch (error) {
      this.reply(message, 'error', { reason: (error as Error).message })
    }
  }

  /** Gives the reply's content, or nothing where the client waits for none. */
  private async handle(message: Message): Promise<Record<string, unknown> | undefined> {
    const { topic, event, payload } = message
    if (event === 'heartbeat') return this.answerHeartbeat()
    if (event === 'phx_join') return this.join(message)
    const channel = this.channels.get(topic)
    if (event === 'phx_leave') {
      // A late leave of a former join must not end the one that followed.
      if (channel?.joinRef === message.joinRef) this.leave(channel)
      return {}
    }
    if (!channel) throw new Error('unmatched topic')
    if (event === 'access_token') return this.changeIdentity(channel, payload.access_token)
    if (!channel.access.canWrite) throw new Error('You do not have permissions to write to this channel')
    const { rooms } = this.parts
    if (event === 'broadcast') {
      rooms.broadcast(channel, payload, channel)
      return channel.wantsReceipts ? {} : undefined
    }
    if (event !== 'presence') throw new Error(`Unknown event "${event}"`)
    if (payload.event === 'track') rooms.track(channel, payload.payload as Record<string, unknown>)
    else rooms.untrack(channel)
    return {}
  }

  private answerHeartbeat(): Record<string, unknown> {
    for (const channel of this.channels.values()) {
      if (isExpired(channel.identity)) this.fail(channel, 'The access token is expired')
    }
    return {}
  }

  private async join({ topic, joinRef, payload }: Message): Promise<Record<string, unknown> | undefined> {
    const former = this.channels.get(topic)
    if (former) this.leave(former)
    const { access_token: accessToken, config = {} } = payload as JoinPayload
    const requests = config.postgres_changes ?? []
    const channel: Channel = {
      topic,
      joinRef,
      identity: identify(this.parts.context.keys, accessToken ?? this.apiKey),
      isPrivate: config.private ?? false,
      access: { canRead: true, canWrite: true },
      hearsItself: config.broadcast?.self ?? false,
      wantsReceipts: config.broadcast?.ack ?? false,
      presenceKey: config.presence?.key || crypto.randomUUID(),
      watchesPresence: config.presence?.enabled ?? false,
      changes: [],
      send: (event, content) => this.send({ joinRef: null, ref: null, topic, event, payload: content }),
    }
    await this.checkAccess(channel)
    await this.parts.feed.listen(channel, requests)
    this.channels.set(topic, channel)
    const entries = requests.map((request, index) => ({ ...request, id: channel.changes[index]?.id }))
    this.reply({ ref: joinRef, joinRef, topic }, 'ok', { postgres_changes: entries })
    if (requests.length > 0) {
      const news = { extension: 'postgres_changes', status: 'ok', message: 'Subscribed to PostgreSQL' }
      channel.send('system', { ...news, channel: topic.replace(/^realtime:/, '') })
    }
    // After the reply, for the client takes presences only on a channel that it knows as joined.
    this.parts.rooms.enter(channel)
    return undefined
  }

  private leave(channel: Channel): void {
    this.channels.delete(channel.topic)
    this.parts.feed.forget(channel)
    this.parts.rooms.leave(channel)
  }

  private async changeIdentity(channel: Channel, token: unknown): Promise<undefined> {
    try {
      channel.identity = identify(this.parts.context.keys, typeof token === 'string' ? token : this.apiKey)
      await this.checkAccess(channel)
    } catch (error) {
      this.fail(channel, (error as Error).message)
    }
  }

  private async checkAccess(channel: Channel): Promise<void> {
    if (!channel.isPrivate) return
    const topic = channel.topic.replace(/^realtime:/, '')
    channel.access = await checkTopicAccess(this.parts.context.database, channel.identity.caller, topic)
    if (!channel.access.canRead) throw new Error('You do not have permissions to read from this channel')
  }

  /** Ends a channel from here; the client reports the error and joins again with its current token. */
  private fail(channel: Channel, reason: string): void {
    this.leave(channel)
    const { topic, joinRef } = channel
    this.send({ joinRef, ref: joinRef, topic, event: 'phx_error', payload: { reason } })
  }

  private reply(
    { joinRef, ref, topic }: Pick<Message, 'joinRef' | 'ref' | 'topic'>,
    status: 'ok' | 'error',
    response: Record<string, unknown>,
  ): void {
    this.send({ joinRef, ref, topic, event: 'phx_reply', payload: { status, response } })
  }

  private send(message: Message): void {
    if (this.socket.readyState === this.socket.OPEN) this.socket.send(encodeMessage(this.version, message))
  }
}
