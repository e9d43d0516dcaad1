import {
  Activity,
  BadgeCheck,
  Bot,
  Building2,
  ChartColumn,
  ClipboardList,
  Clock,
  FileText,
  LayoutDashboard,
  MessageSquare,
  Settings,
  ShieldCheck,
  TriangleAlert,
  Users,
} from 'lucide-react'
import { FEATURE_FLAGS } from '../../config/featureFlags'
import type { Icon } from '../ui/icon'

interface SidebarAction {
  id: string
  label: string
  icon: Icon
  run: () => void
}
interface SidebarTab extends Omit<SidebarAction, 'run'> {
  tab: string
}
export type SidebarItem = SidebarTab | SidebarAction
export interface SidebarSection {
  heading: string
  items: SidebarItem[]
}

interface CommandActions {
  onEnterSuperAdmin?: () => void
  onOpenFeedback?: () => void
}

// The guided tours point at the ids.
export function getOfficerSections({ onEnterSuperAdmin }: CommandActions): SidebarSection[] {
  return [
    {
      heading: 'Field Ops',
      items: [
        { id: 'nav-overview', label: 'Operations', icon: LayoutDashboard, tab: 'overview' },
        { id: 'nav-shifts', label: 'Shift Log', icon: Clock, tab: 'shifts' },
        { id: 'nav-guard-reports', label: 'Intel Archive', icon: FileText, tab: 'reports' },
      ],
    },
    {
      heading: 'Account',
      items: [
        ...getConsoleEntry(onEnterSuperAdmin),
        { id: 'nav-guard-profile', label: 'Credentials', icon: BadgeCheck, tab: 'profile' },
        { id: 'nav-guard-settings', label: 'Settings', icon: Settings, tab: 'guard-settings' },
      ],
    },
  ]
}

const LIVE_OPS: SidebarTab = { id: 'nav-live', label: 'Live Ops', icon: Activity, tab: 'live' }
const ANALYTICS: SidebarTab = { id: 'nav-analytics', label: 'Analytics', icon: ChartColumn, tab: 'analytics' }

export function getCommandSections({ onEnterSuperAdmin, onOpenFeedback }: CommandActions): SidebarSection[] {
  return [
    {
      heading: 'Command System',
      items: [
        { id: 'nav-command', label: 'HQ', icon: LayoutDashboard, tab: 'command' },
        ...(FEATURE_FLAGS.ENABLE_LIVE_OPS ? [LIVE_OPS] : []),
        { id: 'nav-sites', label: 'Deployments', icon: Building2, tab: 'sites' },
        { id: 'nav-personnel', label: 'Guards', icon: Users, tab: 'personnel' },
        { id: 'nav-reports', label: 'Intel', icon: ClipboardList, tab: 'reports' },
        { id: 'nav-incidents', label: 'Incidents', icon: TriangleAlert, tab: 'incidents' },
        ...(FEATURE_FLAGS.ENABLE_ANALYTICS ? [ANALYTICS] : []),
        { id: 'nav-agent', label: 'AI Tarvoxen', icon: Bot, tab: 'agent' },
      ],
    },
    {
      heading: 'System Config',
      items: [
        ...getConsoleEntry(onEnterSuperAdmin),
        { id: 'nav-settings', label: 'Global Logic', icon: Settings, tab: 'settings' },
        ...(onOpenFeedback
          ? [{ id: 'nav-feedback', label: 'Feedback', icon: MessageSquare, run: onOpenFeedback }]
          : []),
      ],
    },
  ]
}

function getConsoleEntry(run?: () => void): SidebarAction[] {
  return run ? [{ id: 'nav-super-admin', label: 'Super Admin', icon: ShieldCheck, run }] : []
}
