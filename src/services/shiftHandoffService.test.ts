import { beforeEach, describe, expect, it, vi } from 'vitest'
import { backend, interceptRequests, signIn } from '../testing/backend'
import { addSite, findPerson, readRow } from '../testing/rows'
import {
  acknowledgeHandoff,
  clearRememberedAcknowledgedHandoffLink,
  getPendingHandoffs,
  getRememberedAcknowledgedHandoffLink,
  readAcknowledgedNotes,
  rememberAcknowledgedHandoffLink,
} from './shiftHandoffService'

const officer = await findPerson('officer')
const [colleague, third] = await backend.sql<{ id: string }>(
  "select id from profiles where organization_id = $1 and role = 'GUARD' and id <> $2 order by id limit 2",
  [officer.organizationId, officer.id],
)
let siteId: string

beforeEach(async () => {
  await signIn('officer')
  siteId = await addSite(officer.organizationId, 'Dock')
})

/** A report that ended so many hours ago, by a colleague unless said otherwise. */
async function leaveNote(notes: string, hoursAgo: number, to?: string, author = colleague?.id): Promise<string> {
  const { id } = await readRow<{ id: string }>(
    `insert into shift_reports (organization_id, guard_id, guard_name, site_id, status, date, handoff_notes,
       handoff_to_guard_id, shift_start_time, shift_end_time)
     values ($1, $2, 'Kim', $3, 'COMPLETED', current_date, $4, $5, now() - $6 * interval '1 hour' - interval '8 hours',
       now() - $6 * interval '1 hour') returning id`,
    [officer.organizationId, author, siteId, notes, to ?? null, hoursAgo],
  )
  return id
}

const readNotes = async () => (await getPendingHandoffs(officer.id, siteId)).map(({ handoffNotes }) => handoffNotes)

describe('pending notes', () => {
  it('are those for the officer by name, then the latest for everybody', async () => {
    await leaveNote('all, 47 hours', 47)
    await leaveNote('all, 49 hours', 49)
    await leaveNote('own', 1, undefined, officer.id)
    await leaveNote('for a colleague', 2, third?.id)
    for (const days of [3, 4, 5, 6, 7, 8]) await leaveNote(`named, ${days} days`, days * 24, officer.id)
    expect(await readNotes()).toEqual([
      'named, 3 days',
      'named, 4 days',
      'named, 5 days',
      'named, 6 days',
      'named, 7 days',
      'all, 47 hours',
    ])
  })

  it('end for whoever acknowledges them, and stay for the others', async () => {
    const broadcast = await leaveNote('all', 1)
    const named = await leaveNote('named', 2, officer.id)
    expect([await acknowledgeHandoff(broadcast, officer.id), await acknowledgeHandoff(named, officer.id)]).toEqual([
      true,
      true,
    ])
    expect(await readNotes()).toEqual([])
    await signIn('admin')
    expect(await getPendingHandoffs(third?.id ?? '', siteId)).toHaveLength(1)
  })

  it('come up one after another, however many are newer', async () => {
    await leaveNote('Armed man at the back door', 20)
    for (let hours = 1; hours <= 10; hours++) await leaveNote(`${hours}`, hours)
    const notes = await getPendingHandoffs(officer.id, siteId)
    expect(notes).toHaveLength(10)
    await Promise.all(notes.map(({ id }) => acknowledgeHandoff(id, officer.id)))
    expect(await readNotes()).toEqual(['Armed man at the back door'])
  })

  it('stay on the phone while no new ones come', async () => {
    const done = await leaveNote('The plumber comes at six', 1)
    await leaveNote('P2 is closed', 2)
    expect(await readNotes()).toHaveLength(2)
    await acknowledgeHandoff(done, officer.id)
    interceptRequests(() => Response.json({}, { status: 500 }))
    expect(await readNotes()).toEqual(['P2 is closed'])
    expect(await getPendingHandoffs(officer.id, crypto.randomUUID())).toEqual([])
  })

  it('of somebody else are not acknowledged', async () => {
    expect(await acknowledgeHandoff(await leaveNote('for a colleague', 1, third?.id), officer.id)).toBe(false)
    expect(await acknowledgeHandoff(crypto.randomUUID(), officer.id)).toBe(false)
  })
})

it('shows no acknowledged note of the last watch, which another phone or the office ended', () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  rememberAcknowledgedHandoffLink('g', 's', 'r1', 'Ana: Dog loose')
  vi.setSystemTime(Date.now() + 20 * 3_600_000)
  const shiftStartTime = Date.now()
  rememberAcknowledgedHandoffLink('g', 's', 'r2', 'Ben: Dock 2 is open')
  rememberAcknowledgedHandoffLink('g', 's', 'r3', 'Eva: Lift is stuck')
  const notes = readAcknowledgedNotes('g', 's', shiftStartTime)
  vi.useRealTimers()
  expect(notes).toEqual(['Ben: Dock 2 is open', 'Eva: Lift is stuck'])
  clearRememberedAcknowledgedHandoffLink('g', 's')
})

it('remembers the note that the officer took over', () => {
  rememberAcknowledgedHandoffLink('g', 's', ' r1 ')
  expect(getRememberedAcknowledgedHandoffLink('g', 's')).toBe('r1')
  clearRememberedAcknowledgedHandoffLink('g', 's')
  expect(getRememberedAcknowledgedHandoffLink('g', 's')).toBeUndefined()
  rememberAcknowledgedHandoffLink('g', 's', ' ')
  expect(getRememberedAcknowledgedHandoffLink('g', 's')).toBeUndefined()
  expect(localStorage.getItem('tq_acknowledged_handoff_link:g:s')).toBeNull()
})
