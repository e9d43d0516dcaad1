import { useEffect, useEffectEvent, useRef, useState } from 'react'
import { createLogger } from '../../../config/logger'
import { useAuth } from '../../../providers/AuthProvider'
import { useToast } from '../../../providers/ToastProvider'
import { generateShiftReport } from '../../../services/geminiService'
import { ShiftReportSavedLocallyError, saveShiftReport } from '../../../services/reportService'
import {
  clearHandoffDraft,
  EMPTY_HANDOFF_DRAFT,
  HANDOFF_BROADCAST,
  type HandoffDraft,
  handoffDraftKey,
  readHandoffDraft,
  saveHandoffDraft,
} from '../../../services/reports/handoffDraftStore'
import { holdShiftReport } from '../../../services/reports/pendingShiftReports'
import {
  clearRememberedAcknowledgedHandoffLink,
  getRememberedAcknowledgedHandoffLink,
} from '../../../services/shiftHandoffService'
import { type LogEntry, LogEntryType } from '../../../types/log'
import type { MapGuard } from '../../../types/maps'
import type { ShiftEnd } from '../../../types/patrol'
import type { SaveShiftReportParams } from '../../../types/shiftReport'
import type { Checkpoint, GeoPoint } from '../../../types/site'
import { readTime } from '../../../utils/clock'
import { getErrorMessage } from '../../../utils/errors'
import { findLongPause } from '../../../utils/forgottenWatch'
import { buildEndShiftFallbackReport, computeShiftFigures, type ShiftFigures } from '../../../utils/reports/endOfShift'
import { isLocalReport } from '../../../utils/reports/isLocalReport'
import { addColleagueScans } from '../../../utils/reports/shiftFacts'
import { withTimeout } from '../../../utils/withTimeout'
import { useFreshFix } from '../useFreshFix'
import { findLateEnd, reportOffSiteEnd } from './reportOffSiteEnd'
import { useColleagueScans } from './useColleagueScans'
import { useMissingEntries } from './useMissingEntries'
import { useShiftPath } from './useShiftPath'
import { useShiftReportText } from './useShiftReportText'
import { useStatedEnd } from './useStatedEnd'

const logger = createLogger('EndShiftSheet')

const NOTES_PATIENCE_MS = 20_000
const UNWRITTEN_NOTE =
  'What you dictated is not written down yet. Close this and tap "Retry", or confirm once more: it then joins the report as soon as this phone has a good line.'

const REPORTED_TYPES: LogEntryType[] = [
  LogEntryType.SCAN,
  LogEntryType.INCIDENT,
  LogEntryType.OBSERVATION,
  LogEntryType.IMAGE,
]

export interface OpenEndShiftSheetProps {
  onClose: () => void
  /** False: the shift is still open. */
  onConfirmEndShift: (end: ShiftEnd) => Promise<unknown>
  /** Ends the walk that is under way, if there is one. */
  endWalk?: (endTime: number) => Promise<void>
  /** Ends a dictation; false when what was said can't be written down now, and would be lost. */
  finishNotes?: () => Promise<boolean>
  guard: MapGuard
  /** The shift's timeline, oldest first. */
  logs: LogEntry[]
  /** False while the phone may lack older entries. */
  isTimelineComplete?: boolean
  /** Resolves when these are there, or could not be read. */
  loadTimeline?: () => Promise<void>
  /** The last sign of an officer who went home without ending the watch (ms). */
  forgottenSince?: number | null
  checkpoints: Checkpoint[]
  /** Milliseconds. */
  shiftStartTime: number
  shiftId: string
  siteId: string
  siteName: string
  siteAddress?: string
  clientName?: string
  /** The site's. */
  timezone?: string
  /** The path as far as the device knows it. */
  locationPings?: GeoPoint[]
  /** Who may receive the handoff notes alone. */
  otherOfficersOnSite: { id: string; name: string }[]
  siteLocation?: { lat: number; lng: number }
  /** Metres. */
  geofenceRadius?: number
}

