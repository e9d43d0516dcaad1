import { useCallback, useEffect, useState } from 'react'
import { useNavigate, useSearchParams } from 'react-router'
import { FEATURE_FLAGS } from '../../config/featureFlags'
import { ADMIN_TABS, type AdminTab } from '../../types/navigation'

/** The screen shown. It lives in the address, so that a reload or a shared link opens the same one. */
export function useAdminTab() {
  const [activeTab, setActiveTab] = useState(getInitialAdminTab)
  /** Counts what was chosen: the open screen chosen again shows its list, in place of what was opened from it. */
  const [visit, setVisit] = useState(0)
  /** Whether the report or person in the address is what was asked for last, not a screen of the menu. */
  const [isLinked, setIsLinked] = useState(true)
  /** The incident of a link, until another screen is opened. */
  const [incidentId, setIncidentId] = useState<string>()
  const [search] = useSearchParams()
  const linkedId = search.get('incident')
  const navigate = useNavigate()

  const showTab = useCallback((tab: AdminTab) => {
    setActiveTab(tab)
    if (tab !== 'incidents') setIncidentId(undefined)
  }, [])

  const switchTab = useCallback(
    (tab: AdminTab) => {
      const offeredTab = toOfferedTab(tab)
      const hash = `#/${offeredTab}`
      // Left in the address, the page of a link would come back at each reload.
      if (window.location.pathname.startsWith('/dashboard/'))
        void navigate({ pathname: '/dashboard', hash }, { replace: true })
      else if (window.location.hash !== hash) window.location.hash = hash
      showTab(offeredTab)
      setVisit((count) => count + 1)
      setIsLinked(false)
    },
    [showTab, navigate],
  )

  useEffect(() => {
    const followHash = () => {
      // Back at the address of the sign-in, which names no screen yet.
      const tab = window.location.hash ? readHashTab() : getInitialAdminTab()
      if (tab) showTab(toOfferedTab(tab))
      if (window.location.hash) return
      setVisit((count) => count + 1)
      setIsLinked(true)
    }
    window.addEventListener('hashchange', followHash)
    return () => window.removeEventListener('hashchange', followHash)
  }, [showTab])

  useEffect(() => {
    if (!linkedId) return
    showTab('incidents')
    setIncidentId(linkedId)
    // No filter hides what was asked for.
    setVisit((count) => count + 1)
    // Left in the address, it would open the incident again at each reload, whatever screen is open then.
    void navigate({ search: '', hash: '#/incidents' }, { replace: true })
  }, [linkedId, showTab, navigate])

  return { activeTab, visit, isLinked, switchTab, incidentId }
}

export function getInitialAdminTab(): AdminTab {
  const { pathname } = window.location
  if (pathname.includes('/reports/')) return 'reports'
  if (pathname.includes('/sites/')) return 'sites'
  if (pathname.includes('/personnel/')) return 'personnel'
  return toOfferedTab(readHashTab() ?? 'command')
}

function readHashTab(): AdminTab | undefined {
  const id = window.location.hash.replace(/^#\/?/, '')
  return ADMIN_TABS.find((tab) => tab === id)
}

/** Old links may name a screen that this build does not offer. */
function toOfferedTab(tab: AdminTab): AdminTab {
  if (tab === 'live' && !FEATURE_FLAGS.ENABLE_LIVE_OPS) return 'command'
  if (tab === 'analytics' && !FEATURE_FLAGS.ENABLE_ANALYTICS) return 'command'
  return tab
}
