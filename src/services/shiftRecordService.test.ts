import { expect, it } from 'vitest'
import { backend, signIn } from '../testing/backend'
import { addShift, addSite, findPerson, readRow } from '../testing/rows'
import { gatherShiftFacts } from '../utils/reports/shiftFacts'
import { fetchColleagueScans } from './logService'
import { fetchShiftRecord } from './shiftRecordService'

const HOUR = 3_600_000

it('holds nobody to account for what a colleague on the same watch has visited, but for what a relief did', async () => {
  await signIn('officer')
  const [officer, colleague] = [await findPerson('officer'), await findPerson('admin')]
  const site = await addSite(officer.organizationId, 'Twin Gates')
  const addCheckpoint = (name: string) =>
    readRow<{ id: string }>(
      `insert into checkpoints (organization_id, site_id, name, type, created_at)
       values ($1, $2, $3, 'QR', now() - interval '2 days') returning id`,
      [officer.organizationId, site, name],
    )
  const [gate, dock] = [await addCheckpoint('Gate'), await addCheckpoint('Dock')]
  const [roof, yard, lot] = [await addCheckpoint('Roof'), await addCheckpoint('Yard'), await addCheckpoint('Lot')]
  const start = Date.now() - 8 * HOUR
  const watch = async (person: typeof officer, from: number, scans: [checkpoint: { id: string }, hour: number][]) => {
    const id = await addShift(person, from, site)
    for (const [checkpoint, hour] of scans) {
      await backend.sql(
        `insert into log_entries (user_id, shift_id, type, content, audience, metadata, "timestamp")
         values ($1, $2, 'SCAN', 'Scan', 'both', $3, $4)`,
        [person.id, id, { checkpointId: checkpoint.id }, new Date(start + hour * HOUR).toISOString()],
      )
    }
    return id
  }
  // Somebody helped out, and forgot to end the watch.
  const help = await watch(officer, start + 2.5 * HOUR, [])
  await backend.sql(
    `insert into time_logs (shift_id, user_id, organization_id, date, start_time, end_time)
     select id, user_id, organization_id, current_date, start_time, $2 from shifts where id = $1`,
    [help, new Date(start + 4.25 * HOUR).toISOString()],
  )
  const shiftId = await watch(officer, start, [[gate, 1]])
  const twin = await watch(colleague, start + HOUR, [
    [gate, 2],
    [dock, 3],
    [roof, 6],
  ])
  await backend.sql(
    `insert into log_entries (user_id, shift_id, type, content, audience, "timestamp")
     values ($1, $2, 'INCIDENT', 'Robbery at the gate', 'both', $3)`,
    [colleague.id, twin, new Date(start + 5 * HOUR).toISOString()],
  )
  // The gate was visited half an hour before.
  expect((await fetchColleagueScans(help)).map((scan) => scan.checkpoint_id)).toEqual([gate.id, dock.id])
  const shift = { shiftStartTime: start, shiftEndTime: Date.now(), locationPingCount: 0 }
  const readCheckpoints = async () => (await fetchShiftRecord(shiftId, 'none')).checkpoints
  const relief = await findPerson('operator')
  const visitor = { ...relief, organizationId: officer.organizationId }
  const visit = await watch(visitor, start + 5 * HOUR, [[lot, 5.1]])
  await backend.sql("update shifts set status = 'COMPLETED', end_time = $2 where id = $1", [
    visit,
    new Date(start + 5.2 * HOUR).toISOString(),
  ])
  await watch(visitor, start + 7.25 * HOUR, [[yard, 7.5]])

  expect(gatherShiftFacts({ ...shift, entries: [], checkpoints: await readCheckpoints() }).isCadenceKept).toBe(false)
  await backend.sql('update checkpoints set required_cadence_min = 30 where site_id = $1', [site])
  const changed = { ...shift, entries: [], checkpoints: await readCheckpoints() }
  expect(gatherShiftFacts(changed).isCadenceKept, 'for half of the watch it was another one').toBeUndefined()
  // Its reports outlive it.
  await backend.sql('delete from sites where id = $1', [site])
  const { logs, checkpoints, colleagueIncidentCount } = await fetchShiftRecord(shiftId, 'none')
  expect(colleagueIncidentCount).toBe(1)
  const facts = gatherShiftFacts({ ...shift, entries: logs, checkpoints })
  expect(facts).toMatchObject({ complianceScore: 80, scannedByColleagues: ['Dock', 'Gate', 'Lot', 'Roof'] })
  expect(facts.visits.map(({ name }) => name)).toEqual(['Gate', 'Yard'])

  await signIn('otherAdmin')
  expect(await fetchColleagueScans(shiftId)).toEqual([])
})
