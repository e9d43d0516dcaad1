import { useState } from 'react'
import { createLogger } from '../../../config/logger'
import { useAuth } from '../../../providers/AuthProvider'
import { useToast } from '../../../providers/ToastProvider'
import { generateShiftReport } from '../../../services/geminiService'
import {
  clearHandoffDraft,
  EMPTY_HANDOFF_DRAFT,
  HANDOFF_BROADCAST,
  type HandoffDraft,
  handoffDraftKey,
  readHandoffDraft,
  saveHandoffDraft,
} from '../../../services/handoffDraftStore'
import { ShiftReportSavedLocallyError, saveShiftReport } from '../../../services/reportService'
import {
  clearRememberedAcknowledgedHandoffLink,
  getRememberedAcknowledgedHandoffLink,
} from '../../../services/shiftHandoffService'
import type { LogEntry } from '../../../types/log'
import type { MapGuard } from '../../../types/maps'
import type { SaveShiftReportParams } from '../../../types/shiftReport'
import type { Checkpoint, GeoPoint } from '../../../types/site'
import { readTime } from '../../../utils/clock'
import { getErrorMessage } from '../../../utils/errors'
import {
  buildEndShiftFallbackReport,
  computeShiftFigures,
  isLocalReport,
  type ShiftFigures,
} from '../../../utils/reports/endOfShift'
import { reportOffSiteEnd } from './reportOffSiteEnd'
import { useShiftPath } from './useShiftPath'
import { useShiftReportText } from './useShiftReportText'

const logger = createLogger('EndShiftSheet')

export interface OpenEndShiftSheetProps {
  onClose: () => void
  /** False: the shift is still open. */
  onConfirmEndShift: () => Promise<unknown>
  guard: MapGuard
  /** The shift's timeline, oldest first. */
  logs: LogEntry[]
  checkpoints: Checkpoint[]
  /** Milliseconds. */
  shiftStartTime: number
  shiftId: string
  siteId: string
  siteName: string
  siteAddress?: string
  clientName?: string
  /** The path as far as the device knows it. */
  locationPings?: GeoPoint[]
  /** Who may receive the handoff notes alone. */
  otherOfficersOnSite: { id: string; name: string }[]
  siteLocation?: { lat: number; lng: number }
  /** Metres. */
  geofenceRadius?: number
}

/** Closes the shift: first its report, then the shift itself. */
export function useEndShift(shift: OpenEndShiftSheetProps) {
  const { guard, logs, checkpoints, shiftStartTime, shiftId, siteId, siteName } = shift
  const organizationId = useAuth().currentUser?.organizationId
  const toast = useToast()
  const draftKey = handoffDraftKey(guard.id, siteId, shiftId)
  const [handoff, setHandoff] = useHandoffDraft(draftKey)
  const [isSaving, setIsSaving] = useState(false)
  const [failure, setFailure] = useState<string | null>(null)
  const pings = useShiftPath(shiftId, shift.locationPings ?? guard.path ?? [])
  const report = useShiftReportText(
    () =>
      // With its times, or the text would take the last entry for the end of the shift.
      generateShiftReport(logs, guard.name, guard.id, shiftId, siteId, checkpoints, pings, shiftStartTime, readTime()),
    () => buildEndShiftFallbackReport(guard.name, siteName, shiftStartTime, logs, pings.length),
  )
  const computeFigures = () => computeShiftFigures({ ...shift, pings, currentLocation: guard.currentLocation })

  async function endShift(): Promise<string | null> {
    const summary = await report.getText()
    const figures = computeFigures()
    const acknowledgedReportId = getRememberedAcknowledgedHandoffLink(guard.id, siteId)
    const record = buildReportRecord(shift, figures, handoff)
    let isOnlyOnDevice = false
    try {
      await saveShiftReport({
        ...record,
        organizationId: guard.organizationId ?? organizationId,
        summary,
        locationPings: pings,
        handoffFromReportId: acknowledgedReportId,
      })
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
      isOnlyOnDevice = true
      toast.warning('Report Saved Locally', error.message)
    }
    void reportOffSiteEnd(shift, figures, organizationId)
    if ((await shift.onConfirmEndShift()) === false) {
      return isOnlyOnDevice
        ? 'The report is saved locally, but the shift is still open because shift-end confirmation did not complete.'
        : 'The report was saved, but shift-end confirmation did not complete. Please try again.'
    }
    clearHandoffDraft(draftKey)
    if (acknowledgedReportId) clearRememberedAcknowledgedHandoffLink(guard.id, siteId)
    return null
  }

  async function confirm(): Promise<void> {
    setIsSaving(true)
    setFailure(null)
    try {
      setFailure(await endShift())
    } finally {
      setIsSaving(false)
    }
  }

  return { figures: computeFigures(), pings, reportText: report.text, handoff, setHandoff, isSaving, failure, confirm }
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
    shiftEndTime: readTime(),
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