/** Closes the shift: first its report, then the shift itself. */
export function useEndShift(given: OpenEndShiftSheetProps) {
  const { isTimelineComplete = true, loadTimeline = async () => {}, forgottenSince = null } = given
  const { fix } = useFreshFix()
  // Where the officer is today says nothing of where a forgotten watch ended.
  const guard = { ...given.guard, currentLocation: (forgottenSince === null && fix) || undefined }
  const colleagueScans = useColleagueScans(given.shiftId)
  const { logs, shiftStartTime, shiftId, siteId, siteName } = given
  const organizationId = useAuth().currentUser?.organizationId
  const toast = useToast()
  const draftKey = handoffDraftKey(guard.id, siteId, shiftId)
  const [handoff, setHandoff] = useHandoffDraft(draftKey)
  /** The time of the tap on "Confirm", or the one that the officer has stated. */
  const [confirmedEnd, setConfirmedEnd] = useState<number | null>(null)
  const [failure, setFailure] = useState<string | null>(null)
  const { isReading, waitForEntries } = useMissingEntries(isTimelineComplete, loadTimeline)
  const path = useShiftPath(shiftId, given.locationPings ?? guard.path ?? [])
  // The officer may have worked with another phone.
  const lastSign = forgottenSince && Math.max(forgottenSince, path.at(-1)?.timestamp ?? 0)
  const statedEnd = useStatedEnd(shiftStartTime, lastSign)
  const pausedSince =
    forgottenSince === null
      ? findLongPause({ shiftStartTime, logs, path, checkpoints: given.checkpoints }, readTime())
      : null
  const endTime = confirmedEnd ?? statedEnd.time ?? readTime()
  const pings = path.filter(({ timestamp }) => timestamp <= endTime)
  // Until its end is stated, the shift goes on: whoever came since has not shared it.
  const sharedScans = colleagueScans.filter(({ scanned_at }) => Date.parse(scanned_at) <= endTime)
  const checkpoints = addColleagueScans(given.checkpoints, sharedScans)
  const shift = { ...given, guard, checkpoints }
  const buildFallback = () => buildEndShiftFallbackReport(guard.name, siteName, shiftStartTime, logs, pings.length)
  const report = useShiftReportText({
    contents: `${describeContents(logs, statedEnd.time ?? 0)}\n${colleagueScans.length}`,
    isReady: !isReading,
    generate: () =>
      // With its times, or the text would take the last entry for the end of the shift.
      generateShiftReport(logs, guard.name, guard.id, shiftId, siteId, checkpoints, pings, shiftStartTime, endTime),
    buildFallback,
  })
  const figures = computeShiftFigures({ ...shift, pings, currentLocation: guard.currentLocation }, endTime)

  const describeShift = (at: number, summary: string): SaveShiftReportParams => ({
    ...buildReportRecord(shift, figures, handoff),
    // Whoever says when the watch ended may be at home by now.
    ...(statedEnd.time !== null && {
      ...{ endLocation: undefined, distanceFromSiteAtEnd: undefined, endLocationVerified: undefined },
    }),
    shiftEndTime: at,
    isEndStated: statedEnd.time !== null,
    organizationId: guard.organizationId ?? organizationId,
    summary,
    locationPings: pings,
    handoffFromReportId: getRememberedAcknowledgedHandoffLink(guard.id, siteId),
  })

  // With the position that may have come while the text was written.
  const endShift = useEffectEvent(async (at: number, summary: string): Promise<string | null> => {
    let backupReason: ShiftReportSavedLocallyError['backupReason'] | undefined
    try {
      await saveShiftReport(describeShift(at, summary))
      toast.success(
        'Report Saved',
        isLocalReport(summary)
          ? 'AI report was unavailable, so a local fallback summary was saved.'
          : 'Your shift report has been saved successfully.',
      )
    } catch (error) {
      if (!(error instanceof ShiftReportSavedLocallyError)) {
        const message = getErrorMessage(error, String(error))
        logger.error('Error saving report:', message)
        return `Report save failed: ${message}. Shift will stay open so the report is not lost.`
      }
      backupReason = error.backupReason
      toast.warning('Report Saved Locally', error.message)
      if (handoff.notes.trim())
        toast.addToast({
          type: 'warning',
          title: 'Handoff Note Not Sent',
          // Still true when the phone is looked at later.
          message: 'Nobody can read it until this phone has sent it: please tell your relief what it says.',
          duration: 15_000,
        })
    }
    const tellPlace = (end = shift, found = figures) => reportOffSiteEnd(end, found, organizationId, statedEnd.time)
    if (figures.endLocation.status !== 'unknown' || forgottenSince !== null) void tellPlace()
    else
      void findLateEnd(shift, figures).then(
        ([end, found]) => tellPlace(end, found),
        (error) => logger.warn('Nobody knows where the watch ended:', error),
      )
    if ((await shift.onConfirmEndShift({ at, isReportWaiting: backupReason === 'network' })) === false) {
      return backupReason
        ? 'The report is saved locally, but the shift is still open because shift-end confirmation did not complete.'
        : 'The report was saved, but shift-end confirmation did not complete. Please try again.'
    }
    clearHandoffDraft(draftKey)
    if (getRememberedAcknowledgedHandoffLink(guard.id, siteId)) clearRememberedAcknowledgedHandoffLink(guard.id, siteId)
    return null
  })

  const holding = useRef(Promise.resolve(() => {}))

  function confirm(): void {
    const at = statedEnd.time ?? readTime()
    holding.current = holdShiftReport(describeShift(at, buildFallback()))
    setConfirmedEnd(at)
    setFailure(null)
    void waitForEntries()
  }

  const { finishNotes = async () => true } = given
  const beginToWriteNotes = useEffectEvent(finishNotes)
  useEffect(() => void beginToWriteNotes(), [])
  const isDelayAccepted = useRef(false)

  // With the notes that were written down meanwhile.
  const tellAndEnd = useEffectEvent(async (at: number) => {
    const summary = await report.getTextSoon()
    await shift.endWalk?.(at)
    return endShift(at, summary)
  })

  const finish = useEffectEvent(async (at: number) => {
    try {
      const areNotesWritten = () => withTimeout(finishNotes(), NOTES_PATIENCE_MS).catch(() => false)
      if (!isDelayAccepted.current && !(await areNotesWritten())) {
        isDelayAccepted.current = true
        return setFailure(UNWRITTEN_NOTE)
      }
      setFailure(await tellAndEnd(at))
    } finally {
      const release = await holding.current
      release()
      setConfirmedEnd(null)
    }
  })
  // Not by `confirm` itself: what it waits for changes the report.
  useEffect(() => {
    if (confirmedEnd !== null && !isReading) void finish(confirmedEnd)
  }, [confirmedEnd, isReading])

  return {
    ...{ figures, pings, reportText: report.text, handoff, setHandoff, isReading, failure, confirm },
    ...{ statedEnd, pausedSince },
    isSaving: confirmedEnd !== null,
  }
}

