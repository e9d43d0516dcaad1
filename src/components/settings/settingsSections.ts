import { CloudAlert, MailCheck, MonitorSmartphone, ScrollText, Settings, TriangleAlert, UserRound } from 'lucide-react'
import type { User } from '../../types/user'
import { isAdministrator } from '../../utils/roles'
import type { Icon } from '../ui/icon'

export type SettingsSectionId = 'general' | 'profile' | 'scheduled' | 'danger' | 'audit' | 'sessions' | 'sync'

interface SettingsSection {
  id: SettingsSectionId
  label: string
  icon: Icon
}

const FOR_EVERYONE: SettingsSection[] = [
  { id: 'general', label: 'General', icon: Settings },
  { id: 'profile', label: 'My Profile', icon: UserRound },
  { id: 'scheduled', label: 'Email Reports', icon: MailCheck },
]
const DANGER: SettingsSection = { id: 'danger', label: 'Danger Zone', icon: TriangleAlert }
const SECURITY: SettingsSection[] = [
  { id: 'audit', label: 'Audit Log', icon: ScrollText },
  { id: 'sessions', label: 'Sessions', icon: MonitorSmartphone },
  { id: 'sync', label: 'Sync Failures', icon: CloudAlert },
]

/** An operator's flag counts here whatever the role says. */
export function managesSettings(user: User): boolean {
  return isAdministrator(user) || user.isSuperAdmin === true
}

export function getSettingsSections(user: User): { main: SettingsSection[]; security: SettingsSection[] } {
  return {
    main: isAdministrator(user) ? [...FOR_EVERYONE, DANGER] : FOR_EVERYONE,
    security: managesSettings(user) ? SECURITY : [],
  }
}
