import type { Client } from '../types/client'
import type { Site } from '../types/site'

type Place = Pick<Site, 'id' | 'name' | 'clientName'>

/** A client may have several addresses, separated by ";" or ",". */
export function splitAddresses(emails: string | null | undefined): string[] {
  return (emails ?? '')
    .split(/[;,]/)
    .map((address) => address.trim().toLowerCase())
    .filter(Boolean)
}

/** The clients for whom somebody reads at this address. */
export function listClientsAt(address: string, clients: Client[]): string[] {
  return clients.filter(({ contactEmail }) => splitAddresses(contactEmail).includes(address)).map(({ name }) => name)
}

/** What clients would read of sites that are not theirs, by recipient. Without a choice a report tells of all sites. */
export function findForeignSites<Listed extends Place>(
  { recipients, siteIds }: { recipients: string[]; siteIds: string[] | null },
  clients: Client[],
  sites: Listed[],
): { recipient: string; sites: Listed[] }[] {
  const told = siteIds ? sites.filter(({ id }) => siteIds.includes(id)) : sites
  return recipients.flatMap((recipient) => {
    const names = listClientsAt(recipient, clients)
    const foreign = names.length > 0 ? told.filter(({ clientName }) => !names.includes(clientName)) : []
    return foreign.length > 0 ? [{ recipient, sites: foreign }] : []
  })
}
