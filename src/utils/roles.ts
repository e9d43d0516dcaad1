import { UserRole } from '../types/user'

export function isAdministrator({ role }: { role: UserRole }): boolean {
  return role === UserRole.ADMIN || role === UserRole.SUPER_ADMIN
}
