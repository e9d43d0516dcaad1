const EARTH_RADIUS_M = 6_371_000

/** Great-circle distance in metres between two positions in degrees; 0 when one of them is no number. */
export function calculateDistance(lat1: number, lng1: number, lat2: number, lng2: number): number {
  if ([lat1, lng1, lat2, lng2].some(Number.isNaN)) return 0
  const latitudeSine = Math.sin(toRadians(lat2 - lat1) / 2)
  const longitudeSine = Math.sin(toRadians(lng2 - lng1) / 2)
  const haversine = latitudeSine ** 2 + Math.cos(toRadians(lat1)) * Math.cos(toRadians(lat2)) * longitudeSine ** 2
  // Rounding may carry antipodal points past 1, which has no square root below.
  const h = Math.min(1, Math.max(0, haversine))
  return EARTH_RADIUS_M * 2 * Math.atan2(Math.sqrt(h), Math.sqrt(1 - h))
}

/** "250m" or "1.3km". */
export function formatDistance(meters: number): string {
  if (!Number.isFinite(meters)) return '—'
  const length = Math.abs(meters)
  if (length < 1000) return `${Math.round(length)}m`
  return `${(Math.round(length / 100) / 10).toFixed(1)}km`
}

function toRadians(degrees: number): number {
  return (degrees * Math.PI) / 180
}
