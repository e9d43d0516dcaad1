/** Whom a site is guarded for, as a row of `sites` or `shifts` names it. */
export interface ClientOfSite {
  client_id: string | null
  client_name: string | null
}

/** Names may change, and may belong to two clients in turn: they count only where one was deleted and nothing else remains. */
export function isSameClient(one: ClientOfSite, other: ClientOfSite): boolean {
  return one.client_id !== null && other.client_id !== null
    ? one.client_id === other.client_id
    : one.client_name === other.client_name
}