/** What an officer has recorded, as the report tells it. */
function describeContents(logs: LogEntry[], endTime: number): string {
  const told = logs.filter(({ type }) => REPORTED_TYPES.includes(type))
  return [endTime, ...told.map(({ id, content }) => `${id} ${content}`)].join('\n')
}

/** The notes outlive the sheet, the app, and an end that did not complete. */
function useHandoffDraft(key: string) {
  const [draft, setDraft] = useState(() => readHandoffDraft(key) ?? EMPTY_HANDOFF_DRAFT)
  function change(changes: Partial<HandoffDraft>) {
    const next = { ...draft, ...changes }
    setDraft(next)
    saveHandoffDraft(key, next)
  }
  return [draft, change] as const
}

function buildReportRecord(
  shift: OpenEndShiftSheetProps,
  figures: ShiftFigures,
  { notes, selectedOfficer }: HandoffDraft,
): Omit<SaveShiftReportParams, 'summary'> {
  const { guard, shiftId, siteId, siteName, siteAddress, clientName, logs, checkpoints, siteLocation } = shift
  const { endLocation, incidents } = figures
  const isBroadcast = !selectedOfficer || selectedOfficer === HANDOFF_BROADCAST
  const isLocated = endLocation.status !== 'unknown'
  return {
    shiftId,
    guardId: guard.id,
    guardName: guard.name,
    siteId,
    siteName: siteName || guard.assignedRoute,
    siteAddress,
    clientName,
    durationHours: Number(figures.hours),
    complianceScore: figures.complianceScore,
    status: incidents.length > 0 ? 'INCIDENT_REVIEW' : 'COMPLETED',
    logs,
    checkpoints,
    startVerificationPassed: figures.startVerificationPassed,
    startFallbackEvidence: figures.startFallbackEvidence,
    shiftStartTime: figures.effectiveStartTime,
    endLocationVerified: endLocation.status === 'verified',
    ...(isLocated &&
      siteLocation &&
      guard.currentLocation && {
        distanceFromSiteAtEnd: endLocation.distance,
        endLocation: { lat: guard.currentLocation.lat, lng: guard.currentLocation.lng },
      }),
    handoffNotes: notes.trim() || undefined,
    ...(!isBroadcast && {
      handoffToGuardId: selectedOfficer,
      handoffToGuardName: shift.otherOfficersOnSite.find(({ id }) => id === selectedOfficer)?.name,
    }),
  }
}
