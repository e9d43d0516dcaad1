import type { BackendKeys, Caller } from '../context.ts'
import type { ChangeSubscription } from './changeFeed.ts'
import type { TopicAccess } from './topicAccess.ts'

/** One client's part in a topic, from its join to its leave. */
export interface Channel {
  topic: string
  joinRef: string | null
  identity: Identity
  isPrivate: boolean
  access: TopicAccess
  hearsItself: boolean
  wantsReceipts: boolean
  presenceKey: string
  watchesPresence: boolean
  changes: ChangeSubscription[]
  send(event: string, payload: Record<string, unknown>): void
}

/** Whoever shows the same access token may read the same rows. */
export interface Identity {
  token: string
  caller: Caller
}

export function identify(keys: BackendKeys, token: string): Identity {
  const verified = keys.verify(token)
  if ('error' in verified) throw new Error(`The access token is ${verified.error}`)
  const { claims } = verified
  return { token, caller: { role: (claims.role as Caller['role']) ?? 'anon', claims, headers: {} } }
}

export function isExpired({ caller }: Identity): boolean {
  return Number(caller.claims?.exp ?? Infinity) * 1000 <= Date.now()
}
