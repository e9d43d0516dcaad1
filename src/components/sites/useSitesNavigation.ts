import { useState } from 'react'
import { type To, useLocation, useNavigate } from 'react-router'
import { isBackHeld } from '../ui/useEntryGuard'

export type SitesViewMode = 'SITES' | 'CLIENTS'

interface SitesPlace {
  activeView: SitesViewMode
  selectedSiteId?: string | null
  selectedClientId?: string | null
}

/** What an entry of the browser's history holds, so that its back button goes from the details to the list. */
type SitesHistoryState = SitesPlace & { source: 'sites-view' }

export function useSitesNavigation() {
  const location = useLocation()
  const navigate = useNavigate()
  // The screen opens with nothing selected, also on an entry that a reload has left behind.
  const [firstEntry] = useState(location.key)
  const state = location.key === firstEntry ? null : (location.state as Partial<SitesHistoryState> | null)
  const place: SitesPlace =
    state?.source === 'sites-view'
      ? { ...NOWHERE, ...state }
      : { ...NOWHERE, activeView: location.hash === '#/clients' || location.hash === '#clients' ? 'CLIENTS' : 'SITES' }

  const go = (next: Partial<SitesPlace>, replace = false) => {
    const here: To = { pathname: location.pathname, search: location.search, hash: location.hash }
    const nextState: SitesHistoryState = { source: 'sites-view', ...NOWHERE, ...next }
    void navigate(here, { state: nextState, replace: replace || isBackHeld() })
  }

  return {
    ...place,
    changeView(activeView: SitesViewMode) {
      const isThere = activeView === place.activeView && !place.selectedSiteId && !place.selectedClientId
      if (!isThere) go({ activeView })
    },
    selectSite: (selectedSiteId: string) => go({ activeView: 'SITES', selectedSiteId }),
    selectClient: (selectedClientId: string) => go({ activeView: 'CLIENTS', selectedClientId }),
    goBack: () => void navigate(-1),
    /** For a record that is gone: nothing leads back to it. */
    replaceSelection: (selection: Omit<SitesPlace, 'activeView'>) =>
      go({ activeView: place.activeView, ...selection }, true),
  }
}

const NOWHERE: SitesPlace = { activeView: 'SITES', selectedSiteId: null, selectedClientId: null }
