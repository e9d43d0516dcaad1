/** Whoever begins at the wrong site ends it at once, and is not paid for it: no client is told. In milliseconds. */
export function isMistakenShift(start?: number | null, end?: number | null): boolean {
  return typeof start === 'number' && typeof end === 'number' && start <= end && end < start + 60_000
}
