import type { Caller, Database } from '../context.ts'
import { type Change, nameOf, type PublishedTable } from './changeCapture.ts'
import type { Identity } from './channel.ts'

/** Leaves those changes whose row its reader may select: one transaction for each reader. */
export async function keepReadable<Delivery extends { reader: Identity; change: Change }>(
  database: Database,
  tables: Map<string, PublishedTable>,
  deliveries: Delivery[],
): Promise<Delivery[]> {
  const readers = new Map<string, { caller: Caller; changes: Set<Change> }>()
  for (const { reader, change } of deliveries) {
    // A deleted row has no rules left to ask, and only its key is told.
    if (change.type === 'DELETE') continue
    if (!readers.has(reader.token)) readers.set(reader.token, { caller: reader.caller, changes: new Set() })
    readers.get(reader.token)?.changes.add(change)
  }
  const readable = new Map<string, Set<Change>>()
  for (const [token, { caller, changes }] of readers) {
    readable.set(token, await selectReadable(database, tables, caller, [...changes]))
  }
  return deliveries.filter(({ reader, change }) => change.type === 'DELETE' || readable.get(reader.token)?.has(change))
}

async function selectReadable(
  database: Database,
  tables: Map<string, PublishedTable>,
  caller: Caller,
  changes: Change[],
): Promise<Set<Change>> {
  const readable = new Set<Change>()
  try {
    await database.transaction({ ...caller, headers: null }, async (transaction) => {
      for (const [name, table] of tables) {
        const ofTable = changes.filter((change) => nameOf(change) === name)
        if (ofTable.length === 0) continue
        const rows = JSON.stringify(ofTable.map(({ row }) => row))
        const found = await transaction.query<{ position: number }>(selectVisible(table), [rows])
        for (const { position } of found.rows) readable.add(ofTable[position - 1] as Change)
      }
    })
  } catch (error) {
    // Some row rules refuse with an error instead of an empty answer.
    if ((error as { code?: string }).code !== '42501') throw error
    readable.clear()
  }
  return readable
}

/** Finds the positions of those rows of a JSON list that the caller sees, each through the primary key. */
function selectVisible({ schema, table, keys }: PublishedTable): string {
  const names = keys.map(({ name }) => quote(name))
  const columns = keys.map(({ type }, index) => `${names[index]} ${type}`)
  const match = names.map((name) => `stored.${name} = wanted.${name}`)
  return `select wanted.position::int
    from rows from (json_to_recordset($1::json) as (${columns})) with ordinality as wanted (${names}, position)
    cross join lateral (
      select 1 from ${quote(schema)}.${quote(table)} stored where ${match.join(' and ')} limit 1
    ) found`
}

function quote(identifier: string): string {
  return `"${identifier.replaceAll('"', '""')}"`
}
