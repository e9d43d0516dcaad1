import { useEffect, useRef } from 'react'

/** Closes the sheet that began the work, and not the next one, which the officer may have opened meanwhile. */
export function useCloseThis(onClose: () => void): () => void {
  const isOpen = useRef(true)
  useEffect(() => {
    isOpen.current = true
    return () => {
      isOpen.current = false
    }
  }, [])
  return () => {
    if (isOpen.current) onClose()
  }
}
