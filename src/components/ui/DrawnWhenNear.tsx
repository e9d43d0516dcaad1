import { type ReactNode, useEffect, useRef, useState } from 'react'

interface DrawnWhenNearProps {
  /** The usual height of what is to come, so that the page keeps its length. */
  heightRem: number
  /** It is in sight from the start. */
  isNear?: boolean
  children: () => ReactNode
}

/** Draws a part of a long page when it comes near, once and for all: a whole night opens as fast as its last hour. */
export function DrawnWhenNear({ heightRem, isNear = false, children }: DrawnWhenNearProps) {
  const [isDrawn, setIsDrawn] = useState(isNear)
  const place = useRef<HTMLDivElement>(null)

  useEffect(() => {
    if (isDrawn || !place.current) return
    const observer = new IntersectionObserver(([entry]) => entry?.isIntersecting && setIsDrawn(true), {
      rootMargin: '800px',
      // Where a part of the page scrolls, only this one counts.
      scrollMargin: '800px',
    })
    observer.observe(place.current)
    return () => observer.disconnect()
  }, [isDrawn])

  return isDrawn ? children() : <div ref={place} style={{ height: `${heightRem}rem` }} />
}
