import { useEffect, useRef } from 'react'
import { useToast } from '../../providers/ToastProvider'

/** Offers to bring back what was removed: the photos of a sheet are in no gallery, and a cold finger soon hits a cross. */
export function useRemovalUndo() {
  const { success, removeToast } = useToast()
  const offeredIds = useRef<string[]>([])
  useEffect(
    () => () => {
      for (const id of offeredIds.current) removeToast(id)
    },
    [removeToast],
  )
  return (title: string, onUndo: () => void) => {
    offeredIds.current.push(success(title, undefined, { onUndo }))
  }
}
