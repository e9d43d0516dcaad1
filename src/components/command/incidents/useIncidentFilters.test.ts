import { act, renderHook } from '@testing-library/react'
import { expect, it } from 'vitest'
import { useIncidentFilters } from './useIncidentFilters'

it('searches older incidents, too, until a range is chosen', () => {
  const { result } = renderHook(useIncidentFilters)
  act(() => result.current.setSearch('t'))
  expect(result.current.choices.dateRange).toBe('all')
  act(() => result.current.choose({ dateRange: '30d' }))
  act(() => result.current.setSearch('truck'))
  expect(result.current.choices.dateRange).toBe('30d')
})
