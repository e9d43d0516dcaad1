import { useCallback, useEffect, useRef, useState } from 'react'
import { createLogger } from '../../config/logger'
import { walkStorageKey } from '../../config/storageKeys'
import { useToast } from '../../providers/ToastProvider'
import type { LogEntry } from '../../types/log'
import type { PatrolWalk } from '../../types/patrolEntry'
import { readTime } from '../../utils/clock'
import { isContentFreeAiMessage } from '../../utils/formatters'
import { describeWalk, formatWalkTime, selectWalkEvents } from '../../utils/patrolWalk'
import { readStoredJson } from '../../utils/readStoredJson'

const logger = createLogger('usePatrolSession')

const AI_UNAVAILABLE = 'Patrol completed. AI Summary unavailable due to network error.'

/** The rounds that an officer walks within a shift. One that is under way goes on after a reload. */
export function usePatrolSession(userId: string, shiftStart: number, shiftId: string) {
  const toast = useToast()
  const [activePatrol, setActivePatrol] = useState(() => readWalk(userId, shiftId))
  const [isProcessingPatrol, setIsProcessingPatrol] = useState(false)
  /** `activePatrol`, also for whoever ends the watch with what an earlier drawing gave out. */
  const openWalk = useRef(activePatrol)
  /** When the officer ended the walk whose summary is being written. */
  const endedAt = useRef<number | null>(null)
  const [now, setNow] = useState(readTime)

  useEffect(() => {
    if (!activePatrol) return
    const timer = setInterval(() => setNow(readTime()), 1000)
    return () => clearInterval(timer)
  }, [activePatrol])

  function startPatrol(): PatrolWalk | null {
    if (activePatrol) {
      toast.warning('A patrol is already active.')
      return null
    }
    const startTime = readTime()
    const id = `patrol-${startTime}`
    const summaryId = crypto.randomUUID()
    const walk: PatrolWalk = { id, summaryId, shiftId, startTime, status: 'active', eventDetails: [] }
    storeWalk(userId, walk)
    openWalk.current = walk
    setActivePatrol(walk)
    setNow(startTime)
    toast.success('Patrol Started', 'GPS tracking and session logging activated. Stay safe.')
    return walk
  }

  const forgetPatrol = useCallback(() => {
    storeWalk(userId, null)
    openWalk.current = null
    setActivePatrol(null)
  }, [userId])

  /** Ends the walk at once: an officer who goes home doesn't wait for the assistant, also where that has been asked. */
  function closePatrol(timeline: LogEntry[], time: number): PatrolWalk | null {
    const walk = openWalk.current
    if (!walk) return null
    const endTime = endedAt.current ?? walk.endTime ?? time
    const entries = selectEntries(timeline, walk).filter(({ timestamp }) => timestamp <= endTime)
    forgetPatrol()
    return complete(walk, entries, describeWalk(entries), endTime)
  }

  /** Always ends the walk, with a summary of what the timeline tells of it. */
  async function endPatrol(readTimeline: () => LogEntry[]): Promise<PatrolWalk | null> {
    const walk = openWalk.current
    if (!walk || endedAt.current !== null) return null
    const endTime = readTime()
    endedAt.current = endTime
    // Whoever pockets the phone now may have the app ended by it before the assistant has answered.
    storeWalk(userId, { ...walk, endTime })
    setIsProcessingPatrol(true)
    toast.info('Summarizing Patrol...', 'Analyzing logs collected during this patrol route.')
    const asked = selectEntries(readTimeline(), walk)
    let summary: string | null = null
    try {
      summary = await summarize(asked, userId, shiftStart)
    } catch (error) {
      logger.error('Failed to summarize a patrol:', error)
    }
    setIsProcessingPatrol(false)
    endedAt.current = null
    // The assistant may take a minute, in which the watch was ended, and the walk with it.
    if (openWalk.current !== walk) return null
    forgetPatrol()
    const entries = readTimeline().filter(({ id }) => asked.some((entry) => entry.id === id))
    // The assistant still tells what the officer has corrected or taken back meanwhile.
    const isOutdated = asked.some(({ id, content }) => entries.find((entry) => entry.id === id)?.content !== content)
    if (summary !== null && isOutdated) summary = describeWalk(entries)
    if (summary !== null) toast.success('Patrol Completed', 'Summary generated and logged to shift timeline.')
    else toast.error('Patrol Summary Failed', 'Could not generate summary, but patrol time was recorded.')
    return complete(walk, entries, summary ?? AI_UNAVAILABLE, endTime)
  }

  const formattedPatrolTime = formatWalkTime(activePatrol ? now - activePatrol.startTime : 0)
  return { activePatrol, startPatrol, endPatrol, closePatrol, forgetPatrol, isProcessingPatrol, formattedPatrolTime }
}

function selectEntries(timeline: LogEntry[], { startTime }: PatrolWalk): LogEntry[] {
  return timeline.filter(({ timestamp }) => timestamp >= startTime)
}

function complete(walk: PatrolWalk, entries: LogEntry[], summary: string, endTime: number): PatrolWalk {
  return { ...walk, status: 'completed', endTime, eventDetails: selectWalkEvents(entries), summary }
}

async function summarize(entries: LogEntry[], userId: string, shiftStart: number): Promise<string> {
  if (entries.length === 0) return describeWalk(entries)
  const { askGuardAgent } = await import('../../services/agentService')
  const { buildWalkQuestion } = await import('../../utils/walkQuestion')
  const { response, mode } = await askGuardAgent(buildWalkQuestion(entries), undefined, shiftStart, userId)
  if (mode !== 'local' && !isContentFreeAiMessage(response)) return response
  logger.warn('AI returned unhelpful patrol summary, using data-driven fallback')
  return describeWalk(entries)
}

/** A walk that an earlier shift left behind is over. */
function readWalk(userId: string, shiftId: string): PatrolWalk | null {
  const walk = readStoredJson<Partial<PatrolWalk>>(walkStorageKey(userId), {})
  return walk.shiftId === shiftId ? (walk as PatrolWalk) : null
}

function storeWalk(userId: string, walk: PatrolWalk | null): void {
  try {
    if (walk) localStorage.setItem(walkStorageKey(userId), JSON.stringify(walk))
    else localStorage.removeItem(walkStorageKey(userId))
  } catch (error) {
    logger.warn('The walk will not survive a reload:', error)
  }
}
