import { act, renderHook, waitFor } from '@testing-library/react'
import type { ReactNode } from 'react'
import { MemoryRouter, useLocation } from 'react-router'
import { expect, it } from 'vitest'
import { useAdminTab } from './useAdminTab'

it('follows the address, also back to the one of the sign-in, which names no screen', async () => {
  const { result } = renderHook(useAdminTab, { wrapper: MemoryRouter })
  act(() => result.current.switchTab('reports'))
  expect(window.location.hash).toBe('#/reports')
  for (const [hash, tab] of [
    ['#/incidents', 'incidents'],
    ['#/unknown', 'incidents'],
    ['', 'command'],
  ] as const) {
    window.location.hash = hash
    await waitFor(() => expect(result.current.activeTab).toBe(tab))
  }
})

it('opens the person of an alert also after screens of the menu', () => {
  const { result } = renderHook(useAdminTab, { wrapper: MemoryRouter })
  act(() => result.current.switchTab('sites'))
  expect(result.current.isLinked).toBe(false)
  const { visit } = result.current
  act(() => {
    window.history.pushState(null, '', '/dashboard/personnel/ben')
    window.dispatchEvent(new HashChangeEvent('hashchange'))
  })
  expect(result.current).toMatchObject({ activeTab: 'personnel', isLinked: true })
  expect(result.current.visit).not.toBe(visit)
  window.history.pushState(null, '', '/')
})

it('opens the incident of a link once: neither a reload nor another screen comes back to it', async () => {
  const wrapper = ({ children }: { children: ReactNode }) => (
    <MemoryRouter initialEntries={['/dashboard?incident=i1#/incidents']}>{children}</MemoryRouter>
  )
  const { result } = renderHook(() => ({ ...useAdminTab(), location: useLocation() }), { wrapper })
  await waitFor(() => expect(result.current).toMatchObject({ activeTab: 'incidents', incidentId: 'i1' }))
  expect(result.current.location).toMatchObject({ pathname: '/dashboard', search: '', hash: '#/incidents' })
  act(() => result.current.switchTab('reports'))
  expect(result.current.incidentId).toBeUndefined()
})
