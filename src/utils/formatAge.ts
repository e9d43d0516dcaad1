import { readTime } from './clock'

interface AgeWords {
  /** For less than a minute, and for times ahead of a clock that runs behind. */
  justNow?: string
  /** From so many days on the date is told. */
  maxDays?: number
  /** The device's own way without it. */
  formatDate?: (date: Date) => string
}

/** "Just now", "5m ago", "3h ago", "6d ago", then the date. `time` as the backend tells it (ms). */
export function formatAge(time: number, words: AgeWords = {}): string {
  const { justNow = 'Just now', maxDays = 7, formatDate = (date) => date.toLocaleDateString() } = words
  const minutes = Math.floor((readTime() - time) / 60_000)
  const hours = Math.floor(minutes / 60)
  const days = Math.floor(hours / 24)
  if (minutes < 1) return justNow
  if (minutes < 60) return `${minutes}m ago`
  if (hours < 24) return `${hours}h ago`
  return days < maxDays ? `${days}d ago` : formatDate(new Date(time))
}
