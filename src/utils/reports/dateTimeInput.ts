import { DAY_MS } from '../../config/constants'

/** The value of a date-and-time input, "2026-03-05T07:09", on the clock of a zone or else of this device. */
export function toDateTimeLocalValue(time: number | null | undefined, timeZone?: string): string {
  return time ? new Date(time + findOffset(time, timeZone)).toISOString().slice(0, 16) : ''
}

/**
 * The moment that such a value names; 0 for none. Of the hour that clocks show twice it takes the moment nearest to the one that
 * is corrected, of an hour that they skip the one by a clock that was not put forward yet.
 */
export function parseDateTimeLocalValue(text: string, timeZone?: string, corrected = 0): number {
  const wallTime = Date.parse(`${text}Z`)
  if (Number.isNaN(wallTime)) return 0
  const [before = 0, after = 0] = [-DAY_MS, DAY_MS].map((shift) => wallTime - findOffset(wallTime + shift, timeZone))
  const shown = [before, after].filter((time) => time + findOffset(time, timeZone) === wallTime)
  return shown.sort((one, other) => Math.abs(one - corrected) - Math.abs(other - corrected))[0] ?? before
}

/** How far the zone's clocks are ahead of UTC at a moment, in milliseconds. */
function findOffset(time: number, timeZone: string | undefined): number {
  const minute = Math.floor(time / 60_000) * 60_000
  const parts = Object.fromEntries(
    readClock(timeZone)
      .formatToParts(minute)
      .map(({ type, value }) => [type, Number(value)]),
  )
  const { year = 0, month = 1, day, hour, minute: minutes } = parts
  return Date.UTC(year, month - 1, day, hour, minutes) - minute
}

function readClock(timeZone: string | undefined): Intl.DateTimeFormat {
  const fields = { year: 'numeric', month: 'numeric', day: 'numeric', hour: 'numeric', minute: 'numeric' } as const
  const options = { ...fields, hourCycle: 'h23' } as const
  try {
    return new Intl.DateTimeFormat('en-US', { ...options, timeZone })
  } catch {
    // A site's zone is free text.
    return new Intl.DateTimeFormat('en-US', options)
  }
}
