/*
 * Keeps channels together by topic in memory, passes broadcasts among them and tells those that
 * watch presence who came and went. A room begins with the first `enter` and ends when its last
 * channel leaves; on a topic without a room, tracking and broadcasting do nothing. A presence
 * belongs to the channel object, not to its key, so two channels with one key count as two.
 * Entering sends the whole state, and later changes travel as differences.
 */
import type { Channel } from './channel.ts'

type Presence = Record<string, unknown> & { phx_ref: string }
type PresenceState = Record<string, { metas: Presence[] }>

interface Room {
  channels: Set<Channel>
  presences: Map<Channel, Presence>
}

/** Who is on which topic: passes on broadcasts and keeps the presences. */
export class Rooms {
  private readonly rooms = new Map<string, Room>()
  /**
   * Shared by all rooms, so a `phx_ref` is not given twice by one instance.
   */
  private lastRef = 0

  enter(channel: Channel): void {
    const name = roomName(channel)
    const room = this.rooms.get(name) ?? { channels: new Set(), presences: new Map() }
    this.rooms.set(name, room)
    room.channels.add(channel)
    if (channel.watchesPresence) channel.send('presence_state', listPresences(room))
  }

  leave(channel: Channel): void {
    const room = this.rooms.get(roomName(channel))
    if (!room) return
    room.channels.delete(channel)
    // Must run while the room is still in the map, since `untrack` looks it up there. The channel
    // has already left the set, so it is not told of its own going.
    this.untrack(channel)
    if (room.channels.size === 0) this.rooms.delete(roomName(channel))
  }

  broadcast(target: { topic: string; isPrivate: boolean }, payload: Record<string, unknown>, sender?: Channel): void {
    for (const channel of this.rooms.get(roomName(target))?.channels ?? []) {
      if (channel !== sender || channel.hearsItself) channel.send('broadcast', payload)
    }
  }

  /** Puts the channel's payload beside the others under its key; a later one replaces it. */
  track(channel: Channel, payload: Record<string, unknown>): void {
    const room = this.rooms.get(roomName(channel))
    if (!room) return
    const former = room.presences.get(channel)
    // The counter comes after the spread, so a `phx_ref` in the payload cannot replace it.
    const presence = { ...payload, phx_ref: String(++this.lastRef) }
    room.presences.set(channel, presence)
    announce(room, channel.presenceKey, presence, former)
  }

  untrack(channel: Channel): void {
    const room = this.rooms.get(roomName(channel))
    const former = room?.presences.get(channel)
    if (!room || !former) return
    room.presences.delete(channel)
    announce(room, channel.presenceKey, undefined, former)
  }
}

/** Private and public channels of one name never meet, else anybody could listen in. */
function roomName({ topic, isPrivate }: { topic: string; isPrivate: boolean }): string {
  return `${isPrivate ? 'private' : 'public'} ${topic}`
}

function listPresences(room: Room): PresenceState {
  const state: PresenceState = {}
  for (const [{ presenceKey }, presence] of room.presences) {
    // Channels that share a key add their metas to one entry instead of overwriting each other.
    state[presenceKey] ??= { metas: [] }
    state[presenceKey].metas.push(presence)
  }
  return state
}

function announce(room: Room, key: string, joined: Presence | undefined, left: Presence | undefined): void {
  const diff = {
    joins: joined ? { [key]: { metas: [joined] } } : {},
    leaves: left ? { [key]: { metas: [left] } } : {},
  }
  for (const channel of room.channels) {
    if (channel.watchesPresence) channel.send('presence_diff', diff)
  }
}
