import { act, renderHook } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { ToastProvider } from '../../../providers/ToastProvider'
import type { ScheduledReport } from '../../../types/scheduledReport'
import { useReportEditor } from './useReportEditor'

const SITES = ['mill', 'dock'].map((id) => ({ id, name: id, clientName: id }))
const DELETED = { site_id: 'quay', client_id: null, client_name: 'Quay Ltd' }
const CLIENT = { id: 'c', name: 'dock', contactEmail: 'dock@client.test' }

it.each([
  ['the last chosen site is taken away', ['mill'], ['mill'], 'anybody@mill.test', ['dock']],
  [
    'a deleted site of somebody else stays chosen',
    ['quay'],
    ['dock'],
    'dock@client.test',
    ['The last shifts at a former site'],
  ],
  ['one is taken off only now', ['quay', 'dock'], ['quay'], 'dock@client.test', ['The last shifts at a former site']],
])('asks before %s', (_, siteIds, toggled, recipient, named) => {
  const existingReport = {
    name: 'Daily',
    siteIds,
    leftSites: [DELETED],
    recipients: [recipient],
  } as Partial<ScheduledReport>
  const onSave = vi.fn()
  const inputs = { existingReport, sites: SITES, clients: [CLIENT], onSave, onClose: vi.fn() }
  const { result } = renderHook(() => useReportEditor(inputs as never), { wrapper: ToastProvider })
  for (const id of toggled) act(() => result.current.toggleFilter('siteIds', id))
  act(() => void result.current.save())
  expect(result.current.question).toMatchObject({
    isOpen: true,
    foreignSites: [{ recipient, sites: named.map((name) => ({ name })) }],
  })
  expect(onSave).not.toHaveBeenCalled()
})
