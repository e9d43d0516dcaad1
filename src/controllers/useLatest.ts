import { useState } from 'react'

/**
 * The value, or the last one that there was: a list's pager stays where it is, and keeps the focus, while the next page
 * loads.
 */
export function useLatest<T>(value: T | undefined): T | undefined {
  const [latest, setLatest] = useState(value)
  if (value !== undefined && value !== latest) setLatest(value)
  return value === undefined ? latest : value
}
