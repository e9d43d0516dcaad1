/** How the services read what the backend client answers. */
import { toErrorObject } from '../../utils/errors'
import { type FailureKind, findFailureKind } from '../../utils/failureKind'
import { isPassingFailure } from '../../utils/networkErrors'
import { wait } from '../../utils/wait'
import { withTimeout } from '../../utils/withTimeout'
import type { BackendClient } from './createBackendClient'

export interface BackendError extends Error {
  code?: string
  details?: string
  hint?: string
  /** 0 when no answer arrived. */
  status: number
  kind: FailureKind | null
}

interface Answer {
  data?: unknown
  error: { message: string } | null
  count?: number | null
  status: number
}

const NOTHING_CHANGED = 'Nothing was changed. The record is gone, or you may not change it.'

const PATIENCE_MS = 10_000
const PATIENCE_OFFLINE_MS = 500

/** Ids in one request: longer lists make addresses that gateways refuse. */
export const MAX_IDS_PER_REQUEST = 100

/** Inserts with an id of their own may arrive twice; the second one then changes nothing. */
export const ONCE_BY_ID = { onConflict: 'id', ignoreDuplicates: true }

/** Tells once, where the answer arrives, what kind of failure it is. The client keeps the status apart from the error. */
export function toBackendError(error: { message: string }, status: number): BackendError {
  const known = Object.assign(new Error(error.message), error, { status })
  return Object.assign(known, { kind: findFailureKind(known) })
}

/** Resolves to the rows (or row) of the answer, or throws its error. */
export async function readAnswer<Result = unknown>(request: PromiseLike<Answer>): Promise<Result> {
  const { data, error, status } = await request
  if (error) throw toBackendError(error, status)
  return data as Result
}

/** Reads a list of any length in pages; a full one is read on. The request names a fixed order. */
export async function readAllPages<Row>(
  pageSize: number,
  readPage: (firstRow: number, lastRow: number) => PromiseLike<Answer>,
): Promise<Row[]> {
  const rows: Row[] = []
  while (true) {
    const page = await readAnswer<Row[]>(readPage(rows.length, rows.length + pageSize - 1))
    rows.push(...page)
    if (page.length < pageSize) return rows
  }
}

/**
 * One page of a long list with the number of all rows, asked for with an exact count and in a fixed order. Past the end
 * it is the last page there is.
 */
export async function readCountedPage<Row>(
  page: number,
  pageSize: number,
  readPage: (firstRow: number, lastRow: number) => PromiseLike<Answer>,
): Promise<{ rows: Row[]; total: number; page: number }> {
  const firstRow = (page - 1) * pageSize
  const { data, error, count, status } = await readPage(firstRow, firstRow + pageSize - 1)
  // The body may be that of an older answer, out of the browser's cache.
  const isPastEnd = status === 416 || (!error && (data as Row[]).length === 0)
  if (isPastEnd && page > 1) return readCountedPage(page - 1, pageSize, readPage)
  if (error) throw toBackendError(error, status)
  return { rows: data as Row[], total: count ?? 0, page }
}

/** Writes the failure into the log before it goes on to the caller. */
export async function logFailure<Result>(
  logger: { error: (...details: unknown[]) => void },
  text: string,
  work: Promise<Result>,
): Promise<Result> {
  try {
    return await work
  } catch (error) {
    logger.error(text, error)
    throw error
  }
}

/**
 * For writes that an officer waits for: a connection that hangs counts as lost, so that the device can take over.
 * The write may still arrive later.
 */
export function answerSoon<Result>(write: Promise<Result>, onlineMs = PATIENCE_MS): Promise<Result> {
  // The client first tries for half a minute to renew an old session, even where there is no network.
  const patienceMs = navigator.onLine ? onlineMs : PATIENCE_OFFLINE_MS
  return withTimeout(write, patienceMs, 'Network request failed: no answer in time')
}

/**
 * For changes that may be made twice: where the connection broke off or the backend was in trouble, they are made again
 * after one and two seconds. The client itself repeats only what it reads.
 */
export async function retryChange<Result>(change: () => Promise<Result>): Promise<Result> {
  for (const delayMs of [1000, 2000]) {
    try {
      return await change()
    } catch (error) {
      if (!isPassingFailure(error)) throw error
    }
    await wait(delayMs)
  }
  return change()
}

/** How many rows a request found or changed that was sent with an exact count. */
export async function readCount(request: PromiseLike<Answer>): Promise<number> {
  const { error, count, status } = await request
  if (error) throw toBackendError(error, status)
  return count ?? 0
}

/**
 * For an update or delete of one row, sent with an exact count. A row that the caller may not change is hidden
 * from the statement, so a refusal looks like success with nothing changed.
 */
export async function expectChange(request: PromiseLike<Answer>): Promise<void> {
  const { error, count, status } = await request
  if (error) throw toBackendError(error, status)
  if (count === 0) throw nothingChanged()
}

/** The same for a write that reads its row back with `maybeSingle`. */
export async function readChangedRow<Row>(request: PromiseLike<Answer>): Promise<Row> {
  const row = await readAnswer<Row | null>(request)
  if (!row) throw nothingChanged()
  return row
}

function nothingChanged(): Error {
  return Object.assign(new Error(NOTHING_CHANGED), { kind: 'missing' })
}

/**
 * Deletes one row; `remove` tells how many went. One that is gone after a lost answer counts as deleted; one that was not
 * there does not.
 */
export async function expectDeletion(
  table: ReturnType<BackendClient['from']>,
  id: string,
  remove = () => readCount(table.delete({ count: 'exact' }).eq('id', id)),
): Promise<void> {
  let mayBeDone = false
  await retryChange(async () => {
    const isRepeated = mayBeDone
    mayBeDone = true
    if ((await remove()) > 0) return
    const isGone = isRepeated && !(await readAnswer(table.select('id').eq('id', id).maybeSingle()))
    if (!isGone) throw nothingChanged()
  })
}

// The backend's query layer and the database each have a code of their own for what an older schema lacks.

export function isMissingTable(error: unknown): boolean {
  return hasCode(error, '42P01', 'PGRST205')
}

export function isMissingColumn(error: unknown): boolean {
  return hasCode(error, '42703', 'PGRST204')
}

/** A row with the same key is stored already. */
export function isDuplicate(error: unknown): boolean {
  return findFailureKind(error) === 'duplicate'
}

function hasCode(error: unknown, ...codes: string[]): boolean {
  return codes.includes(String(toErrorObject(error).code))
}
