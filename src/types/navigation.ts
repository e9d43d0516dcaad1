export type GuardViewMode = 'DASHBOARD' | 'ACTIVE_PATROL' | 'PATROL_SETUP'
export type AdminViewMode = 'DASHBOARD' | 'PATROL'
