/*
 * Gets a shift's report text from the AI endpoint and builds it on the device when that yields
 * null. The logs are first condensed into facts and a digest, and both routes use the same facts,
 * so their figures agree. Each try ends in one of three ways: a string is the report, a setback
 * object leads to another try, and a thrown error is logged and also tried again unless it tells
 * of missing setup. A missing backend client is thrown to the caller before any of this.
 */
import { AI_REPORT_MODEL_ID } from '../../config/constants'
import { createLogger } from '../../config/logger'
import type { LogEntry } from '../../types/log'
import type { Checkpoint, GeoPoint } from '../../types/site'
import { readTime } from '../../utils/clock'
import { getErrorMessage } from '../../utils/errors'
import { buildLocalShiftReport } from '../../utils/reports/localShiftReport'
import { gatherShiftFacts, listForReaders } from '../../utils/reports/shiftFacts'
import { compactLogsForReport, REPORT_EXCLUDED_LOG_TYPES } from '../../utils/reports/shiftReportDigest'
import { parseRetryAfter } from '../../utils/retryAfter'
import { wait } from '../../utils/wait'
import {
  AiRequestError,
  computeRetryDelay,
  postToAi,
  readResponseError,
  requireAiAddress,
  runWithin,
} from '../backend/aiRequests'
import { getVerifiedSession } from '../backend/deviceSession'
import { backendClient } from '../backendClient'

const logger = createLogger('GeminiService')

const MAX_ATTEMPTS = 3
/**
 * Holds for each attempt, not for the loop: three timeouts come to 105 s, with the waits between
 * them on top.
 */
const REQUEST_TIMEOUT_MS = 35_000

/** Writes the text of a shift's report: by the AI, else on the device, so that there always is one. */
export async function generateShiftReport(
  logs: LogEntry[],
  guardName: string,
  guardId: string,
  shiftId: string,
  siteId: string,
  checkpoints?: Checkpoint[] | null,
  pathPoints?: GeoPoint[] | null,
  shiftStartTime?: number,
  shiftEndTime?: number,
): Promise<string> {
  if (!backendClient) throw new Error('The backend client is not initialized')
  requireAiAddress()
  const told = listForReaders(logs, shiftEndTime)
  const locationPingCount = (pathPoints ?? []).filter(isComplete).length
  const now = readTime()
  // Without given times the first and last log entries mark the shift, which relies on `logs`
  // being in time order; with no entries both ends become `now`. The timeline is split off here,
  // so neither the request nor the local report gets it among the facts.
  const { activityTimeline: _, ...facts } = gatherShiftFacts({
    shiftStartTime: shiftStartTime ?? logs[0]?.timestamp ?? now,
    shiftEndTime: shiftEndTime ?? logs.at(-1)?.timestamp ?? now,
    entries: logs,
    checkpoints: checkpoints ?? [],
    locationPingCount,
  })
  const digest = compactLogsForReport(told)
  // `omittedCount` ignores the excluded types: of 50 entries with 10 excluded and 30 in the
  // digest, it is 10. Start and end are sent on their own only if the caller gave them, so times
  // taken from the logs appear in the facts alone.
  const body = {
    action: 'generateShiftReport',
    logs: digest,
    omittedCount: told.filter(({ type }) => !REPORT_EXCLUDED_LOG_TYPES.includes(type)).length - digest.length,
    facts,
    guardName,
    guardId,
    shiftId,
    siteId,
    locationPingCount,
    checkpoints: (checkpoints ?? []).map(({ id, name, requiredCadenceMin, lastScanned = null }) => ({
      id,
      name,
      requiredCadenceMin,
      lastScanned,
    })),
    model: AI_REPORT_MODEL_ID,
    timezone: Intl.DateTimeFormat().resolvedOptions().timeZone,
    local_time: new Date().toISOString(),
    ...(shiftStartTime !== undefined && { shiftStartTime }),
    ...(shiftEndTime !== undefined && { shiftEndTime }),
  }
  return (await askForReport(body)) ?? buildLocalShiftReport(told, guardName, facts)
}

async function askForReport(body: object): Promise<string | null> {
  // After an hour without a network, it takes the client half a minute to find out that the sign-in can't be renewed.
  if (!navigator.onLine) return null
  let lastFailure: unknown
  for (let attempt = 0; attempt < MAX_ATTEMPTS; attempt++) {
    const label = `(attempt ${attempt + 1}/${MAX_ATTEMPTS})`
    try {
      const answer = await runWithin(REQUEST_TIMEOUT_MS, (signal) => requestReport(body, signal))
      if (typeof answer === 'string') return answer
      lastFailure = answer.failure
      // With `||`, a wait of 0 counts like a missing one and gives way to the delay computed from
      // the attempt's index.
      const delayMs = answer.retryAfterMs || computeRetryDelay(attempt)
      if (answer.isRateLimited) logger.info(`Report generation rate-limited, retrying in ${delayMs}ms ${label}`)
      else logger.info(answer.failure)
      // An empty answer says nothing about load, so the next try follows at once.
      if (!answer.isEmpty) await wait(delayMs)
    } catch (error) {
      lastFailure = error
      // Setup errors stay the same on every try, so the loop ends early. They are told by their
      // wording: rephrase such a message and it will be retried like a network error.
      if (/not initialized|not configured/.test(getErrorMessage(error))) break
      logger.info(`Report generation error ${label}:`, error)
      if (attempt < MAX_ATTEMPTS - 1) await wait(computeRetryDelay(attempt))
    }
  }
  logger.info('All AI report generation attempts failed, using local fallback:', lastFailure)
  return null
}

interface Setback {
  failure: string
  isRateLimited?: boolean
  isEmpty?: boolean
  retryAfterMs?: number
}

/** The report's text, or why the same request is worth repeating. */
async function requestReport(body: object, signal: AbortSignal): Promise<string | Setback> {
  const { access_token: accessToken } = await getVerifiedSession()
  const response = await postToAi(accessToken, body, signal)
  if (response.status === 429) {
    return { failure: 'Rate limited', isRateLimited: true, retryAfterMs: parseRetryAfter(response) }
  }
  if (!response.ok) {
    const failure = await readResponseError(response)
    if (response.status < 500) throw new AiRequestError(failure, response.status)
    return { failure }
  }
  const { text } = (await response.json()) as { text?: unknown }
  // Text of nothing but white space counts as empty, or a blank report would pass for a finished
  // one.
  return typeof text === 'string' && text.trim() ? text : { failure: 'Shift report response was empty', isEmpty: true }
}

function isComplete({ lat, lng, timestamp }: GeoPoint): boolean {
  // `Number.isFinite` converts nothing, so null, strings and NaN fail while a coordinate of 0
  // passes.
  return [lat, lng, timestamp].every(Number.isFinite)
}
