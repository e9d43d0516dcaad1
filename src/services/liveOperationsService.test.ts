import { expect, it } from 'vitest'
import { backend, signIn } from '../testing/backend'
import { addShift, findPerson } from '../testing/rows'
import { fetchLiveActivity, fetchOfficerChat } from './liveOperationsService'

it('tells an incident or a scan that a phone could send only hours later as news, and each one once', async () => {
  await signIn('admin')
  const officer = await findPerson('officer')
  const shift = await addShift(officer)
  await backend.sql('delete from shift_events')
  await backend.sql('delete from log_entries')
  await backend.sql(
    `insert into shift_events (shift_id, event_type, content, "timestamp", metadata)
     values ($1, 'IMAGE', 'Gate', now() - interval '1 minute', '{"recordedAt": 1000}'),
       ($1, 'INCIDENT', 'Smoke', now() - interval '1 hour', '{}'), ($1, 'SCAN', 'Dock', now() - interval '2 hours', '{}')`,
    [shift],
  )
  await backend.sql(
    `insert into log_entries (user_id, type, content, audience, "timestamp", created_at)
     values ($1, 'INCIDENT', 'Smoke', 'both', now() - interval '1 hour', now() - interval '1 hour'),
       ($1, 'INCIDENT', 'Broken window', 'both', now() - interval '3 hours', now()),
       ($1, 'SCAN', 'Dock', 'admin', now() - interval '2 hours', now() - interval '2 hours')`,
    [officer.id],
  )
  const activity = await fetchLiveActivity(officer.organizationId)
  expect(activity.map(({ content }) => content)).toEqual(['Broken window', 'Gate', 'Smoke', 'Dock'])
  expect(activity[1]?.happenedAt, 'when it was taken, not when it arrived').toBe(1000)
})

it("shows in an officer's chat also what was written at a check-in", async () => {
  await signIn('admin')
  const officer = await findPerson('officer')
  const start = Date.now() - 3_600_000
  const shift = await addShift(officer, start)
  await backend.sql(
    `insert into log_entries (user_id, shift_id, type, content, metadata, audience)
     values ($1, $2, 'SYSTEM', 'Patrol started', '{"action": "PATROL_START"}', 'admin'),
       ($1, $2, 'SYSTEM', $3, '{"isManualCheckIn": true, "notes": "Pharmacy door does not lock"}', 'admin')`,
    [officer.id, shift, 'Manual Location Check-In\nNotes: Pharmacy door does not lock'],
  )
  const chat = await fetchOfficerChat(officer.id, undefined, start)
  expect(chat.map(({ content }) => content)).toEqual(['Manual Location Check-In\nNotes: Pharmacy door does not lock'])
})
