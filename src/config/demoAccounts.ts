import { type User, UserRole } from '../types/user'

export const DEMO_ADMIN_EMAIL = 'admin@demo.test'
export const DEMO_GUARD_EMAIL = 'officer@demo.test'
/** Fills the field; without a backend nobody compares it. */
export const DEMO_PASSWORD = 'demo-only'

/** Who can sign in without a backend. */
export const DEMO_USERS: User[] = [
  { id: 'demo-admin', name: 'Demo Administrator', email: DEMO_ADMIN_EMAIL, role: UserRole.ADMIN, is_demo: true },
  { id: 'demo-guard', name: 'Demo Officer', email: DEMO_GUARD_EMAIL, role: UserRole.GUARD, is_demo: true },
]
