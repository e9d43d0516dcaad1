/** "2h 5m", "45m". */
export function formatDuration(ms: number): string {
  const minutes = Math.floor(ms / 60_000)
  return minutes < 60 ? `${minutes}m` : `${Math.floor(minutes / 60)}h ${minutes % 60}m`
}

/** What lies between two times as they are shown, without their seconds (ms). */
export function readShownLength(start: number, end: number): number {
  return (Math.floor(end / 60_000) - Math.floor(start / 60_000)) * 60_000
}
