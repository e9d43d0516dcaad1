// The backend writes it into reports, and its runtime wants the ending.
import { formatDistance } from './distance.ts'

/** Where the phone was when its officer reported away from the site: help must not go to the site. */
export function describePhonePlace(
  metadata: Record<string, unknown> | null | undefined,
  place?: { lat: number; lng: number } | null,
): string | undefined {
  if (metadata?.offSiteWarning !== true) return undefined
  const distance = `phone ${formatDistance(Number(metadata.siteDistanceMeters))} away`
  return place ? `${distance}, at ${place.lat.toFixed(5)}, ${place.lng.toFixed(5)}` : distance
}
