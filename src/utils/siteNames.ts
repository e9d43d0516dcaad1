interface Named {
  name: string
  clientName: string
}

/** For lists to choose from: two clients may each have a "Main Gate", and then it reads "Main Gate, Mill". */
export function nameSitesApart<Site extends Named>(sites: Site[]): Site[] {
  const isShared = ({ name }: Site) => sites.filter((other) => other.name === name).length > 1
  return sites.map((site) =>
    isShared(site) && site.clientName ? { ...site, name: `${site.name}, ${site.clientName}` } : site,
  )
}
