import { Suspense, useEffect } from 'react'
import type { GuardViewState } from '../../controllers/useGuardView'
import { usePatrol } from '../../providers/PatrolProvider'
import { useToast } from '../../providers/ToastProvider'
import type { ShiftEnd } from '../../types/patrol'
import type { IncidentSubmission } from '../../types/patrolEntry'
import type { GeoPoint, Site } from '../../types/site'
import { countOf } from '../../utils/countOf'
import { OpeningState } from '../ui/LoadingState'
import { lazyWithRetryNamed } from '../ui/lazyWithRetry'

const IncidentModal = lazyWithRetryNamed(() => import('../fieldTools/IncidentModal'), 'IncidentModal')
const UnifiedScannerModal = lazyWithRetryNamed(() => import('../fieldTools/UnifiedScannerModal'), 'UnifiedScannerModal')
const CameraModal = lazyWithRetryNamed(() => import('../fieldTools/CameraModal'), 'CameraModal')
const LiveMapModal = lazyWithRetryNamed(() => import('../maps/LiveMapModal'), 'LiveMapModal')
const CheckInModal = lazyWithRetryNamed(() => import('../fieldTools/CheckInModal'), 'CheckInModal')
const TextNoteModal = lazyWithRetryNamed(() => import('../fieldTools/TextNoteModal'), 'TextNoteModal')
const EndShiftSheet = lazyWithRetryNamed(() => import('../fieldTools/EndShiftSheet'), 'EndShiftSheet')

/** As long as this after the page was opened, a weak line has enough to do with the patrol itself. */
const APP_START_MS = 15_000

/** Those without which a watch cannot go on stand first. */
const FIELD_TOOLS = [IncidentModal, EndShiftSheet, TextNoteModal, CheckInModal, CameraModal, UnifiedScannerModal]

interface PatrolDialogsProps {
  view: GuardViewState
  userId: string
  site: Site
  shiftStartTime: number
  shiftId: string
  endShift: (end: ShiftEnd) => Promise<boolean>
  endWalk: (endTime: number) => Promise<void>
}

