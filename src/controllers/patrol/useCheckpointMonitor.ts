import { useEffect, useEffectEvent, useMemo, useRef } from 'react'
import { CHECKPOINT_CHECK_INTERVAL_MS } from '../../config/constants'
import { createLogger } from '../../config/logger'
import { useToast } from '../../providers/ToastProvider'
import { readAlertLevels, saveAlertLevels } from '../../services/checkpointAlertLevels'
import { playBreachCue, playCheckpointWarningCue } from '../../services/haptics'
import { PUSH_CHANNELS, sendPatrolLocalNotification } from '../../services/localNotificationService'
import { AdminAlertType } from '../../types/alert'
import { IncidentSeverity, type LogEntry, LogEntryType } from '../../types/log'
import type { Checkpoint, Site } from '../../types/site'
import type { User } from '../../types/user'
import {
  type CheckpointEscalation,
  computeCheckpointEscalation,
  isWithinCadence,
} from '../../utils/checkpointEscalation'
import { readTime } from '../../utils/clock'
import { notifyAdministratorsSurely } from './notifyAdministrators'

const logger = createLogger('CheckpointMonitor')

interface MonitoredPatrol {
  user: User
  site: Site
  shiftStartTime: number
  /** The officer's timeline, whose scans count. */
  logs: LogEntry[]
  /** False while it may lack the older part of the shift. */
  isTimelineComplete: boolean
  addLog: (entry: LogEntry) => void
}

/** Warns of checkpoints that are overdue: first the officer, in the end the administrators. */
export function useCheckpointMonitor(patrol: MonitoredPatrol) {
  const { user, site, shiftStartTime, logs, isTimelineComplete } = patrol
  const toast = useToast()
  const levels = useMemo(() => readAlertLevels(user.id, shiftStartTime), [user.id, shiftStartTime])
  const skippedIds = useRef(new Set<string>())

  const check = useEffectEvent(() => {
    const now = readTime()
    for (const checkpoint of site.checkpoints) {
      if (checkpoint.id && checkpoint.name) checkOne(checkpoint, now)
      else reportSkipped(checkpoint)
    }
  })

  function checkOne(checkpoint: Checkpoint, now: number) {
    const watched = { ...checkpoint, lastScanned: findLastScan(patrol, checkpoint) }
    const escalation = computeCheckpointEscalation(watched, shiftStartTime, now, levels.get(checkpoint.id) ?? 0)
    if (escalation) {
      levels.set(checkpoint.id, escalation.level)
      raise(checkpoint, escalation)
    } else if (!isWithinCadence(watched, shiftStartTime, now) || !levels.delete(checkpoint.id)) return
    saveAlertLevels(user.id, shiftStartTime, levels)
  }

  function raise({ id: checkpointId, name: checkpointName }: Checkpoint, escalation: CheckpointEscalation) {
    const { alertMessage, minutesOverdue, cadenceMinutes: requiredCadenceMin, level, shouldNotifyAdmin } = escalation
    const metadata = { checkpointId, checkpointName, minutesOverdue, requiredCadenceMin, shiftStartTime }
    patrol.addLog({
      id: crypto.randomUUID(),
      timestamp: readTime(),
      type: LogEntryType.SYSTEM,
      content: alertMessage,
      metadata: { ...metadata, severity: level === 3 ? IncidentSeverity.HIGH : IncidentSeverity.MEDIUM },
    })
    toast.warning(alertMessage)
    void sendPatrolLocalNotification('Checkpoint Overdue', alertMessage, {
      checkpointId,
      checkpointName,
      minutesOverdue: String(minutesOverdue),
      shiftStartTime: String(shiftStartTime),
      channelId: PUSH_CHANNELS.PATROL,
      type: 'missed_scan',
    })
    if (shouldNotifyAdmin && user.organizationId) {
      const details = `${user.name} missed ${checkpointName} by ${minutesOverdue} minutes at ${site.name}.`
      void notifyAdministratorsSurely(AdminAlertType.MISSED_SCAN, details, user.id, {
        organizationId: user.organizationId,
        guardName: user.name,
        siteId: site.id,
        siteName: site.name,
        occurredAt: readTime(),
        metadata,
      })
    }
    if (level === 3) playBreachCue()
    else playCheckpointWarningCue()
  }

  function reportSkipped({ id = 'unknown' }: Partial<Checkpoint>) {
    if (!skippedIds.current.has(id)) logger.warn('Skipping checkpoint with invalid metadata', site.id, id)
    skippedIds.current.add(id)
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: a scan by anybody, on any device, changes one of these.
  useEffect(() => {
    check()
    const timer = setInterval(check, CHECKPOINT_CHECK_INTERVAL_MS)
    return () => clearInterval(timer)
  }, [user.id, site, shiftStartTime, logs, isTimelineComplete])

  /** A scanned checkpoint's next delay begins at the first level again. */
  function forgetOverdue(checkpointId: string): void {
    if (levels.delete(checkpointId)) saveAlertLevels(user.id, shiftStartTime, levels)
  }

  return { forgetOverdue }
}

/** The officer's own scans count; only as long as their list has gaps, what is known of the checkpoint fills them. */
function findLastScan({ logs, shiftStartTime, isTimelineComplete }: MonitoredPatrol, checkpoint: Checkpoint) {
  const scan = logs.findLast(
    ({ type, timestamp, metadata }) =>
      type === LogEntryType.SCAN && timestamp >= shiftStartTime && metadata?.checkpointId === checkpoint.id,
  )
  const { lastScanned = 0 } = checkpoint
  if (isTimelineComplete || lastScanned < shiftStartTime) return scan?.timestamp
  return Math.max(lastScanned, scan?.timestamp ?? 0)
}
