import { formatDistance } from './distance'

/** Where the phone was when its officer reported away from the site: help must not go to the site. */
export function describePhonePlace(
  metadata: Record<string, unknown>,
  place: { lat: number; lng: number } | null | undefined,
): string | undefined {
  if (metadata.offSiteWarning !== true) return undefined
  const distance = `phone ${formatDistance(Number(metadata.siteDistanceMeters))} away`
  return place ? `${distance}, at ${place.lat.toFixed(5)}, ${place.lng.toFixed(5)}` : distance
}
