import { type ReactNode, useEffect, useRef, useState } from 'react'

const STEP = 40
/** The first counts where the page scrolls, the second where a part of it does. */
const AHEAD = { rootMargin: '1200px', scrollMargin: '1200px' }

/**
 * Draws a long list piece by piece as its end comes near, so that thousands of rows open as fast as a screenful.
 * Another order begins again at the top.
 */
export function useGrowingList(count: number, order: string): { shownCount: number; growMark: ReactNode } {
  const [limit, setLimit] = useState(STEP)
  const [shownOrder, setShownOrder] = useState(order)
  if (order !== shownOrder) {
    setShownOrder(order)
    setLimit(STEP)
  }
  const mark = useRef<HTMLDivElement>(null)
  const hasMore = count > limit

  // biome-ignore lint/correctness/useExhaustiveDependencies: a mark still in view after a step must report again.
  useEffect(() => {
    if (!mark.current || !hasMore) return
    const observer = new IntersectionObserver(
      ([entry]) => entry?.isIntersecting && setLimit((shown) => shown + STEP),
      AHEAD,
    )
    observer.observe(mark.current)
    return () => observer.disconnect()
  }, [hasMore, limit])

  return { shownCount: Math.min(count, limit), growMark: hasMore && <div ref={mark} className="h-px" /> }
}
