/**
 * What the first click of a double click closes, uncovers another button beneath the hand: there, the second click was meant
 * for nobody.
 */
export function keepDoubleClicksTogether(): void {
  const findButton = ({ target }: Event) => (target instanceof Element ? target.closest('button, a') : null)
  let pressed: Element | null = null
  const remember = (event: MouseEvent) => {
    if (event.detail === 1) pressed = findButton(event)
  }
  const check = (event: MouseEvent) => {
    const button = findButton(event)
    if (event.detail < 2 || !button || button === pressed) return
    event.preventDefault()
    event.stopPropagation()
  }
  window.addEventListener('mousedown', remember, true)
  window.addEventListener('click', check, true)
}
