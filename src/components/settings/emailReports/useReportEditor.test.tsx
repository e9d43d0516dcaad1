import { act, renderHook } from '@testing-library/react'
import { expect, it, vi } from 'vitest'
import { ToastProvider } from '../../../providers/ToastProvider'
import type { ScheduledReport } from '../../../types/scheduledReport'
import { useReportEditor } from './useReportEditor'

const SITES = ['mill', 'dock'].map((id) => ({ id, name: id, clientName: id, timezone: 'America/Denver' }))
const CLIENT = { id: 'c', name: 'dock', contactEmail: 'dock@client.test' }
const READER = 'desk@mill.test'

it.each<[string, Partial<ScheduledReport> | null, string[]]>([
  ['the last chosen site is taken away', { siteIds: ['mill'] }, ['dock']],
  [
    'a stopped report whose site was deleted tells of all',
    { siteIds: ['quay'], hasOnlyDeletedSites: true },
    ['mill', 'dock'],
  ],
  ['an accountant reads of shifts in place of hours', { reportType: 'payroll_report' }, ['mill', 'dock']],
  ['somebody unknown reads of all clients', null, ['mill', 'dock']],
])('asks before %s', (_, existing, named) => {
  const existingReport = existing ? { name: 'Daily', recipients: [READER], ...existing } : undefined
  const onSave = vi.fn()
  const inputs = {
    existingReport,
    sites: SITES,
    clients: [CLIENT],
    members: ['boss@agency.test'],
    onSave,
    onClose: vi.fn(),
  }
  const { result } = renderHook(() => useReportEditor(inputs as never), { wrapper: ToastProvider })
  const { form, change } = result.current
  act(() =>
    change({
      reportType: 'shift_summary',
      siteIds: null,
      name: 'Daily',
      recipients: ['boss@agency.test', READER].slice(form.recipients.length),
    }),
  )
  act(() => void result.current.save())
  expect(result.current.question).toMatchObject({
    isOpen: true,
    foreignSites: [{ recipient: READER, sites: named.map((name) => ({ name })) }],
  })
  expect(onSave).not.toHaveBeenCalled()
})

const CLIENTS = [CLIENT, { id: 'm', name: 'mill', contactEmail: 'mill@client.test' }]
function openEditor(existingReport?: object) {
  const inputs = { existingReport, sites: SITES, clients: CLIENTS, members: [], onSave: vi.fn(), onClose: vi.fn() }
  const { result } = renderHook(() => useReportEditor(inputs as never), { wrapper: ToastProvider })
  const add = (address: string) => {
    act(() => result.current.typeAddress(address))
    act(() => result.current.addRecipient())
  }
  return { result, add }
}

it('tells clients of their own sites, by the clock there, in a new report, until somebody has chosen others', () => {
  const { result, add } = openEditor()
  expect(result.current.form.timezone).toBe('America/Denver')
  add('dock@client.test')
  add('mill@client.test')
  expect(result.current.form.siteIds?.toSorted()).toEqual(['dock', 'mill'])
  act(() => result.current.removeRecipient('mill@client.test'))
  act(() => result.current.removeRecipient('dock@client.test'))
  expect(result.current.form.siteIds).toBeNull()
  act(() => result.current.toggleFilter('siteIds', 'mill'))
  add('dock@client.test')
  expect(result.current.form.siteIds).toEqual(['mill'])
})

it('asks before somebody in no record reads of the several clients of their property manager', () => {
  const { result, add } = openEditor()
  add('mill@client.test')
  add('board@mill.test')
  expect(result.current.question.foreignSites).toEqual([])
  add('dock@client.test')
  expect(result.current.question.foreignSites.map(({ recipient }) => recipient)).toContain('board@mill.test')
})

it.each([[null], [['mill']]])('leaves an old report its sites, whoever is added or taken off: %o', (siteIds) => {
  const { result, add } = openEditor({ name: 'Daily', recipients: ['mill@client.test', 'boss@agency.test'], siteIds })
  add('dock@client.test')
  expect(result.current.form.siteIds).toEqual(siteIds)
  expect(result.current.question.foreignSites.at(-1)?.untold).toEqual(siteIds ? [SITES[1]] : [])
  act(() => result.current.removeRecipient('mill@client.test'))
  expect(result.current.form.siteIds).toEqual(siteIds)
})

it.each([[null], [['dock', 'mill']]])('names the sites that leave a running report: %o', (siteIds) => {
  const { result } = openEditor({ name: 'Monthly', recipients: [READER], isActive: true, siteIds })
  expect(result.current.leaving).toEqual([])
  act(() => result.current.change({ siteIds: ['mill'] }))
  expect(result.current.leaving).toEqual([SITES[1]])
})
