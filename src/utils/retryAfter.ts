/** The wait that the answer asks for (ms), given in seconds or as a date. */
export function parseRetryAfter(response: Response): number | undefined {
  const header = response.headers.get('Retry-After')
  if (!header) return undefined
  const seconds = Number.parseInt(header, 10)
  if (!Number.isNaN(seconds)) return seconds * 1000
  const time = Date.parse(header)
  return Number.isNaN(time) ? undefined : Math.max(0, time - Date.now())
}
