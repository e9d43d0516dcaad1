import { createLogger } from '../config/logger'
import type { SaveShiftReportParams } from '../types/shiftReport'

const logger = createLogger('ReportService')

const PENDING_REPORTS_KEY = 'tq_pending_shift_reports'
/** A file as an address; an officer's own words may begin with "data:" too. */
const PICTURE = /^data:[\w.+-]+\/[\w.+-]+[;,]/

export interface PendingShiftReport {
  params: SaveShiftReportParams
  queuedAt: number
}

/** Reports that wait on this device for a backend that takes them, newest first. */
export function readPendingShiftReports(): PendingShiftReport[] {
  try {
    const stored: unknown = JSON.parse(localStorage.getItem(PENDING_REPORTS_KEY) ?? '[]')
    return Array.isArray(stored) ? stored : []
  } catch {
    return []
  }
}

/** Keeps a report on the device; false when there is no room for it. A further try of the same shift replaces it. */
export function enqueuePendingShiftReport(params: SaveShiftReportParams): boolean {
  const others = readPendingShiftReports().filter((entry) => !isSameShift(entry.params, params))
  const isStored = writePendingShiftReports([
    { params: withoutPictures(params) as SaveShiftReportParams, queuedAt: Date.now() },
    ...others,
  ])
  if (isStored) logger.warn('Shift report queued for offline retry', params.guardId)
  return isStored
}

/** Takes the report of a saved shift off the list, unless it was queued after the one that has been saved. */
export function removePendingShiftReport(params: SaveShiftReportParams, savedAt = Date.now()): void {
  const waiting = readPendingShiftReports()
  const others = waiting.filter((entry) => entry.queuedAt > savedAt || !isSameShift(entry.params, params))
  if (others.length < waiting.length) writePendingShiftReports(others)
}

function writePendingShiftReports(reports: PendingShiftReport[]): boolean {
  try {
    localStorage.setItem(PENDING_REPORTS_KEY, JSON.stringify(reports))
    return true
  } catch (error) {
    logger.warn('The device cannot store the shift report', error)
    return false
  }
}

function isSameShift(one: SaveShiftReportParams, other: SaveShiftReportParams): boolean {
  return one.guardId === other.guardId && one.shiftStartTime === other.shiftStartTime
}

/** Pictures held inside the record would fill the device's storage; their uploads have a queue of their own. */
function withoutPictures(value: unknown): unknown {
  if (Array.isArray(value)) return value.map(withoutPictures).filter((item) => item !== undefined)
  if (typeof value === 'string') return PICTURE.test(value) ? undefined : value
  if (typeof value !== 'object' || value === null) return value
  return Object.fromEntries(Object.entries(value).map(([key, item]) => [key, withoutPictures(item)]))
}
