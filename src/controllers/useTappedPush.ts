import { useEffect, useEffectEvent } from 'react'
import { useToast } from '../providers/ToastProvider'
import { PUSH_TAP_EVENT, takeTappedPush } from '../services/push/tappedPush'

/**
 * Opens what a tapped push is about. The tap takes its words off the phone: they are shown where there is no such page, as
 * for officers, who are asked to help a colleague.
 */
export function useTappedPush(isHeard: boolean, openPage?: (path: string) => void): void {
  const toast = useToast()
  const follow = useEffectEvent(() => {
    const { path, words } = takeTappedPush() ?? {}
    if (path && openPage) openPage(path)
    else if (words) toast.addToast({ type: 'warning', ...words, duration: 0 })
  })
  useEffect(() => {
    if (!isHeard) return
    const hear = () => follow()
    hear()
    window.addEventListener(PUSH_TAP_EVENT, hear)
    return () => window.removeEventListener(PUSH_TAP_EVENT, hear)
  }, [isHeard])
}
