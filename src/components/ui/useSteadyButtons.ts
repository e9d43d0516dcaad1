import { type RefObject, useEffect, useRef } from 'react'

/**
 * For the place above a dialog's buttons where toasts and alerts come in. In the middle of the screen, a dialog grows both
 * ways, and its buttons would slide from under the hand: with this, it grows upwards alone, and its content gives the rest.
 */
export function useSteadyButtons(): RefObject<HTMLDivElement | null> {
  const ref = useRef<HTMLDivElement>(null)
  useEffect(() => {
    const place = ref.current
    const content = place?.previousElementSibling
    const dialog = place?.parentElement
    const frame = dialog?.parentElement
    if (!content || !frame) return

    function settle() {
      if (!place || !content || !dialog || !frame) return
      const { paddingTop, paddingBottom } = getComputedStyle(frame)
      const room = frame.clientHeight - Number.parseFloat(paddingTop) - Number.parseFloat(paddingBottom)
      const ownHeight = dialog.offsetHeight - place.offsetHeight + readHidden(dialog) + readHidden(content)
      const growth = Math.max(0, Math.min(place.offsetHeight, (room - ownHeight) / 2))
      dialog.style.marginTop = `${-growth}px`
      dialog.style.maxHeight = growth > 0 ? `calc(100% - ${growth}px)` : ''
    }
    const sizes = new ResizeObserver(settle)
    sizes.observe(place)
    // The keyboard makes it lower.
    sizes.observe(frame)
    // What has been loaded needs more room than the wheel before it.
    const loading = new MutationObserver(() => place.hasChildNodes() && settle())
    loading.observe(content, { childList: true, subtree: true })
    return () => {
      sizes.disconnect()
      loading.disconnect()
    }
  }, [])
  return ref
}

const readHidden = ({ scrollHeight, clientHeight }: Element) => scrollHeight - clientHeight
