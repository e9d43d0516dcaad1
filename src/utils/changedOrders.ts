import type { Site } from '../types/site'

/** What an officer who knows the site from before has to read anew. */
export function findChangedOrders(site: Site, known: Site): NonNullable<Site['news']> {
  const list = ({ checkpoints }: Site) =>
    JSON.stringify(checkpoints.map((point) => [point.id, point.requiredCadenceMin, point.instructions]).sort())
  const isChanged = { orders: site.instructions !== known.instructions, checkpoints: list(site) !== list(known) }
  return (['orders', 'checkpoints'] as const).filter((part) => isChanged[part] || known.news?.includes(part))
}
