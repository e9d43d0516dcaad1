/** "4m 55s", "55s". */
export function formatCountdown(leftMs: number): string {
  // Rounded up: 54,001 ms shows "55s", and "0s" appears only when nothing is left.
  const seconds = Math.max(0, Math.ceil(leftMs / 1000))
  return seconds >= 60 ? `${Math.floor(seconds / 60)}m ${seconds % 60}s` : `${seconds}s`
}
