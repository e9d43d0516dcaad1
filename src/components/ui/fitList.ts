/**
 * Opens a list to the side with more room, no wider than that. It keeps the width of its longest option while typing
 * leaves only short ones.
 */
export function fitList(list: HTMLElement | null): void {
  const trigger = list?.offsetParent
  if (!trigger) return
  const { left, right } = trigger.getBoundingClientRect()
  const frame = findFrame(trigger)
  const [toRight, toLeft] = [frame.right - left, right - frame.left]
  // The browser rounds it, and a fraction less would cut the longest option.
  const width = list.offsetWidth + 1
  const isCut = toRight < width && toRight < toLeft
  list.style.width = `${Math.min(width, isCut ? toLeft : toRight)}px`
  if (isCut) Object.assign(list.style, { left: 'auto', right: 0 })
}

/** What would cut the list off, or scroll sideways because of it. */
function findFrame(trigger: Element): { left: number; right: number } {
  for (let part = trigger.parentElement; part && part !== document.body; part = part.parentElement)
    if (getComputedStyle(part).overflowX !== 'visible') return part.getBoundingClientRect()
  return { left: 0, right: window.innerWidth }
}
