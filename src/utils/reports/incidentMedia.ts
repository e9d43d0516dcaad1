import type { ReportIncident } from '../../types/structuredReport'

/** Of photos and videos that wait for a network, maybe until the next shift. */
export const PENDING_FILES = "Some files are still on the officer's phone."

export type IncidentMedium<M> = M & {
  /** "Incident 2, photo 3", the same in every document of the shift. */
  label: string
}

/** The media of each incident, in its place, and those that belong to none. */
export function sortIncidentMedia<M extends { id?: string; isVideo?: boolean }>(
  incidents: Pick<ReportIncident, 'id'>[],
  media: M[],
): { byIncident: IncidentMedium<M>[][]; others: M[] } {
  const isOf = (item: M, id: string | undefined) => Boolean(id && item.id?.startsWith(`${id}-`))
  return {
    byIncident: incidents.map(({ id }, incident) =>
      media
        .filter((item) => isOf(item, id))
        .map((item, i) => ({
          ...item,
          label: `Incident ${incident + 1}, ${item.isVideo ? 'video' : 'photo'} ${i + 1}`,
        })),
    ),
    others: media.filter((item) => !incidents.some(({ id }) => isOf(item, id))),
  }
}
