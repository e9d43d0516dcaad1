import { expect, it } from 'vitest'
import { backend, signIn } from '../testing/backend'
import { findPerson, readRow } from '../testing/rows'
import { fetchFormerSites, fetchMyShiftReports, fetchShiftReports, type ShiftReportFilters } from './reportService'

const { id: officerId, organizationId } = await findPerson('officer')
const [angelId, pierId] = [crypto.randomUUID(), crypto.randomUUID()]
const search = async (filters: ShiftReportFilters, start?: string, end?: string) =>
  (await fetchShiftReports(organizationId, 3, start, end, filters)).map(({ guardName }) => guardName)

it('lists the shifts of one day newest first', async () => {
  await backend.sql('delete from shift_reports where guard_id = $1', [officerId])
  await backend.sql(
    `insert into shift_reports (organization_id, guard_id, status, date, summary, shift_start_time)
     select $1, $2, 'COMPLETED', '2026-03-02', hour, '2026-03-02'::timestamptz + hour * interval '1 hour'
     from unnest(array[6, 2, 14, 10]) hour`,
    [organizationId, officerId],
  )
  await signIn('officer')
  expect((await fetchMyShiftReports(officerId)).map(({ summary }) => summary)).toEqual(['14', '10', '6', '2'])
})

it('finds old reports among hundreds of newer ones, for administrators alone', async () => {
  await backend.sql(
    `insert into shift_reports (id, organization_id, guard_id, guard_name, site_id, site_name, status, date, summary)
     select case n when 400 then 'ab12cd34-0000-4000-8000-000000000000'::uuid else gen_random_uuid() end, $1,
       case n when 400 then $3::uuid else $2 end,
       case n when 400 then 'Ángel Núñez' when 401 then 'Wes' else 'Marcus' end,
       case n when 401 then null else $4::uuid end, case n when 401 then 'No longer known' else 'Pier' end, case n when 400 then 'PENDING' else 'COMPLETED' end,
       date '2026-03-01' - n, case n when 400 then 'Lost 100% of_power at O’Neil’s' else 'Calm tide' end
     from generate_series(1, 401) n`,
    [organizationId, officerId, angelId, pierId],
  )
  await signIn('admin')
  const cases: [ShiftReportFilters, string[]][] = [
    [{ search: ' ángel nÚÑez ' }, ['Ángel Núñez']],
    [{ search: '12CD34-0000' }, ['Ángel Núñez']],
    [{ search: '100% OF_' }, ['Ángel Núñez']],
    [{ search: '100_of' }, []],
    [{ search: "o'neil's" }, ['Ángel Núñez']],
    [{ search: 'calm tide', siteId: null }, ['Wes']],
    [{ status: 'PENDING', guardId: angelId, siteId: pierId }, ['Ángel Núñez']],
    [{ search: 'calm tide' }, ['Marcus', 'Marcus', 'Marcus']],
  ]
  for (const [filters, found] of cases) expect(await search(filters), JSON.stringify(filters)).toEqual(found)
  expect(await search({ search: 'Pier' }, '2025-01-25', '2025-01-25')).toEqual(['Ángel Núñez'])
  await backend.sql(
    `insert into shift_reports (organization_id, guard_id, site_id, site_name, client_name, status, date)
     select $1, $2, gen_random_uuid(), 'Calder Yard', client, 'COMPLETED', '2026-01-31' from unnest(array['Mill', 'Quay']) client`,
    [organizationId, officerId],
  )
  expect((await fetchFormerSites(organizationId)).map(({ name }) => name).sort(), 'whose contract has ended').toEqual([
    'Calder Yard, Mill, until Jan 31, 2026',
    'Calder Yard, Quay, until Jan 31, 2026',
    'Pier, until Feb 28, 2026',
  ])

  await signIn('officer')
  await expect(search({ search: 'Ángel' })).rejects.toThrow('not allowed')
  await signIn('otherAdmin')
  await expect(search({ search: 'Ángel' })).rejects.toThrow('not allowed')
  await expect(fetchShiftReports()).rejects.toThrow('not allowed')
  await expect(fetchFormerSites(organizationId)).rejects.toThrow('not allowed')
})

it('finds the night that reached into the day, too', async () => {
  const { id: siteId } = await readRow<{ id: string }>(
    "insert into sites (organization_id, name, timezone) values ($1, 'Yard', 'America/Los_Angeles') returning id",
    [organizationId],
  )
  for (const [name, end] of [
    ['Ines', '03:00'],
    ['Olga', '00:00'],
  ]) {
    const { id } = await readRow<{ id: string }>(
      `insert into shifts (user_id, site_id, status, start_time, end_time)
       values ($1, $2, 'COMPLETED', $3::timestamptz - interval '4 hours', $3) returning id`,
      [officerId, siteId, `2026-02-10T${end}-08`],
    )
    await backend.sql(
      `insert into shift_reports (organization_id, guard_id, guard_name, shift_id, status, date, shift_start_time, shift_end_time)
       select organization_id, user_id, $2, id, 'COMPLETED', '2026-02-09', start_time, end_time from shifts where id = $1`,
      [id, name],
    )
  }
  await signIn('admin')
  expect((await search({}, '2026-02-10', '2026-02-10')).filter((name) => name !== 'Marcus')).toEqual(['Ines'])
})
