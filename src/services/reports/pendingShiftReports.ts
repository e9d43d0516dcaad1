import { createLogger } from '../../config/logger'
import type { SaveShiftReportParams } from '../../types/shiftReport'
import { OfflineStore } from '../offline/offlineStore'

const logger = createLogger('ReportService')

export const REPORT_WAITING_EVENT = 'tq_report_waiting'
export const REPORTS_SENT_EVENT = 'tq_reports_sent'

const PENDING_REPORTS_KEY = 'tq_pending_shift_reports'
/** A file as an address; an officer's own words may begin with "data:" too. */
const PICTURE = /^data:[\w.+-]+\/[\w.+-]+[;,]/

export interface PendingShiftReport {
  id: string
  params: SaveShiftReportParams
  queuedAt: number
}

/** Beside the copy in local storage, which reaches the disk too late for a phone that ends the app. */
const store = new OfflineStore<PendingShiftReport & { timestamp: number }>(PENDING_REPORTS_KEY)

/** Of ends that are being confirmed in this page, and may still be refused: only a later page sends them. */
const heldByThisPage = new Set<string>()

/** Reports that wait on this device for a backend that takes them, newest first. */
export async function readPendingShiftReports(): Promise<PendingShiftReport[]> {
  let reports = readCopies()
  await store.read((records) => {
    const copies = readCopies()
    reports = copies.filter(({ id }) => records.get(id)?.place !== 'done')
    if (reports.length < copies.length) writeCopies(reports)
    const copiedIds = new Set(copies.map(({ id }) => id))
    for (const { id, action } of records.values()) if (action && !copiedIds.has(id)) reports.push(action)
    void store.forgetDone(records.values())
  })
  return reports.filter(({ id }) => !heldByThisPage.has(id)).sort((one, other) => other.queuedAt - one.queuedAt)
}

/** Keeps a report on the device; false when there is no room for it. A further try of the same shift replaces it. */
export async function enqueuePendingShiftReport(given: SaveShiftReportParams): Promise<boolean> {
  const earlier = await readPendingShiftReports()
  const params = withoutPictures(given) as SaveShiftReportParams
  const report = { id: crypto.randomUUID(), params, queuedAt: Date.now() }
  store.put('queue', { ...report, timestamp: report.queuedAt })
  const isCopied = writeCopies([report, ...readCopies()])
  const isStored = (await store.settle()) || isCopied
  if (!isStored) return false
  logger.warn('Shift report queued for offline retry', params.guardId)
  removePendingShiftReports(earlier.filter((entry) => isSameShift(entry.params, params)))
  window.dispatchEvent(new Event(REPORT_WAITING_EVENT))
  return true
}

/**
 * Keeps the report of a confirmed end while its text is written and it is sent, which may take a minute: an app that is closed
 * meanwhile sends it at its next start. Resolves to the function to call when that has ended, either way.
 */
export async function holdShiftReport(given: SaveShiftReportParams): Promise<() => void> {
  const params = withoutPictures(given) as SaveShiftReportParams
  const report = { id: crypto.randomUUID(), params, queuedAt: Date.now() }
  heldByThisPage.add(report.id)
  store.put('queue', { ...report, timestamp: report.queuedAt })
  await store.settle()
  return () => {
    removePendingShiftReports([report])
    heldByThisPage.delete(report.id)
  }
}

export function removePendingShiftReports(reports: PendingShiftReport[]): void {
  if (reports.length === 0) return
  for (const report of reports) store.put('done', { ...report, timestamp: report.queuedAt })
  const ids = new Set(reports.map(({ id }) => id))
  writeCopies(readCopies().filter(({ id }) => !ids.has(id)))
}

function readCopies(): PendingShiftReport[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(PENDING_REPORTS_KEY) ?? '[]')
    // Older releases gave them no id.
    return Array.isArray(stored) ? stored.map((report) => ({ id: String(report.queuedAt), ...report })) : []
  } catch {
    return []
  }
}

function writeCopies(reports: PendingShiftReport[]): boolean {
  try {
    localStorage.setItem(PENDING_REPORTS_KEY, JSON.stringify(reports))
    return true
  } catch (error) {
    logger.warn('The device cannot store the shift report', error)
    return false
  }
}

export function isSameShift(one: SaveShiftReportParams, other: SaveShiftReportParams): boolean {
  return one.guardId === other.guardId && one.shiftStartTime === other.shiftStartTime
}

/** Pictures held inside the record would fill the device's storage; their uploads have a queue of their own. */
function withoutPictures(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(withoutPictures).filter((item) => item !== undefined)
  if (typeof value === 'string') return PICTURE.test(value) ? undefined : value
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(Object.entries(value).map(([key, item]) => [key, withoutPictures(item)]))
}
