import { useEffect, useEffectEvent } from 'react'
import { createLogger } from '../../config/logger'
import { recordEntry } from '../../services/patrolEntryService'
import { LogAudience, type LogEntry, LogEntryType, PatrolLogAction } from '../../types/log'
import type { PatrolWalk } from '../../types/patrolEntry'
import { ShiftEventType } from '../../types/shift'
import type { GeoPoint } from '../../types/site'
import { readTime } from '../../utils/clock'
import { useStableCallback } from '../useStableCallback'
import { createEntry, type RecorderWork, useEntryRecorder } from './useEntryRecorder'
import { usePatrolSession } from './usePatrolSession'

const logger = createLogger('GuardView')

interface WalkWork extends RecorderWork {
  shiftStartTime: number
  currentLocation: GeoPoint | null
  logs: LogEntry[]
}

/** The walk button: starts a round of the site or ends it, and records both. */
export function useWalkToggle(work: WalkWork) {
  const { site, shiftId, currentLocation, logs } = work
  const { patrol, reportFate } = useEntryRecorder(work)
  const { forgetPatrol, ...walks } = usePatrolSession(work.user.id, work.shiftStartTime, shiftId)
  const readLogs = useStableCallback(() => logs)

  // A phone whose battery dies right after a walk forgets that it is over; the timeline does not.
  const hasEnded = walks.activePatrol !== null && logs.some((entry) => endsWalk(entry, walks.activePatrol?.id))
  useEffect(() => {
    if (hasEnded) forgetPatrol()
  }, [hasEnded, forgetPatrol])

  const leftAt = walks.activePatrol?.endTime
  const finish = useEffectEvent((time: number) => void recordEnd(walks.closePatrol(logs, time)))
  useEffect(() => {
    if (leftAt !== undefined) finish(leftAt)
  }, [leftAt])

  async function toggleWalk(): Promise<void> {
    if (!walks.activePatrol) {
      const walk = walks.startPatrol()
      if (!walk) return
      const start = createEntry(LogEntryType.SYSTEM, `Patrol Walk Started at ${site.name}`, walk.startTime)
      const event = { type: ShiftEventType.PATROL_START, content: `Patrol walk started at ${site.name}` }
      void write(start, event, { action: PatrolLogAction.PATROL_WALK_START, ...describe(walk) })
      return
    }
    void recordEnd(await walks.endPatrol(readLogs))
  }

  /** A walk that is under way ends with the watch; resolves when it is recorded. */
  async function endWithShift(endTime: number): Promise<void> {
    await recordEnd(walks.closePatrol(logs, endTime))
  }

  async function recordEnd(walk: PatrolWalk | null): Promise<void> {
    if (!walk?.summary) return
    const { summary, startTime, endTime = readTime() } = walk
    const entry = createEntry(LogEntryType.PATROL_SUMMARY, summary, endTime)
    await write(
      { ...entry, id: walk.summaryId ?? entry.id },
      { type: ShiftEventType.PATROL_END, content: summary },
      {
        action: PatrolLogAction.PATROL_WALK_END,
        isPatrolSummary: true,
        ...describe(walk),
        patrolEndTime: endTime,
        patrolDurationMs: endTime - startTime,
        patrolEventCount: walk.eventDetails.length,
        patrolEventDetails: walk.eventDetails,
      },
    )
  }

  function describe({ id, startTime }: PatrolWalk) {
    return { patrolId: id, patrolStartTime: startTime, shiftId, siteId: site.id, siteName: site.name }
  }

  async function write(
    draft: LogEntry,
    event: { type: ShiftEventType; content: string },
    metadata: Record<string, unknown>,
  ): Promise<void> {
    const entry = { ...draft, location: currentLocation ?? undefined, metadata, audience: LogAudience.BOTH }
    work.addLog(entry)
    try {
      reportFate(await recordEntry(patrol, entry, { ...event, metadata: { ...metadata, timestamp: entry.timestamp } }))
    } catch (error) {
      logger.warn(`Failed to persist ${entry.type} patrol log`, error)
    }
  }

  return { ...walks, toggleWalk, endWithShift }
}

function endsWalk({ metadata }: LogEntry, walkId: string | undefined): boolean {
  return metadata?.action === PatrolLogAction.PATROL_WALK_END && metadata.patrolId === walkId
}
