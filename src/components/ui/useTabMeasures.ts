import { type RefObject, useEffect, useLayoutEffect, useState } from 'react'

const EDGE_TOLERANCE_PX = 4

/** Where the selected tab lies in its list; null when no tab is selected. */
export function useTabIndicator(list: RefObject<HTMLElement | null>, selectedId: string, tabCount: number) {
  const [indicator, setIndicator] = useState<{ left: number; width: number } | null>(null)

  // biome-ignore lint/correctness/useExhaustiveDependencies: a tab more or less moves the others.
  useLayoutEffect(() => {
    const element = list.current
    if (!element) return
    function measure() {
      const tabs = element?.querySelectorAll<HTMLElement>('[data-tab-id]') ?? []
      const tab = [...tabs].find(({ dataset }) => dataset.tabId === selectedId)
      setIndicator(tab ? { left: tab.offsetLeft, width: tab.offsetWidth } : null)
    }
    measure()
    const observer = new ResizeObserver(measure)
    observer.observe(element)
    return () => observer.disconnect()
  }, [list, selectedId, tabCount])

  return indicator
}

/** Marks on a scrolling element on which sides it has more to show, for the style sheet. */
export function useScrollEdges(container: RefObject<HTMLElement | null>, contentCount: number): void {
  // biome-ignore lint/correctness/useExhaustiveDependencies: more content may make an edge.
  useEffect(() => {
    const element = container.current
    if (!element) return
    const mark = () => {
      const { scrollLeft, clientWidth, scrollWidth, scrollTop, clientHeight, scrollHeight, dataset } = element
      const edges = {
        scrollLeft: scrollLeft > EDGE_TOLERANCE_PX,
        scrollRight: scrollLeft + clientWidth < scrollWidth - EDGE_TOLERANCE_PX,
        scrollBottom: scrollTop + clientHeight < scrollHeight - EDGE_TOLERANCE_PX,
      }
      for (const [edge, hasMore] of Object.entries(edges)) {
        // Writing what stands there already would make the browser lay out a long list again.
        if ((dataset[edge] === 'true') !== hasMore) dataset[edge] = String(hasMore)
      }
    }
    element.addEventListener('scroll', mark, { passive: true })
    // It also reports at the start, and spares what a long list has not drawn yet.
    const observer = new ResizeObserver(mark)
    observer.observe(element)
    // The content widens by itself when its font arrives.
    if (element.firstElementChild) observer.observe(element.firstElementChild)
    return () => {
      element.removeEventListener('scroll', mark)
      observer.disconnect()
    }
  }, [container, contentCount])
}
