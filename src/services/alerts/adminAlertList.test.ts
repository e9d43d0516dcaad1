import { expect, it, vi } from 'vitest'
import type { AdminAlert } from '../../types/alert'
import { readStoredAlerts, storeAlert } from './adminAlertList'

it('keeps the newest hundred, and gives up an unreadable list', () => {
  vi.spyOn(console, 'warn').mockImplementation(() => {})
  const alert: AdminAlert = { id: 'new', type: 'MISSED_SCAN', details: '', officer_id: '', read: false, timestamp: 0 }
  localStorage.setItem('tq_admin_alerts', '{broken')
  storeAlert(alert)
  expect(readStoredAlerts()).toEqual([alert])
  const old = Array.from({ length: 100 }, (_, index) => ({ id: String(index) }))
  localStorage.setItem('tq_admin_alerts', JSON.stringify(old))
  storeAlert(alert)
  expect([readStoredAlerts().length, readStoredAlerts().at(-1)?.id]).toEqual([100, '98'])
})
