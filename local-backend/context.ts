/** What the parts of the local backend share: who asks, the database, and how each part answers. */

export interface Caller {
  role: 'anon' | 'authenticated' | 'service_role'
  /** The verified access token's payload; null without one. */
  claims: Record<string, unknown> | null
  /** Request headers in lower case, as the SQL functions read them; null for live changes, which answer no request. */
  headers: Record<string, string> | null
}

export interface QueryResult<Row = Record<string, unknown>> {
  rows: Row[]
  affectedRows: number
}

export interface Transaction {
  query<Row = Record<string, unknown>>(sql: string, parameters?: unknown[]): Promise<QueryResult<Row>>
}

export interface Database {
  /**
   * Runs one transaction with the caller's role and the settings `request.jwt.claims` and `request.headers`.
   * Rolled back when `run` throws.
   */
  transaction<T>(caller: Caller, run: (transaction: Transaction) => Promise<T>): Promise<T>
  /**
   * The same for a single statement without parameters, all in one message to the database. `isRead` refuses
   * writes and calls no listener.
   */
  runStatement<Row = Record<string, unknown>>(
    caller: Caller,
    sql: string,
    options?: { isRead?: boolean },
  ): Promise<QueryResult<Row>>
  /** The same as `transaction` as the database's owner, for the platform's own tables (auth, storage, realtime). */
  ownerTransaction<T>(run: (transaction: Transaction) => Promise<T>): Promise<T>
  /** Called after every transaction that committed; realtime reads there what has changed. */
  onCommit(listener: () => void): () => void
  close(): Promise<void>
}

export interface BackendContext {
  database: Database
  /** Address of this server without a trailing slash. */
  url: string
  keys: BackendKeys
  /** Settings as the edge functions read them with `Deno.env.get`. */
  settings: Record<string, string | undefined>
  /** Folder for stored files; null keeps them in memory. */
  filesFolder: string | null
}

export interface BackendKeys {
  anonKey: string
  serviceKey: string
  /** Signs an access token (HS256, local secret). */
  sign(claims: Record<string, unknown>): string
  /** The payload of a valid, unexpired token, else the reason. */
  verify(token: string): { claims: Record<string, unknown> } | { error: 'invalid' | 'expired' }
}

/** A part of the platform answers web-standard requests whose path it owns. */
export type RequestHandler = (request: Request, caller: Caller) => Promise<Response>
