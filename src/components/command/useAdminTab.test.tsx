import { act, renderHook, waitFor } from '@testing-library/react'
import { MemoryRouter } from 'react-router'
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
