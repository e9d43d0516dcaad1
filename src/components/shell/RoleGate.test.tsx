import { cleanup, render } from '@testing-library/react'
import { afterEach, expect, it } from 'vitest'
import type { User } from '../../types/user'
import { RoleGate } from './RoleGate'

afterEach(cleanup)

it('lets in only the allowed roles', () => {
  const open = (role: User['role'], fallback?: string) => {
    render(
      <RoleGate user={{ id: 'u1', name: 'Ana Ruiz', role }} allowedRoles={['ADMIN', 'SUPER_ADMIN']} fallback={fallback}>
        Payroll
      </RoleGate>,
    )
    const text = document.body.textContent
    cleanup()
    return text
  }
  expect(open('ADMIN')).toBe('Payroll')
  expect(open('GUARD', 'Ask your administrator')).toBe('Ask your administrator')
  expect(open('GUARD')).toBe(
    'Access DeniedYour security clearance level (GUARD) does not authorize access to this operational area. This event has been logged.',
  )
})
