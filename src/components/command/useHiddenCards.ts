import { useCallback, useEffect, useRef, useState } from 'react'
import type { AdminAlert } from '../../types/alert'
import { readArrival } from '../../utils/adminAlerts'

/** What sticks out this little can still be answered (px). */
const EDGE_PX = 20

/** How many cards lie beyond the edges of a list that scrolls, and the way to them. A new one comes into sight by itself. */
export function useHiddenCards<List extends HTMLElement>(alerts: AdminAlert[]) {
  const list = useRef<List>(null)
  const [hidden, setHidden] = useState({ below: 0, above: 0 })
  const findBelow = useCallback(() => {
    const bottom = readEdges(list.current).bottom + EDGE_PX
    return listCards(list.current).filter((card) => readEdges(card).bottom > bottom)
  }, [])
  const measure = useCallback(() => {
    const top = readEdges(list.current).top - EDGE_PX
    const above = listCards(list.current).filter((card) => readEdges(card).top < top)
    setHidden({ below: findBelow().length, above: above.length })
  }, [findBelow])

  useEffect(() => {
    if (!list.current) return
    const sizes = new ResizeObserver(measure)
    const cards = new MutationObserver(measure)
    sizes.observe(list.current)
    cards.observe(list.current, { childList: true, subtree: true })
    return () => {
      sizes.disconnect()
      cards.disconnect()
    }
  }, [measure])

  const showFirst = useCallback(() => {
    if (list.current) list.current.scrollTop = 0
  }, [])
  const newestTime = Math.max(0, ...alerts.map(readArrival))
  const shownTime = useRef(0)
  useEffect(() => {
    if (newestTime > shownTime.current) showFirst()
    shownTime.current = Math.max(shownTime.current, newestTime)
  }, [newestTime, showFirst])

  const showNext = () => findBelow()[0]?.scrollIntoView({ behavior: 'smooth', block: 'start' })
  return { list, measure, ...hidden, showNext, showFirst }
}

const listCards = (list: HTMLElement | null) => [...(list?.querySelectorAll('[role^="alert"]') ?? [])]

const readEdges = (element: Element | null) => element?.getBoundingClientRect() ?? { top: 0, bottom: 0 }
