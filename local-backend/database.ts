import { existsSync } from 'node:fs'
import { mkdir, readdir, readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { fileURLToPath } from 'node:url'
import { PGlite, type Transaction as PgTransaction } from '@electric-sql/pglite'
import { pg_trgm } from '@electric-sql/pglite/contrib/pg_trgm'
import type { Caller, Database, QueryResult, Transaction } from './context.ts'
import { quoteText } from './rest/quote.ts'
import { readSnapshot } from './snapshot.ts'

const PLATFORM_FILE = fileURLToPath(new URL('platform.sql', import.meta.url))
const SUPABASE_FOLDER = fileURLToPath(new URL('../supabase', import.meta.url))
const SEED_FILE = join(SUPABASE_FOLDER, 'seed.sql')
const EXTENSIONS = { pg_trgm }

interface DatabaseOptions {
  /** Where the data persist; null keeps them in memory. */
  folder: string | null
  /** Puts the demo agencies into a new database. */
  seed: boolean
}

export async function openDatabase(options: DatabaseOptions): Promise<Database> {
  return wrapDatabase(await openPostgres(options))
}

/** The embedded database itself, without callers and listeners. */
export async function openPostgres({ folder, seed }: DatabaseOptions): Promise<PGlite> {
  const isNew = folder === null || !existsSync(join(folder, 'PG_VERSION'))
  if (folder !== null) await mkdir(folder, { recursive: true })
  const postgres = await PGlite.create({
    extensions: EXTENSIONS,
    dataDir: folder ?? undefined,
    loadDataDir: isNew ? await readSnapshot(await readSchema(), build) : undefined,
  })
  await runMissing(postgres, await readMigrations())
  // Never part of the snapshot: the demo agencies' times count back from now.
  if (seed) await runMissing(postgres, [{ name: 'seed', sql: await readFile(SEED_FILE, 'utf8') }])
  return postgres
}

interface Source {
  name: string
  sql: string
}

/** The SQL files of an empty database in their order. */
export async function readSchema(): Promise<Source[]> {
  return [{ name: 'platform', sql: await readFile(PLATFORM_FILE, 'utf8') }, ...(await readMigrations())]
}

async function readMigrations(): Promise<Source[]> {
  const folder = join(SUPABASE_FOLDER, 'migrations')
  const names = (await readdir(folder)).filter((name) => name.endsWith('.sql')).sort()
  return Promise.all(names.map(async (name) => ({ name, sql: await readFile(join(folder, name), 'utf8') })))
}

async function build(sources: Source[]): Promise<File | Blob> {
  const postgres = await PGlite.create({ extensions: EXTENSIONS })
  await postgres.exec('create schema local; create table local.migrations (name text primary key, sql text not null)')
  for (const source of sources) await run(postgres, source)
  const snapshot = await postgres.dumpDataDir('none')
  await postgres.close()
  return snapshot
}

/** Runs what a database from an earlier start has not seen. */
async function runMissing(postgres: PGlite, sources: Source[]): Promise<void> {
  const { rows } = await postgres.query<Source>('select * from local.migrations')
  const known = new Map(rows.map(({ name, sql }) => [name, sql]))
  if (sources.some(({ name, sql }) => known.has(name) && known.get(name) !== sql)) {
    console.warn('The SQL files have changed since this database was made: start with --reset')
  }
  for (const source of sources) {
    if (!known.has(source.name)) await run(postgres, source)
  }
}

async function run(postgres: PGlite, { name, sql }: Source): Promise<void> {
  try {
    const remember = `insert into local.migrations values (${quoteText(name)}, ${quoteText(sql)})`
    await postgres.exec(`begin; ${sql}\n; ${remember}; commit; discard temp`)
  } catch (error) {
    throw new Error(`${name}: ${describeSqlError(error, sql)}`, { cause: error })
  }
}

function describeSqlError(error: unknown, sql: string): string {
  const { message, position, where, detail } = error as Record<string, string | undefined>
  const line = position ? ` (line ${sql.slice(0, Number(position)).split('\n').length})` : ''
  return [`${message}${line}`, detail, where].filter(Boolean).join('\n')
}

function wrapDatabase(postgres: PGlite): Database {
  const listeners = new Set<() => void>()

  // PGlite has one connection and runs transactions one after another.
  async function runTransaction<T>(work: (transaction: PgTransaction) => Promise<T>): Promise<T> {
    const result = await postgres.transaction(work)
    tellListeners()
    return result
  }

  function tellListeners(): void {
    for (const listener of listeners) listener()
  }

  return {
    transaction: (caller, run) =>
      runTransaction(async (transaction) => {
        await transaction.exec(becomeCaller(caller))
        return run(wrapTransaction(transaction))
      }),
    async runStatement<Row>(caller: Caller, sql: string, { isRead = false } = {}): Promise<QueryResult<Row>> {
      // Postgres runs the statements of one message as one transaction.
      const results = await postgres.exec(`${becomeCaller(caller, isRead)};${sql}`)
      if (!isRead) tellListeners()
      const { rows = [], affectedRows = 0 } = results.at(-1) ?? {}
      return { rows: rows as Row[], affectedRows }
    },
    ownerTransaction: (run) => runTransaction((transaction) => run(wrapTransaction(transaction))),
    onCommit(listener) {
      listeners.add(listener)
      return () => listeners.delete(listener)
    },
    close: () => postgres.close(),
  }
}

/** Holds until the transaction ends. */
function becomeCaller({ role, claims, headers }: Caller, isRead = false): string {
  return [
    `set local "request.jwt.claims" = ${quoteText(claims ? JSON.stringify(claims) : '')}`,
    `set local "request.headers" = ${quoteText(headers ? JSON.stringify(headers) : '')}`,
    `set local role ${role}`,
    ...(isRead ? ['set local transaction_read_only = on'] : []),
  ].join(';')
}

function wrapTransaction(transaction: PgTransaction): Transaction {
  return {
    async query<Row>(sql: string, parameters?: unknown[]) {
      const { rows, affectedRows } = await transaction.query<Row>(sql, parameters)
      return { rows, affectedRows: affectedRows ?? 0 }
    },
  }
}
