import { useEffect, useEffectEvent, useState } from 'react'
import { holdBack, isHolding, releaseBack } from './useEntryGuard'

/**
 * The browser's Back, which phones have as a gesture, closes what was opened and leaves the screen beneath as it is.
 * `onClose` returns false where it asks first.
 */
export function useBackToClose(isOpen: boolean, onClose: () => unknown): void {
  // The browser's history outlives a reload.
  const [id] = useState(() => crypto.randomUUID())
  const hearBack = useEffectEvent(() => {
    if (!isHolding(id) && onClose() === false) holdBack(id)
  })
  useEffect(() => {
    if (!isOpen) return
    const onPopState = () => hearBack()
    holdBack(id)
    window.addEventListener('popstate', onPopState)
    return () => {
      window.removeEventListener('popstate', onPopState)
      releaseBack(id)
    }
  }, [isOpen, id])
}
