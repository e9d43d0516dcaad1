/** Whom a site is guarded for, as a row of `sites` or `shifts` names it. */
export interface ClientOfSite {
  client_id: string | null
  client_name: string | null
}

/** A client may have a new name, or may have been deleted and only its name remain. */
export function isSameClient(one: ClientOfSite, other: ClientOfSite): boolean {
  return (one.client_id !== null && one.client_id === other.client_id) || one.client_name === other.client_name
}