/** The field tools over the patrol screen, each there only while open. */
export function PatrolDialogs({ view, userId, site, shiftStartTime, shiftId, endShift, endWalk }: PatrolDialogsProps) {
  const { isHere, setWriting } = usePatrol()
  const toast = useToast()
  const { currentLocation, selfGuard, logs, pendingCheckInLocation } = view
  const siteLocation = site.location && { lat: site.location.lat, lng: site.location.lng }

  const isInOtherSheet =
    view.showIncidentModal || view.showCameraModal || view.showTextNoteModal || view.showEndShiftSummary
  // The end of a forgotten watch is asked for by itself, also on a phone that has lain at home all night, or has slept since
  // the office ended it: the question must not outlive that news.
  const isEndAsked = view.showEndShiftSummary && view.forgottenSince !== null
  const isWriting = (isInOtherSheet || view.showCheckInModal) && !isEndAsked
  useEffect(() => {
    setWriting(isWriting)
    return () => setWriting(false)
  }, [isWriting, setWriting])

  useEffect(() => {
    const load = () => void preloadFieldTools()
    const timer = setTimeout(load, APP_START_MS - performance.now())
    // The line may have broken before all of them were here.
    window.addEventListener('online', load)
    return () => {
      clearTimeout(timer)
      window.removeEventListener('online', load)
    }
  }, [])

  async function submitIncident(incident: IncidentSubmission, position: GeoPoint | null) {
    const fate = await view.handleIncidentSubmit(incident, position)
    const { category, severity, photos, waitingFiles = [] } = incident
    if (fate !== 'stored') {
      // Of a severe one, a notice on the screen says more.
      if (severity === 'LOW' || severity === 'MEDIUM')
        toast.info('Incident Saved', 'It is sent as soon as there is a connection.')
      return
    }
    const photoCount = photos.length + waitingFiles.filter((file) => typeof file === 'string').length
    const count = photoCount > 0 ? ` with ${countOf(photoCount, 'photo')}` : ''
    toast.success('Incident Reported', `${category} incident logged${count}.`)
  }

  return (
    <Suspense fallback={<OpeningState />}>
      {view.showIncidentModal && (
        <IncidentModal
          isOpen
          onClose={() => view.setShowIncidentModal(false)}
          onSubmit={submitIncident}
          userId={userId}
          isLoading={view.isIncidentLoading}
          siteLocation={siteLocation}
          siteRadiusMeters={site.geofenceRadius}
          siteName={site.name}
        />
      )}
      {view.showScanner && (
        <UnifiedScannerModal
          isOpen
          onClose={() => view.setShowScanner(false)}
          onScanComplete={view.handleScanComplete}
          checkpoints={site.checkpoints}
        />
      )}
      {view.showCameraModal && (
        <CameraModal
          isOpen
          onClose={() => view.setShowCameraModal(false)}
          onAnalysis={view.handleImageAnalysis}
          onMultiImageAnalysis={view.handleMultiImageAnalysis}
        />
      )}
      {view.showMapModal && (
        <LiveMapModal
          isOpen
          onClose={() => view.setShowMapModal(false)}
          guards={view.mapGuards}
          checkpoints={site.checkpoints}
          center={currentLocation}
          selectedGuardId={view.viewSelectedGuardId ?? userId}
          onGuardSelect={view.setViewSelectedGuardId}
          logs={logs}
          site={site}
          shiftStartTime={shiftStartTime}
        />
      )}
      {/* Its position may come while the officer has begun something else. */}
      {view.showCheckInModal && !isInOtherSheet && !view.showScanner && !view.showMapModal && (
        <CheckInModal
          isOpen
          onClose={() => view.setShowCheckInModal(false)}
          onSubmit={view.handleCheckInSubmit}
          location={pendingCheckInLocation}
          siteName={site.name}
          distanceToSite={pendingCheckInLocation?.distanceToSite}
          offSiteWarning={pendingCheckInLocation?.offSiteWarning}
          siteRadiusMeters={pendingCheckInLocation?.siteRadiusMeters}
        />
      )}
      {view.showTextNoteModal && (
        <TextNoteModal
          isOpen
          onClose={() => view.setShowTextNoteModal(false)}
          onSubmit={view.submitText}
          isProcessing={view.isProcessing}
        />
      )}
      {view.showEndShiftSummary && (
        <EndShiftSheet
          isOpen
          isElsewhere={!isHere}
          onClose={() => view.setShowEndShiftSummary(false)}
          onConfirmEndShift={(end) => endShift({ ...end, watch: { site, shiftStartTime, shiftId } })}
          endWalk={endWalk}
          finishNotes={view.finishNotes}
          guard={selfGuard}
          logs={logs}
          isTimelineComplete={!view.hasMoreDbLogs}
          loadTimeline={view.loadOlderLogs}
          forgottenSince={view.forgottenSince}
          checkpoints={site.checkpoints}
          shiftStartTime={shiftStartTime}
          shiftId={shiftId}
          siteId={site.id}
          siteName={site.name}
          siteAddress={site.address}
          clientName={site.clientName}
          timezone={site.timezone}
          locationPings={selfGuard.path}
          siteLocation={siteLocation}
          geofenceRadius={site.geofenceRadius}
        />
      )}
    </Suspense>
  )
}

/** A phone on its first night keeps no copy of the app yet, and its network may end before a tool is needed. */
async function preloadFieldTools(): Promise<void> {
  for (const tool of FIELD_TOOLS) await tool.preload()
  // Without these no photo would be kept, no code read, and no watch ended.
  await Promise.allSettled([
    import('../../services/patrolMediaService'),
    import('../../utils/imageValidation'),
    import('../../utils/qrReader').then(({ QrReader }) => new QrReader()),
    import('../../providers/patrol/endShift'),
  ])
}
