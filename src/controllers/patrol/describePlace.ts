import type { GeoPoint, Site } from '../../types/site'
import { describeVerification, verifyOnSite } from '../../utils/siteVerification'

/** Where the officer was when something was recorded; nothing where that cannot be told. */
export function describePlace(position: GeoPoint | null, site: Site): Record<string, unknown> {
  const verification = verifyOnSite(position, site)
  return verification ? { offSiteWarning: verification.isOffSite, ...describeVerification(verification) } : {}
}
