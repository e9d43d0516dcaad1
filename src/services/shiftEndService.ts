/** The ways in which a phone closes its officer's shift. */
import { createLogger } from '../config/logger'
import { withTimeout } from '../utils/withTimeout'
import { answerSoon } from './backend/backendAnswers'
import { hasSessionEnded } from './backend/deviceSession'
import { invokeFunction } from './backend/functionCalls'
import { endPatrol } from './guardService'
import { completeShift } from './shiftService'
import { createTimeLog } from './timeLogService'

const logger = createLogger('PatrolContext')

export const END_SHIFT_TIMEOUT_MS = 12_000

export interface ShiftToClose {
  userId: string
  shiftId: string
  organizationId?: string
  startTime: number
  endTime: number
}

/** Closes the shift: the server does it in one step; where it cannot, the phone does it step by step. */
export async function closeShift(shift: ShiftToClose): Promise<void> {
  try {
    const timeLogId = await closeOnServer(shift)
    if (timeLogId) ingestShift(timeLogId).catch((error) => logger.error('Error ingesting shift:', error))
  } catch (error) {
    logger.error('The server did not close the shift:', error)
    if (await hasSessionEnded(error)) throw error
    await closeFromDevice(shift)
  }
}

/** Resolves to the id of the hours, which the server has written. */
async function closeOnServer({ shiftId, organizationId, startTime, endTime }: ShiftToClose) {
  if (!organizationId) throw new Error('Missing organizationId — falling back to legacy approach')
  const request = invokeFunction<{ success?: boolean; timeLogId?: string }>('end-shift', {
    shiftId,
    organizationId,
    shiftStartTime: startTime,
    shiftEndTime: endTime,
    timezone: getTimeZone(),
  })
  const seconds = END_SHIFT_TIMEOUT_MS / 1000
  const answer = await withTimeout(request, END_SHIFT_TIMEOUT_MS, `end-shift function timed out after ${seconds}s`)
  if (answer.success === false) throw new Error('Shift end transaction failed')
  return answer.timeLogId
}

/** The hours come first: a phone that fails after them has lost nothing, and the officer can end the shift again. */
async function closeFromDevice({ userId, shiftId, organizationId, startTime, endTime }: ShiftToClose): Promise<void> {
  await answerSoon(createTimeLog(userId, startTime, endTime, getTimeZone(), shiftId))
  await answerSoon(endPatrol(userId, organizationId))
  void completeShift(shiftId)
}

/** Lets the assistant learn from the finished shift. */
export function ingestShift(timeLogId: string): Promise<unknown> {
  return invokeFunction('orchestrator', {
    query: `Ingest shift ${timeLogId}`,
    action: 'ingest_shift',
    shift_id: timeLogId,
  })
}

function getTimeZone(): string {
  return Intl.DateTimeFormat().resolvedOptions().timeZone
}
