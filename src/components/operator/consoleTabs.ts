import { Building2, LayoutDashboard, LifeBuoy, MailCheck, ScrollText, Search } from 'lucide-react'

export const SUPER_ADMIN_TABS = [
  { id: 'overview', label: 'Platform Overview', icon: LayoutDashboard },
  { id: 'organizations', label: 'Organizations', icon: Building2 },
  { id: 'users', label: 'User Search', icon: Search },
  { id: 'feedback', label: 'Feedback & Support', icon: LifeBuoy },
  { id: 'audit', label: 'Audit Logs', icon: ScrollText },
  { id: 'comms-test', label: 'Comms Test', icon: MailCheck },
] as const

/** Defect audits have no entry in the menu. */
export type SuperAdminTab = (typeof SUPER_ADMIN_TABS)[number]['id'] | 'defect-audit'

export function readConsoleTab(hash: string): SuperAdminTab {
  return SUPER_ADMIN_TABS.find(({ id }) => `#${id}` === hash)?.id ?? 'overview'
}

export function getConsoleTitle(tab: SuperAdminTab, isOrganizationOpen: boolean): string {
  if (tab === 'organizations' && isOrganizationOpen) return 'Organization Details'
  if (tab === 'defect-audit') return 'Defect Audits'
  return SUPER_ADMIN_TABS.find(({ id }) => id === tab)?.label ?? 'Super Admin'
}
