/** The days on which licences and certificates expire have no zone: they are stored as midnight UTC and told in UTC. */
export function formatExpiryDay(expiration: number, locale?: string, options?: Intl.DateTimeFormatOptions): string {
  return new Date(expiration).toLocaleDateString(locale, { ...options, timeZone: 'UTC' })
}
