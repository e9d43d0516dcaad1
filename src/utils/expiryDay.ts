/** The days on which licences and certificates expire have no zone: they are stored as midnight UTC and told in UTC. */
export function formatExpiryDay(expiration: number, dateStyle?: 'medium'): string {
  return new Date(expiration).toLocaleDateString(dateStyle && 'en-US', { dateStyle, timeZone: 'UTC' })
}
