import { Bug, Building2, LayoutDashboard, LifeBuoy, MailCheck, ScrollText, Search } from 'lucide-react'
import { FEATURE_FLAGS } from '../../config/featureFlags'

const ALL_TABS = [
  { id: 'overview', label: 'Platform Overview', icon: LayoutDashboard },
  { id: 'organizations', label: 'Organizations', icon: Building2 },
  { id: 'users', label: 'User Search', icon: Search },
  { id: 'feedback', label: 'Feedback & Support', icon: LifeBuoy },
  { id: 'audit', label: 'Audit Logs', icon: ScrollText },
  { id: 'comms-test', label: 'Comms Test', icon: MailCheck },
  { id: 'defect-audit', label: 'Defect Audits', icon: Bug },
] as const

export type SuperAdminTab = (typeof ALL_TABS)[number]['id']

export const SUPER_ADMIN_TABS = ALL_TABS.filter(({ id }) => id !== 'defect-audit' || FEATURE_FLAGS.ENABLE_DEFECT_AUDITS)

export function readConsoleTab(hash: string): SuperAdminTab {
  return SUPER_ADMIN_TABS.find(({ id }) => `#${id}` === hash)?.id ?? 'overview'
}

export function getConsoleTitle(tab: SuperAdminTab, isOrganizationOpen: boolean): string {
  if (tab === 'organizations' && isOrganizationOpen) return 'Organization Details'
  return SUPER_ADMIN_TABS.find(({ id }) => id === tab)?.label ?? 'Super Admin'
}
