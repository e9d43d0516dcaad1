/** The element and all that it lies in, innermost first. */
export function readPath(element: Element | null): Element[] {
  return element ? [element, ...readPath(element.parentElement)] : []
}

/** Where the element itself went with what was deleted, the next Tab goes on from there, not from the page's top. */
export function returnFocus(path: Element[]): void {
  const nearest = path.find((element) => element.isConnected)
  if (!(nearest instanceof HTMLElement)) return
  if (nearest !== path[0] && !nearest.hasAttribute('tabindex')) nearest.tabIndex = -1
  nearest.focus()
}

/** Whether the keyboard can go on from this element. */
export function canHoldFocus(element: Element | null): element is HTMLElement {
  return (
    element instanceof HTMLElement &&
    element !== document.body &&
    element.isConnected &&
    !element.closest('[inert]') &&
    element.checkVisibility?.() !== false
  )
}
