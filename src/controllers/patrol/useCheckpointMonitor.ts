import { useEffect, useEffectEvent, useMemo, useRef } from 'react'
import { CHECKPOINT_CHECK_INTERVAL_MS, MINUTE_MS, MISSED_SCAN_OVERDUE_MIN } from '../../config/constants'
import { createLogger } from '../../config/logger'
import { useToast } from '../../providers/ToastProvider'
import { raiseAlertSurely } from '../../services/adminAlertService'
import { planCheckpointReminder } from '../../services/device/checkpointReminder'
import { playBreachCue, playCheckpointWarningCue } from '../../services/haptics'
import { PUSH_CHANNELS, sendPatrolLocalNotification } from '../../services/localNotificationService'
import { fetchColleagueScans, hasScanned } from '../../services/logService'
import { fetchShiftEnd } from '../../services/shiftService'
import { readAlertLevels, saveAlertLevels } from '../../services/sites/checkpointAlertLevels'
import { AdminAlertType } from '../../types/alert'
import { IncidentSeverity, LogAudience, type LogEntry, LogEntryType } from '../../types/log'
import type { Checkpoint, Site } from '../../types/site'
import type { User } from '../../types/user'
import {
  type CheckpointEscalation,
  computeCheckpointEscalation,
  findNextWarning,
  isWithinCadence,
} from '../../utils/checkpointEscalation'
import { readTime } from '../../utils/clock'
import { mayHide } from '../../utils/mayHide'
import { isCheckedInByHand } from '../../utils/reports/manualCheckIn'
import { createStableId } from '../../utils/stableId'

const logger = createLogger('CheckpointMonitor')

const MAX_NAMES = 5
/** Whoever has taken over the desk meanwhile must hear, too, that an officer walks no rounds. */
const TELL_AGAIN_MINUTES = 240
/** After a night with the phone switched off, the app may be opened only to end a forgotten watch. */
const TIME_TO_END_MS = 5 * MINUTE_MS
/** A phone that is awake warns by itself, and puts the reminder off. */
const REMINDER_DELAY_MS = CHECKPOINT_CHECK_INTERVAL_MS + MINUTE_MS
/** Not at each look. */
const REPLANNING_MS = 5 * MINUTE_MS

interface MonitoredPatrol {
  user: User
  site: Site
  shiftId: string
  shiftStartTime: number
  /** The officer's timeline, whose scans count. */
  logs: LogEntry[]
  /** False while it may lack the older part of the shift. */
  isTimelineComplete: boolean
  /** A device that only looks on may not have heard of scans: it reminds its officer, but accuses nobody. */
  isHere: boolean
  /** Nobody is late for a checkpoint of a shift that is over. */
  isPaused: boolean
  /** When the officer has extended the shift: until then it may have been locked, and nothing could be scanned. */
  extendedAt?: number
  addLog: (entry: LogEntry) => void
}

interface OverdueCheckpoint {
  checkpoint: Checkpoint
  escalation: CheckpointEscalation
}

