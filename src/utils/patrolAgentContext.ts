import { MINUTE_MS } from '../config/constants'
import type { GuardAgentInput } from '../types/agent'
import { type LogEntry, LogEntryType } from '../types/log'
import type { Checkpoint, Site } from '../types/site'
import { readTime } from './clock'
import { hasPosition } from './siteVerification'

const CHECK_IN_INTERVAL_MIN = 30
const ENDING_SOON_MIN = 30
const ENDING_SOON_SHARE = 0.85
const MAX_RECENT_SCANS = 3
const MAX_RECENT_LOGS = 8

/** What the officer's assistant knows of the patrol: the site, the shift, the rounds and the newest entries. */
export function buildPatrolAgentContext(
  site: Site,
  logs: LogEntry[],
  shiftStartTime: number,
  guardName: string,
  now = readTime(),
): GuardAgentInput {
  const { id, name, address, clientName, instructions, contactName, contactPhone, geofenceRadius, location } = site
  return {
    site: {
      id,
      name,
      address,
      clientName,
      instructions,
      contactName,
      contactPhone,
      geofenceRadius,
      ...(hasPosition(site) && { location: { lat: location.lat, lng: location.lng } }),
    },
    shift: describeShift(shiftStartTime, site.expectedPatrolDurationMin, now),
    checkpoints: describeCheckpoints(site.checkpoints, shiftStartTime, now),
    checkIn: describeCheckIns(site, logs, shiftStartTime, now),
    guardName,
    recentLogs: logs.slice(-MAX_RECENT_LOGS).map((entry) => ({
      type: entry.type,
      content: entry.content,
      timestamp: entry.timestamp,
      ...(entry.location && { location: entry.location }),
    })),
  }
}

function describeShift(startTime: number, expectedMinutes = 0, now: number): GuardAgentInput['shift'] {
  const duration = Math.max(0, Math.floor((now - startTime) / MINUTE_MS))
  if (expectedMinutes <= 0) return { startTime, duration, status: 'active' }
  const endsSoonAt = Math.max(expectedMinutes - ENDING_SOON_MIN, Math.floor(expectedMinutes * ENDING_SOON_SHARE))
  const status = duration >= expectedMinutes ? 'overdue' : duration >= endsSoonAt ? 'ending_soon' : 'active'
  return { startTime, duration, expectedEndTime: startTime + expectedMinutes * MINUTE_MS, status }
}

function describeCheckpoints(
  siteCheckpoints: Checkpoint[],
  shiftStartTime: number,
  now: number,
): GuardAgentInput['checkpoints'] {
  // The site also tells of the watches before.
  const checkpoints = siteCheckpoints.map((checkpoint) =>
    (checkpoint.lastScanned ?? 0) < shiftStartTime ? { ...checkpoint, lastScanned: undefined } : checkpoint,
  )
  const total = checkpoints.length
  const scanned = checkpoints.flatMap(({ name, lastScanned }) =>
    lastScanned === undefined ? [] : [{ checkpointName: name, scannedAt: lastScanned }],
  )
  const due = checkpoints.flatMap(({ id, name, lastScanned, requiredCadenceMin }) =>
    requiredCadenceMin
      ? [{ id, name, lastScanned, dueAt: lastScanned ? lastScanned + requiredCadenceMin * MINUTE_MS : now }]
      : [],
  )
  // The sort keeps the site's order for equal times.
  const next = [...due].sort((one, other) => one.dueAt - other.dueAt)[0]
  return {
    total,
    completed: scanned.length,
    pending: total - scanned.length,
    overdue: due.filter(({ lastScanned, dueAt }) => lastScanned && dueAt < now).length,
    completionPercent: total > 0 ? Math.round((scanned.length / total) * 100) : 0,
    ...(next && { nextDueCheckpoint: { id: next.id, name: next.name, dueInMinutes: minutesUntil(next.dueAt, now) } }),
    recentScans: scanned.sort((one, other) => other.scannedAt - one.scannedAt).slice(0, MAX_RECENT_SCANS),
  }
}

/** Nobody has to report from a site without checkpoints. */
function describeCheckIns(site: Site, logs: LogEntry[], shiftStartTime: number, now: number) {
  const frequencyMinutes = CHECK_IN_INTERVAL_MIN
  if (site.checkpoints.length === 0) {
    return { lastCheckIn: null, nextCheckInDue: 0, minutesUntilDue: 0, isOverdue: false, frequencyMinutes }
  }
  const isCheckIn = ({ type, content }: LogEntry) => type === LogEntryType.SYSTEM && /check-?in/i.test(content)
  const lastCheckIn = logs.findLast(isCheckIn)?.timestamp ?? null
  const nextCheckInDue = (lastCheckIn ?? shiftStartTime) + CHECK_IN_INTERVAL_MIN * MINUTE_MS
  return {
    lastCheckIn,
    nextCheckInDue,
    minutesUntilDue: minutesUntil(nextCheckInDue, now),
    isOverdue: now > nextCheckInDue,
    frequencyMinutes,
  }
}

function minutesUntil(time: number, now: number): number {
  return Math.max(0, Math.ceil((time - now) / MINUTE_MS))
}
