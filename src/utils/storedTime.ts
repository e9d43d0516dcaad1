// The backend keeps times as texts, the app as milliseconds; 0 and nothing both mean that there is none.

export function toMilliseconds(time: string | null | undefined): number | undefined {
  return time ? Date.parse(time) : undefined
}

export function toIsoTime(time: number | null | undefined): string | null {
  return time ? new Date(time).toISOString() : null
}
