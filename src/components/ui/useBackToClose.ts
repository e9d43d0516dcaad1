import { useEffect, useEffectEvent, useState } from 'react'
import { holdBack, isHolding } from './useEntryGuard'

/** The browser's Back, which phones have as a gesture, closes what was opened and leaves the screen beneath as it is. */
export function useBackToClose(isOpen: boolean, onClose: () => void): void {
  // The browser's history outlives a reload.
  const [id] = useState(() => crypto.randomUUID())
  const hearBack = useEffectEvent(() => {
    if (!isHolding(id)) onClose()
  })
  useEffect(() => {
    if (!isOpen) return
    const onPopState = () => hearBack()
    holdBack(id)
    window.addEventListener('popstate', onPopState)
    return () => {
      window.removeEventListener('popstate', onPopState)
      if (isHolding(id)) window.history.back()
    }
  }, [isOpen, id])
}
