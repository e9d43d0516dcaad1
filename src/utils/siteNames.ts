interface Named {
  name: string
  clientName: string
  address?: string
}

/**
 * For lists to choose from: two clients may each have a "Main Gate", and then it reads "Main Gate, Mill". Where one client has
 * two, the street follows.
 */
export function nameSitesApart<Site extends Named>(sites: Site[]): Site[] {
  const named = addToShared(sites, ({ clientName }) => clientName)
  return addToShared(named, ({ address }) => address?.split(',')[0])
}

function addToShared<Site extends Named>(sites: Site[], read: (site: Site) => string | undefined): Site[] {
  const isShared = ({ name }: Site) => sites.filter((other) => other.name === name).length > 1
  return sites.map((site) => (isShared(site) && read(site) ? { ...site, name: `${site.name}, ${read(site)}` } : site))
}
