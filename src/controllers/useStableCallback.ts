import { useCallback, useLayoutEffect, useRef } from 'react'

/** One function for all drawings that runs the newest one given, for children that are drawn again only when they must. */
export function useStableCallback<Inputs extends unknown[], Result>(callback: (...inputs: Inputs) => Result) {
  const newest = useRef(callback)
  useLayoutEffect(() => {
    newest.current = callback
  })
  return useCallback((...inputs: Inputs) => newest.current(...inputs), [])
}
