import { useEffect, useState } from 'react'
import { useNavigation } from '../../../providers/NavigationProvider'
import type { GuardDashboardTab } from '../../../types/guardDashboard'
import type { User } from '../../../types/user'
import { isAdministrator } from '../../../utils/roles'

/** What the menu calls the tabs. */
const MENU_TABS: Record<string, GuardDashboardTab> = {
  overview: 'overview',
  shifts: 'shifts',
  reports: 'reports',
  profile: 'credentials',
  credentials: 'credentials',
  'guard-settings': 'settings',
}
const MENU_KEYS: Record<GuardDashboardTab, string> = {
  overview: 'overview',
  shifts: 'shifts',
  reports: 'reports',
  credentials: 'profile',
  settings: 'guard-settings',
}

/** The tab shown. The menu of a running patrol names the one to open in the address. */
export function useDashboardTab(user: User) {
  const { setAdminViewMode } = useNavigation()
  const [tab, setTab] = useState(() => readNamedTab(user) ?? 'overview')

  // Read once: the next opening begins with the first tab again.
  useEffect(() => {
    if (!readNamedTab(user)) return
    window.history.replaceState(window.history.state, '', window.location.pathname + window.location.search)
  }, [user])

  return {
    tab,
    setTab,
    menuKey: MENU_KEYS[tab],
    chooseFromMenu(key: string) {
      const chosen = MENU_TABS[key]
      if (chosen) return setTab(chosen)
      // One of the administrators' screens.
      window.location.hash = `/${key}`
      setAdminViewMode('DASHBOARD')
    },
  }
}

function readNamedTab(user: User): GuardDashboardTab | undefined {
  const key = window.location.hash.replace(/^#\/?/, '')
  // An administrator's address still names the screen that they came from.
  return isAdministrator(user) && key !== 'profile' ? undefined : MENU_TABS[key]
}
