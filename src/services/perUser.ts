import { backendClient } from './backendClient'

/**
 * State that belongs to the signed-in person: whoever signs in next starts with new state. Work that was begun
 * before must go on with the state it began with.
 */
export function createPerUser<State>(create: () => State): () => State {
  let state = create()
  let userId: string | null | undefined
  backendClient?.auth.onAuthStateChange((_, session) => {
    const nextId = session?.user.id ?? null
    if (userId !== undefined && userId !== nextId) state = create()
    userId = nextId
  })
  return () => state
}