/** Warns of checkpoints that are overdue: first the officer, in the end the administrators. */
export function useCheckpointMonitor(patrol: MonitoredPatrol) {
  const { user, site, shiftStartTime, logs, isTimelineComplete, isPaused } = patrol
  const toast = useToast()
  const levels = useMemo(() => readAlertLevels(user.id, shiftStartTime), [user.id, shiftStartTime])
  const skippedIds = useRef(new Set<string>())
  const toldMatters = useRef(new Set<string>())
  /** The last ones at each checkpoint, as far as they were asked for. */
  const colleagueScans = useRef<Map<string | null, number>>(undefined)
  const asking = useRef<Promise<unknown>>(undefined)
  /** Whether the last question got through. */
  const hasLine = useRef(true)
  /** Since when the app runs without a break, and when it last looked. */
  const awake = useRef({ since: 0, last: 0 })

  const hasNews = useEffectEvent(() =>
    site.checkpoints.some((checkpoint) => {
      // Of what this device has warned of before, it may still tell the administrators.
      const level = (colleagueScans.current && levels.get(checkpoint.id)) ?? 0
      return computeCheckpointEscalation(addVisits(checkpoint), shiftStartTime, readTime(), level)
    }),
  )

  async function askForColleagueScans() {
    const scans = (await fetchColleagueScans(patrol.shiftId)).filter(({ checkpoint_id }) => checkpoint_id !== null)
    colleagueScans.current = new Map(scans.map((scan) => [scan.checkpoint_id, Date.parse(scan.scanned_at)]))
    return scans
  }

  const warn = useEffectEvent(() => {
    const now = readTime()
    const { since, last } = awake.current
    awake.current = { since: now - last > TIME_TO_END_MS ? now : since, last: now }
    const news: OverdueCheckpoint[] = []
    for (const checkpoint of site.checkpoints) {
      const escalation = checkpoint.id && checkpoint.name ? checkOne(checkpoint, now) : reportSkipped(checkpoint)
      if (escalation) news.push({ checkpoint, escalation })
    }
    if (news.length > 0) warnOfficer(news)
    if (isTimelineComplete && patrol.isHere) tellOfIdleness()
    planCheckpointReminder(findNextReminder())
  })

  function findNextReminder() {
    if (!patrol.isHere || mayHide(logs)) return undefined
    // A sleeping phone can't ask whether a colleague has walked the round.
    const lastByColleague = Math.max(0, ...(colleagueScans.current?.values() ?? []))
    const hasCompany = readTime() - lastByColleague < TELL_AGAIN_MINUTES * MINUTE_MS
    if (hasCompany || site.checkpoints.length === 0) return remindOfOffice()
    const [next] = site.checkpoints
      .flatMap((checkpoint) => {
        const due = findNextWarning(addVisits(checkpoint), shiftStartTime, levels.get(checkpoint.id) ?? 0)
        const text = `${checkpoint.name} is due for a scan.`
        const time = Math.max(due ?? 0, readTime()) + REMINDER_DELAY_MS
        return due === null ? [] : [{ title: 'Checkpoint Due', text, time }]
      })
      .sort((one, other) => one.time - other.time)
    return next
  }

  /** A quarter of an hour after the next round, or after some hours without one, it looks for whoever has a sleeping phone. */
  function remindOfOffice() {
    const cadences = site.checkpoints.flatMap(({ requiredCadenceMin }) => requiredCadenceMin || [])
    const minutes = Math.min(TELL_AGAIN_MINUTES, ...cadences)
    const time = Math.ceil(readTime() / REPLANNING_MS) * REPLANNING_MS + minutes * MINUTE_MS
    return { title: 'Still on Watch?', text: 'Open the app, or your office will look for you.', time }
  }

  /** With the last visit, by the officer or a colleague. */
  function addVisits(checkpoint: Checkpoint): Checkpoint {
    const visits = [findLastScan(patrol, checkpoint) ?? 0, colleagueScans.current?.get(checkpoint.id) ?? 0]
    return {
      ...checkpoint,
      knownSince: Math.max(checkpoint.knownSince ?? 0, patrol.extendedAt ?? 0),
      lastScanned: Math.max(...visits) || undefined,
    }
  }

  /** Returns the level that the checkpoint has just reached. */
  function checkOne(checkpoint: Checkpoint, now: number): CheckpointEscalation | null {
    const watched = addVisits(checkpoint)
    const level = levels.get(checkpoint.id) ?? 0
    const isIdle = now - findLastWork(patrol) >= TELL_AGAIN_MINUTES * MINUTE_MS
    const mayEnd = isIdle && hasJustOpened(now)
    const obstacle = hasLine.current ? mayEnd && 'end your watch now if it is over' : 'no connection'
    const escalation = computeCheckpointEscalation(watched, shiftStartTime, now, level, obstacle || undefined)
    if (escalation) {
      levels.set(checkpoint.id, escalation.level)
      addWarning(checkpoint, escalation)
      saveAlertLevels(user.id, shiftStartTime, levels)
    }
    // Until the timeline is read, a colleague's scan may stand in for the officer's own.
    if (!isTimelineComplete) return escalation
    if (isWithinCadence(watched, shiftStartTime, now)) forgetOverdue(checkpoint.id)
    // Whatever this device has warned of before: the app may have ended before the administrators were told.
    const whole = computeCheckpointEscalation(watched, shiftStartTime, now, 0)
    if (whole?.shouldNotifyAdmin && patrol.isHere && !mayEnd) tellOfDelay(watched, whole)
    return escalation
  }

  const hasJustOpened = (now: number) => now - awake.current.since < TIME_TO_END_MS

  function addWarning(checkpoint: Checkpoint, escalation: CheckpointEscalation) {
    const { alertMessage, level } = escalation
    const metadata = describe(checkpoint, escalation)
    patrol.addLog({
      id: crypto.randomUUID(),
      timestamp: readTime(),
      type: LogEntryType.SYSTEM,
      content: alertMessage,
      metadata: { ...metadata, severity: level === 3 ? IncidentSeverity.HIGH : IncidentSeverity.MEDIUM },
      audience: LogAudience.OFFICER,
    })
  }

  /** One notice, however many have become overdue together. */
  function warnOfficer(news: OverdueCheckpoint[]) {
    const worst = news.reduce((found, other) =>
      other.escalation.minutesOverdue > found.escalation.minutesOverdue ? other : found,
    )
    const { level, minutesOverdue } = worst.escalation
    const text =
      news.length === 1
        ? worst.escalation.alertMessage
        : `${news.length} checkpoints are overdue by up to ${minutesOverdue} minutes: ${listNames(news)}.`
    toast.warning(text)
    if (mayHide(logs)) return
    void sendPatrolLocalNotification('Checkpoint Overdue', text, {
      checkpointId: worst.checkpoint.id,
      checkpointName: worst.checkpoint.name,
      minutesOverdue: String(minutesOverdue),
      shiftStartTime: String(shiftStartTime),
      channelId: PUSH_CHANNELS.PATROL,
      type: 'missed_scan',
    })
    if (level === 3) playBreachCue()
    else playCheckpointWarningCue()
  }

  /** Once for each visit that is missed, and then every few hours for all together. */
  function tellOfDelay(checkpoint: Checkpoint, escalation: CheckpointEscalation) {
    const { minutesOverdue } = escalation
    const turn = Math.floor(minutesOverdue / TELL_AGAIN_MINUTES)
    const visit = turn === 0 ? `${checkpoint.id} ${checkpoint.lastScanned ?? 0}` : `still ${turn}`
    const delay = `${user.name} missed ${checkpoint.name} by ${minutesOverdue} minutes at ${site.name}.`
    const since = checkpoint.lastScanned ?? shiftStartTime
    const metadata = describe(checkpoint, escalation)
    // Perhaps its label is torn.
    const checkIn = isCheckedInByHand(
      logs.filter(({ timestamp }) => timestamp > since),
      checkpoint.name,
    )
      ? ' The officer has checked in there by hand.'
      : ''
    void tellAdministrators(visit, delay + checkIn + describeIdleness(patrol, escalation), metadata, async (until) => {
      const isVisit = (time: number) => time > since && time < until
      const scans = (await askForColleagueScans()).filter((scan) => scan.checkpoint_id === checkpoint.id)
      return (
        scans.some((scan) => isVisit(Date.parse(scan.scanned_at))) ||
        hasScanned(patrol.shiftId, since, until, checkpoint.id)
      )
    })
  }

  /** Beside a colleague who walks all rounds, nobody would notice. Once that one has left, missed rounds tell of it. */
  function tellOfIdleness() {
    const since = findLastWork(patrol)
    const now = readTime()
    if (hasJustOpened(now)) return
    const minutes = Math.floor((now - since) / MINUTE_MS)
    // Whoever takes turns with a colleague walks every second round.
    const cadences = site.checkpoints.map(
      ({ requiredCadenceMin = 0 }) => 2 * requiredCadenceMin + MISSED_SCAN_OVERDUE_MIN,
    )
    const limit = Math.max(TELL_AGAIN_MINUTES, ...cadences)
    if (minutes < limit || Math.max(0, ...(colleagueScans.current?.values() ?? [])) <= since) return
    if (!site.checkpoints.every((checkpoint) => isWithinCadence(addVisits(checkpoint), shiftStartTime, now))) return
    const turn = `idle ${since} ${Math.floor(minutes / limit)}`
    const idleness = `${user.name} has recorded nothing for ${minutes} minutes at ${site.name}. A colleague has scanned the checkpoints.`
    void tellAdministrators(turn, idleness, {}, (until) => hasScanned(patrol.shiftId, since, until))
  }

  /** Once for each `matter`, on whichever device and however often the app is started. */
  async function tellAdministrators(
    matter: string,
    details: string,
    metadata: object,
    wasThere: (until: number) => Promise<boolean>,
  ) {
    const { id: officerId, organizationId } = user
    if (!organizationId || toldMatters.current.has(matter)) return
    toldMatters.current.add(matter)
    const type = AdminAlertType.MISSED_SCAN
    const alert = {
      id: await createStableId(type, patrol.shiftId, matter),
      type,
      details,
      officerId,
      organizationId,
      metadata: { siteId: site.id, siteName: site.name, ...metadata },
    }
    // The officer may have gone on with another phone while this one had no network, or have ended the watch there. A scan
    // after this moment is a late one.
    const until = readTime()
    const hasEnded = async () => ((await fetchShiftEnd(patrol.shiftId, officerId))?.time ?? until) < until
    await raiseAlertSurely(alert, async () => (await hasEnded()) || wasThere(until))
  }

  function describe({ id: checkpointId, name: checkpointName }: Checkpoint, escalation: CheckpointEscalation) {
    const { minutesOverdue, cadenceMinutes: requiredCadenceMin } = escalation
    return { checkpointId, checkpointName, minutesOverdue, requiredCadenceMin, shiftStartTime }
  }

  function reportSkipped({ id = 'unknown' }: Partial<Checkpoint>) {
    if (!skippedIds.current.has(id)) logger.warn('Skipping checkpoint with invalid metadata', site.id, id)
    skippedIds.current.add(id)
  }

  // biome-ignore lint/correctness/useExhaustiveDependencies: a scan by anybody, on any device, changes one of these.
  useEffect(() => {
    if (isPaused) return
    let isOn = true
    async function check() {
      if (hasNews()) {
        asking.current ??= askForColleagueScans()
          .then(
            () => {
              hasLine.current = true
            },
            (error) => {
              hasLine.current = false
              logger.warn("Colleagues' scans could not be read:", error)
            },
          )
          .finally(() => {
            asking.current = undefined
          })
        await asking.current
      }
      if (isOn) warn()
    }
    void check()
    const timer = setInterval(check, CHECKPOINT_CHECK_INTERVAL_MS)
    return () => {
      isOn = false
      clearInterval(timer)
    }
  }, [user.id, site, shiftStartTime, logs, isTimelineComplete, patrol.isHere, isPaused])

  // biome-ignore lint/correctness/useExhaustiveDependencies: a pause takes the reminder back, too.
  useEffect(() => () => planCheckpointReminder(), [isPaused])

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

/** What the phone notes by itself is none. */
function findLastWork({ logs, shiftStartTime }: MonitoredPatrol): number {
  const work = logs.findLast(({ type, metadata }) => type !== LogEntryType.SYSTEM || metadata?.isManualCheckIn)
  return Math.max(work?.timestamp ?? 0, shiftStartTime)
}

/** Whoever reads of one checkpoint alone must know whether the officer walks any round. */
function describeIdleness({ logs, site, shiftStartTime }: MonitoredPatrol, { cadenceMinutes }: CheckpointEscalation) {
  const scan = logs.findLast(({ type, timestamp }) => type === LogEntryType.SCAN && timestamp >= shiftStartTime)
  const minutes = Math.floor((readTime() - (scan?.timestamp ?? shiftStartTime)) / MINUTE_MS)
  return site.checkpoints.length > 1 && minutes >= cadenceMinutes + MISSED_SCAN_OVERDUE_MIN
    ? ` The officer has scanned none for ${minutes} minutes.`
    : ''
}

/** As many as a locked phone has room for. */
function listNames(overdue: OverdueCheckpoint[]): string {
  const names = overdue.slice(0, MAX_NAMES).map(({ checkpoint }) => checkpoint.name)
  const restCount = overdue.length - names.length
  return restCount > 0 ? `${names.join(', ')} and ${restCount} more` : names.join(', ')
}
