/*
 * Opening version 2 makes the page close its own connection, and version 1 cannot be opened again,
 * so the message has to reach local storage.
 */
import { openDB } from 'idb'
import { expect, it } from 'vitest'
import { openPage } from '../../testing/offlinePage'

it('lets a newer release change the database while this page is open, and keeps what comes then', async () => {
  const page = await openPage()
  const newer = await openDB('tq_offline', 2)
  page.enqueueChat('user', null, 'Typed into the older page', null)
  expect(await page.whenSaved()).toBe(true)
  newer.close()
  expect(localStorage.getItem('tq_offline_queue')).toContain('Typed into the older page')
})
