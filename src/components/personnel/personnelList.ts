import type { GuardPresence } from '../../types/presence'
import { type User, UserRole } from '../../types/user'

export const PERSONNEL_ROLE_FILTERS = [
  { id: 'ALL', label: 'All' },
  { id: 'GUARD', label: 'Guards' },
  { id: 'ADMIN', label: 'Admins' },
]

export const PERSONNEL_SORT_OPTIONS = [
  { value: 'name_asc', label: 'By Name' },
  { value: 'role', label: 'By Role' },
  { value: 'status', label: 'By Status' },
]

/** What tells that somebody is on duty, from the device or from the backend. */
export type Duty = Pick<GuardPresence, 'userId' | 'status' | 'siteName'>

export interface PersonnelDisplayStatus {
  label: 'Incident' | 'On Patrol' | 'Active' | 'Off Duty' | '—'
  tone: 'danger' | 'success' | 'primary' | 'muted'
  isLive: boolean
  siteName?: string
}

/** `isKnown`: the backend has said who is on duty. Until then nobody may pass for being at home. */
export function getPersonnelDisplayStatus(
  { role }: User,
  duty: Duty | undefined,
  isKnown: boolean,
): PersonnelDisplayStatus {
  if (duty) {
    const live = { isLive: true, siteName: duty.siteName }
    return duty.status === 'INCIDENT'
      ? { label: 'Incident', tone: 'danger', ...live }
      : { label: 'On Patrol', tone: 'success', ...live }
  }
  return role === UserRole.ADMIN
    ? { label: 'Active', tone: 'primary', isLive: false }
    : { label: isKnown ? 'Off Duty' : '—', tone: 'muted', isLive: false }
}

const byName = new Intl.Collator()

/** Sorts everybody, once for each change of the list: a search then only leaves people out. */
export function sortPersonnel(users: User[], sort: string): User[] {
  const compareRoles = (a: User, b: User) => (a.role < b.role ? -1 : a.role > b.role ? 1 : 0)
  switch (sort) {
    case 'name_asc':
      return users.toSorted((a, b) => byName.compare(a.name, b.name))
    case 'role':
      return users.toSorted(compareRoles)
    case 'status':
      return users.toSorted((a, b) => compareRoles(b, a))
    default:
      return users
  }
}
