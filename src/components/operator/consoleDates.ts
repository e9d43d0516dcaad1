/** Jan 5, 2026 */
export function formatDay(time: string | number): string {
  return new Date(time).toLocaleDateString('en-US', { month: 'short', day: 'numeric', year: 'numeric' })
}

/** Jan 5, 2026, 03:04 PM */
export function formatMinute(time: string | number, hasSeconds = false): string {
  return new Date(time).toLocaleString('en-US', {
    month: 'short',
    day: 'numeric',
    year: 'numeric',
    hour: '2-digit',
    minute: '2-digit',
    second: hasSeconds ? '2-digit' : undefined,
  })
}
