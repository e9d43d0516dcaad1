import { toUtcDate } from '../../../utils/calendarDays'

/** A card's last day as the value of a date field. `Date.parse` leads back: to midnight UTC of that day. */
export function toExpiryInput(expiration: number): string {
  return expiration ? toUtcDate(new Date(expiration)) : ''
}
