import { backend, DEMO_PEOPLE, type DemoPerson } from './backend'

/** The first row of a statement that must give one. */
export async function readRow<Row = Record<string, unknown>>(sql: string, parameters?: unknown[]): Promise<Row> {
  const [row] = await backend.sql<Row>(sql, parameters)
  if (!row) throw new Error(`No row: ${sql}`)
  return row
}

export function findPerson(person: DemoPerson): Promise<{ id: string; organizationId: string }> {
  return readRow('select id, organization_id as "organizationId" from profiles where email = $1', [DEMO_PEOPLE[person]])
}

/** Resolves to the new site's id. */
export async function addSite(organizationId: string, name: string): Promise<string> {
  const site = await readRow<{ id: string }>(
    'insert into sites (organization_id, name, is_indoor_site) values ($1, $2, true) returning id',
    [organizationId, name],
  )
  return site.id
}

/** A valid one, without which nobody goes on patrol. */
export async function addGuardCard(userId: string): Promise<void> {
  await backend.sql(
    `insert into guard_cards (user_id, number, validation_status, front_image_url, expiration)
     values ($1, 'G1', 'validated', 'front.jpg', now() + interval '1 year')`,
    [userId],
  )
}

/** Resolves to the id of an open shift that began then (ms). */
export async function addShift(
  { id, organizationId }: { id: string; organizationId?: string },
  startTime = Date.now(),
  siteId: string | null = null,
): Promise<string> {
  const shift = await readRow<{ id: string }>(
    `insert into shifts (user_id, organization_id, site_id, start_time, conversation_id)
     values ($1, $2, $3, $4, $5) returning id`,
    [id, organizationId ?? null, siteId, new Date(startTime).toISOString(), `guard-${id}-${startTime}`],
  )
  return shift.id
}

/** Changes a table's rows without a word from the live connection. */
export async function changeUnheard(table: string, sql: string, parameters?: unknown[]): Promise<void> {
  await backend.sql(`alter table ${table} disable trigger note_change`)
  await backend.sql(sql, parameters)
  await backend.sql(`alter table ${table} enable trigger note_change`)
}
