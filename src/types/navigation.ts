export type GuardViewMode = 'DASHBOARD' | 'ACTIVE_PATROL' | 'PATROL_SETUP'
export type AdminViewMode = 'DASHBOARD' | 'PATROL'

/** The administrators' screens; each is also the address's hash, `#/<tab>`. */
export const ADMIN_TABS = [
  'command',
  'live',
  'reports',
  'incidents',
  'personnel',
  'sites',
  'settings',
  'agent',
  'analytics',
] as const
export type AdminTab = (typeof ADMIN_TABS)[number]
