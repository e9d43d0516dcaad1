import type { Caller, Database, Transaction } from '../context.ts'
import { StorageError } from './errors.ts'

export interface Bucket {
  id: string
  public: boolean
  file_size_limit: number | null
  allowed_mime_types: string[] | null
}

export interface StoredObject {
  id: string
  name: string
  version: string
  /** Null when the row came without a file. */
  metadata: { size: number; mimetype: string; cacheControl: string; eTag: string; lastModified: string } | null
  created_at: string
  updated_at: string
}

export async function readBucket(database: Database, id: string): Promise<Bucket> {
  const { rows } = await database.ownerTransaction((transaction) =>
    transaction.query<{ bucket: Bucket }>('select to_json(b) as bucket from storage.buckets b where id = $1', [id]),
  )
  if (!rows[0]) throw new StorageError(404, 'Bucket not found', 'Bucket not found')
  return rows[0].bucket
}

/** The objects among `names` that the caller may read; `caller` null reads past the row rules. */
export function readObjects(database: Database, caller: Caller | null, bucketId: string, names: string[]) {
  const sql = 'select to_json(o) as object from storage.objects o where bucket_id = $1 and name = any($2)'
  return queryObjects(database, caller, sql, [bucketId, names])
}

export async function readObject(database: Database, caller: Caller | null, bucketId: string, name: string) {
  const [object] = await readObjects(database, caller, bucketId, [name])
  if (!object) throw new StorageError(404, 'not_found', 'Object not found')
  return object
}

/** Adds or replaces the row as the caller; returns its id and the version that it replaced. */
export async function saveObject(
  database: Database,
  caller: Caller,
  object: { bucketId: string; name: string; version: string; metadata: object; isUpsert: boolean },
) {
  const onConflict = `on conflict (bucket_id, name)
    do update set version = excluded.version, metadata = excluded.metadata, updated_at = now()`
  return database.transaction(caller, async (transaction) => {
    const old = await transaction.query<{ version: string }>(
      'select version from storage.objects where bucket_id = $1 and name = $2',
      [object.bucketId, object.name],
    )
    const { rows } = await transaction.query<{ id: string }>(
      `insert into storage.objects (bucket_id, name, owner_id, version, metadata) values ($1, $2, $3, $4, $5)
       ${object.isUpsert ? onConflict : ''} returning id`,
      [object.bucketId, object.name, caller.claims?.sub ?? null, object.version, JSON.stringify(object.metadata)],
    )
    return { id: rows[0]?.id, replacedVersion: old.rows[0]?.version }
  })
}

export function deleteObjects(database: Database, caller: Caller, bucketId: string, names: string[]) {
  const sql = 'delete from storage.objects o where bucket_id = $1 and name = any($2) returning to_json(o) as object'
  return queryObjects(database, caller, sql, [bucketId, names])
}

export function readFolder(database: Database, caller: Caller, bucketId: string, folder: string) {
  const sql = 'select to_json(o) as object from storage.objects o where bucket_id = $1 and starts_with(name, $2)'
  return queryObjects(database, caller, sql, [bucketId, folder])
}

async function queryObjects(database: Database, caller: Caller | null, sql: string, parameters: unknown[]) {
  const query = (transaction: Transaction) => transaction.query<{ object: StoredObject }>(sql, parameters)
  const { rows } = await (caller ? database.transaction(caller, query) : database.ownerTransaction(query))
  return rows.map((row) => row.object)
}
