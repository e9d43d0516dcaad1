import { useNavigate } from 'react-router'
import { leaveForm } from '../ui/useEntryGuard'

/** Opens a page of the dashboard, which is brought up first where the administrator is elsewhere in the app. */
export function useDashboardPage(bringUp?: () => void) {
  const navigate = useNavigate()
  return (path: string | null) => {
    if (!path) return
    leaveForm(() => {
      bringUp?.()
      void navigate(path)
      // The router changes the address without telling the dashboard, which goes by its hash.
      window.dispatchEvent(new HashChangeEvent('hashchange'))
    })
  }
}
