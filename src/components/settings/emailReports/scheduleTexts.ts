import { DAY_OF_WEEK_LABELS, type ScheduledReport } from '../../../types/scheduledReport'
import { countOf } from '../../../utils/countOf'

const SEND_HOURS = Array.from({ length: 24 }, (_, hour) => hour)

/** From midnight on, as the zone's clock shows them. */
export function listSendHours(zone: string): { value: string; label: string }[] {
  return SEND_HOURS.toSorted((one, other) => readShownHour(one, zone) - readShownHour(other, zone)).map((hour) => ({
    value: String(hour),
    label: formatSendHour(hour, zone),
  }))
}

/** `hour` is kept in UTC; it is shown as the zone's clock time on the first of January, all year. Without a zone, the reader's. */
export function formatSendHour(hour: number, zone?: string): string {
  return new Date(Date.UTC(2026, 0, 1, hour)).toLocaleTimeString(undefined, {
    timeZone: zone,
    hour: 'numeric',
    minute: '2-digit',
  })
}

/** The kept hour that is shown as this one in the zone. */
export function findSendHour(shownHour: number, zone: string): number {
  return SEND_HOURS.find((hour) => readShownHour(hour, zone) === shownHour) ?? shownHour
}

export function readShownHour(hour: number, zone: string): number {
  const options = { timeZone: zone, hour: 'numeric', hourCycle: 'h23' } as const
  return Number(new Intl.DateTimeFormat('en-US', options).format(Date.UTC(2026, 0, 1, hour)))
}

export function describeSchedule({
  frequency,
  dayOfWeek,
  dayOfMonth,
  hourOfDay,
  timezone,
}: Pick<ScheduledReport, 'frequency' | 'dayOfWeek' | 'dayOfMonth' | 'hourOfDay' | 'timezone'>): string {
  const time = formatSendHour(hourOfDay, timezone)
  if (frequency === 'daily') return `Daily at ${time}`
  if (frequency === 'weekly') return `Weekly on ${DAY_OF_WEEK_LABELS[dayOfWeek] ?? 'Monday'} at ${time}`
  return `Monthly on day ${dayOfMonth} at ${time}`
}

export function describeScope({ siteIds, guardIds }: Pick<ScheduledReport, 'siteIds' | 'guardIds'>): string {
  const count = (ids: string[] | null, word: string) => (ids?.length ? countOf(ids.length, word) : `all ${word}s`)
  return `${count(siteIds, 'site')} • ${count(guardIds, 'officer')}`
}

export function formatNextSend(instant: string | null, zone: string): string {
  if (!instant) return 'Awaiting schedule sync'
  return new Date(instant).toLocaleString(undefined, {
    timeZone: zone,
    month: 'short',
    day: 'numeric',
    year: 'numeric',
    hour: 'numeric',
    minute: '2-digit',
  })
}
