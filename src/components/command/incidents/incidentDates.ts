import { DAY_MS } from '../../../config/constants'

export const INCIDENT_DATE_RANGE_OPTIONS = [
  { value: 'today', label: 'Today' },
  { value: '7d', label: 'Last 7 Days' },
  { value: '30d', label: 'Last 30 Days' },
  { value: '90d', label: 'Last 90 Days' },
  { value: 'all', label: 'All Time' },
] as const
export type IncidentDateRange = (typeof INCIDENT_DATE_RANGE_OPTIONS)[number]['value']

const DAYS_BACK: Partial<Record<string, number>> = { today: 0, '7d': 7, '30d': 30, '90d': 90 }

/** Whole days, today included; none for all time. */
export function getIncidentDateRange(key: string): { start: Date; end: Date } | undefined {
  const daysBack = DAYS_BACK[key]
  if (daysBack === undefined) return undefined
  const start = new Date(Date.now() - daysBack * DAY_MS)
  start.setHours(0, 0, 0, 0)
  const end = new Date()
  end.setHours(23, 59, 59, 999)
  return { start, end }
}

const REPORTED = new Intl.DateTimeFormat('en-US', {
  month: 'short',
  day: 'numeric',
  hour: 'numeric',
  minute: '2-digit',
})
const REPORTED_IN_FULL = new Intl.DateTimeFormat('en-US', {
  weekday: 'short',
  month: 'short',
  day: 'numeric',
  year: 'numeric',
  hour: 'numeric',
  minute: '2-digit',
  second: '2-digit',
  timeZoneName: 'short',
})

/** "Mar 5, 3:07 PM" */
export const formatIncidentTime = (time: number) => REPORTED.format(time)
/** "Tue, Mar 5, 2024, 3:07:09 PM PST": the site's own clock may show another day. */
export const formatFullIncidentTime = (time: number) => REPORTED_IN_FULL.format(time)
