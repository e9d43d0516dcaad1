import { type ComponentProps, memo, Suspense, useContext, useEffect, useEffectEvent, useMemo, useState } from 'react'
import { useShiftExtension } from '../../controllers/patrol/useShiftExtension'
import { useWalkToggle } from '../../controllers/patrol/useWalkToggle'
import { type GuardViewState, useGuardView } from '../../controllers/useGuardView'
import { useNow } from '../../controllers/useNow'
import { useNavigation } from '../../providers/NavigationProvider'
import { usePatrol } from '../../providers/PatrolProvider'
import { ToastPlace } from '../../providers/ToastContainer'
import { readAcknowledgedNotes } from '../../services/shiftHandoffService'
import type { ShiftEnd } from '../../types/patrol'
import type { Site } from '../../types/site'
import type { UpdateUser, User } from '../../types/user'
import { readTime } from '../../utils/clock'
import { findLastPlace } from '../../utils/lastPlace'
import { isAdministrator } from '../../utils/roles'
import { buildShiftSummaryLine } from '../../utils/shiftSummaryLine'
import { Sidebar } from '../shell/Sidebar'
import { ShiftLimitBanner } from '../timeline/ShiftLimitBanner'
import { AnimatePresence } from '../ui/AnimatePresence'
import { OpeningState } from '../ui/LoadingState'
import { lazyWithRetryNamed } from '../ui/lazyWithRetry'
import { ScreenBehind } from '../ui/screenBehind'
import { useSpentTouch } from '../ui/useSpentTouch'
import { CommandBar } from './CommandBar'
import { ConnectivityStrip } from './ConnectivityStrip'
import { ElsewhereBanner } from './ElsewhereBanner'
import { GeofenceToast } from './GeofenceToast'
import { GuardViewHeader } from './GuardViewHeader'
import { OwnCallNotice } from './OwnCallNotice'
import { PatrolDialogs } from './PatrolDialogs'
import { PatrolOverview } from './PatrolOverview'
import { PendingHandoffBanner } from './PendingHandoffBanner'
import { ScanVerifiedOverlay, ScanVerifyingOverlay } from './ScanOverlays'
import { SiteNews } from './SiteNews'
import { UnsentCallNotice } from './UnsentCallNotice'
import { useGeofenceNotice } from './useGeofenceNotice'
import { usePatrolLink } from './usePatrolLink'
import { usePatrolTour } from './usePatrolTour'

const LogFeedOverlay = lazyWithRetryNamed(() => import('../timeline/LogFeedOverlay'), 'LogFeedOverlay')
// Most officers have seen it.
const PatrolTour = lazyWithRetryNamed(() => import('./PatrolTour'), 'PatrolTour')

interface GuardViewProps {
  user: User
  assignedSite: Site
  shiftStartTime: number
  shiftId: string
  endShift: (end: ShiftEnd) => Promise<boolean>
  onMinimize: () => void
  onLogout: () => Promise<void>
  /** What is being dictated goes with this screen. */
  onUnwrittenNote: (hasUnwrittenNote: boolean) => void
  onUpdateUser: UpdateUser
  isSuperAdmin: boolean
  onEnterSuperAdmin: () => void
}

/**
 * What an officer has in one hand all night. Hidden behind the home, it goes on working. Drawn anew for its own news alone:
 * around it, each answer of the backend changes something.
 */
export const GuardView = memo(function GuardView(props: GuardViewProps) {
  const view = useGuardView(props.user, props.assignedSite, props.shiftStartTime, props.shiftId)
  return <PatrolScreen {...props} view={view} />
})

export function PatrolScreen({ view, ...props }: GuardViewProps & { view: GuardViewState }) {
  const { user, assignedSite: site, shiftStartTime, shiftId, endShift, onMinimize, onUnwrittenNote } = props
  const { logs, currentLocation } = view
  const lastPlace = useMemo(() => findLastPlace(logs, currentLocation), [logs, currentLocation])
  useSpentTouch()
  const walk = useWalkToggle({ ...view, currentLocation: lastPlace, user, site, shiftStartTime, shiftId })
  const { shiftLimits, forgottenSince, setShowEndShiftSummary } = view
  const extension = useShiftExtension(user, shiftId, view)
  const { notice, dismissNotice } = useGeofenceNotice(user, site, currentLocation)
  const tour = usePatrolTour(user, shiftId, props.onUpdateUser)
  const menu = usePatrolMenu(user, onMinimize)
  const [isTimelineOpen, setIsTimelineOpen] = useState(false)
  // It stays once it has been opened, with what was being written in it.
  const [hasTimeline, setHasTimeline] = useState(false)

  const isWalking = walk.activePatrol !== null
  const summaryLine = useMemo(
    () => buildShiftSummaryLine(logs, isWalking, walk.formattedPatrolTime),
    [logs, isWalking, walk.formattedPatrolTime],
  )
  const { isRecording, toggleRecording } = view
  useEffect(() => {
    onUnwrittenNote(isRecording)
    return () => onUnwrittenNote(false)
  }, [onUnwrittenNote, isRecording])
  const { guardViewMode } = useNavigation()
  const isBehind = useContext(ScreenBehind) || guardViewMode !== 'ACTIVE_PATROL'
  const endDictation = useEffectEvent(() => void toggleRecording())
  useEffect(() => {
    // Nobody sees there that the microphone is open.
    if (isBehind && isRecording) endDictation()
  }, [isBehind, isRecording])
  useEffect(() => {
    if (!isRecording) return
    // Phones end a page that lies behind a call, and with it what was said.
    const keep = () => document.visibilityState === 'hidden' && endDictation()
    document.addEventListener('visibilitychange', keep)
    return () => document.removeEventListener('visibilitychange', keep)
  }, [isRecording])
  const openEndShift = () => setShowEndShiftSummary(true)
  // Not before the backend has answered: the office may have ended the watch.
  const { isSessionRestored } = usePatrol()
  const isForgotten = forgottenSince !== null && isSessionRestored
  // Whoever writes something down is still at work, and may only lack a relief.
  const isWriting = view.showIncidentModal || view.showCameraModal || view.showTextNoteModal || view.showCheckInModal
  useEffect(() => {
    if (isForgotten && !isWriting) setShowEndShiftSummary(true)
  }, [isForgotten, isWriting, setShowEndShiftSummary])

  return (
    <div className="flex h-full overflow-hidden bg-background">
      <Sidebar
        user={user}
        activeTab="live"
        setActiveTab={menu.open}
        onLogout={props.onLogout}
        isMobileOpen={menu.isOpen}
        onMobileClose={menu.close}
        isSuperAdmin={props.isSuperAdmin}
        onEnterSuperAdmin={props.onEnterSuperAdmin}
        forceGuardMode
      />
      <div className="flex min-w-0 flex-1 flex-col">
        <GuardViewHeader
          user={user}
          assignedSite={site}
          endShift={openEndShift}
          onMenuClick={menu.show}
          onToggleTimeline={() => {
            setHasTimeline(true)
            setIsTimelineOpen(!isTimelineOpen)
          }}
          isTimelineOpen={isTimelineOpen}
          logCount={logs.length}
          onOpenReport={() => view.setShowIncidentModal(true)}
        />
        <div className="relative flex min-h-0 flex-1 flex-col">
          <ElsewhereBanner officerName={user.name} siteName={site.name} onLogout={() => void props.onLogout()} />
          <PendingHandoffBanner guardId={user.id} siteId={site.id} />
          <PatrolLink userId={user.id} gpsSignalLost={view.gpsSignalLost} />
          <UnsentCallNotice />
          <OwnCallNotice userId={user.id} logs={logs} />
          <SiteNews />
          <ShiftLimitBanner
            limits={shiftLimits}
            onRequestExtension={extension.run}
            isExtending={extension.isBusy}
            onEndShift={openEndShift}
          />
          {/* biome-ignore lint/a11y/noNoninteractiveTabindex: the screen must scroll by keyboard too. */}
          <main tabIndex={0} className="min-h-0 flex-1 overflow-y-auto -outline-offset-2">
            {isWalking && (
              <p className="flex items-center justify-center gap-2 border-b bg-success/10 px-4 py-1.5 text-sm font-semibold text-success">
                <span className="size-2 animate-pulse rounded-full bg-success" />
                Active Patrol
                <span className="font-mono">{walk.formattedPatrolTime}</span>
              </p>
            )}
            <CurrentOverview
              {...{ userId: user.id, site, shiftStartTime }}
              aiSummary={summaryLine}
              logs={logs}
              isAiUpdating={view.isProcessing || walk.isProcessingPatrol || view.isIncidentLoading}
              guardLocation={lastPlace}
              onOpenMap={() => view.setShowMapModal(true)}
            />
          </main>
          {hasTimeline && (
            <Suspense fallback={<OpeningState />}>
              <LogFeedOverlay
                logs={logs}
                queuedIds={view.queuedIds}
                user={user}
                shiftStartTime={shiftStartTime}
                assignedSiteName={site.name}
                isOpen={isTimelineOpen}
                onClose={() => setIsTimelineOpen(false)}
                isRecording={view.isRecording}
                currentTranscript={view.statusText}
                onUpdateLog={view.updateLog}
                onDeleteLog={view.deleteLog}
                onLoadOlderLogs={() => void view.loadOlderLogs()}
                hasMoreDbLogs={view.hasMoreDbLogs}
                isLoadingMoreLogs={view.isLoadingMore}
                shiftLimits={shiftLimits}
                onRequestExtension={extension.run}
                onEndShift={openEndShift}
              />
            </Suspense>
          )}
        </div>
        <AnimatePresence>
          {notice && (
            <GeofenceToast
              key={notice.timestamp}
              eventType={notice.eventType}
              siteName={notice.metadata.siteName}
              distance={notice.distanceFromSite}
              timestamp={notice.timestamp}
              onDismiss={dismissNotice}
            />
          )}
        </AnimatePresence>
        <ToastPlace />
        <CommandBar
          isRecording={view.isRecording}
          isProcessing={view.isProcessing}
          isLocked={shiftLimits.isLocked}
          statusText={view.statusText}
          error={view.voiceError}
          unwrittenCount={view.unwrittenCount}
          onRetryNotes={() => void view.retryNotes()}
          onVoiceToggle={() => {
            // Without a network nothing can write down what is said, and the words would be lost.
            if (view.isRecording || navigator.onLine) void view.toggleRecording()
            else view.setShowTextNoteModal(true)
          }}
          onOpenTextNote={() => view.setShowTextNoteModal(true)}
          onOpenCamera={() => view.setShowCameraModal(true)}
          onOpenScanner={() => view.setShowScanner(true)}
          onLocationCheckIn={() => void view.handleLocationCheckIn()}
          onTogglePatrol={() => void walk.toggleWalk()}
          isPatrolActive={isWalking}
        />
      </div>
      {tour.isRunning && (
        <Suspense fallback={null}>
          <PatrolTour run onComplete={tour.complete} />
        </Suspense>
      )}
      <PatrolDialogs
        userId={user.id}
        {...{ view, site, shiftStartTime, shiftId, endShift }}
        endWalk={walk.endWithShift}
      />
      {view.isScanLoading && !view.showScanSuccess && <ScanVerifyingOverlay />}
      {view.showScanSuccess && <ScanVerifiedOverlay name={view.scannedCheckpointName} doubt={view.scanDoubt} />}
    </div>
  )
}

/** With a clock and ages that go on by themselves. */
function CurrentOverview({
  userId,
  shiftStartTime,
  ...props
}: Omit<ComponentProps<typeof PatrolOverview>, 'currentTime' | 'site'> & {
  userId: string
  site: Site
  shiftStartTime: number
}) {
  const currentTime = useNow(undefined, readTime)
  const handoffNotes = readAcknowledgedNotes(userId, props.site.id, shiftStartTime)
  return <PatrolOverview {...props} {...{ currentTime, handoffNotes }} />
}

/** Apart from the screen, which a probe every few seconds must not draw anew. */
function PatrolLink({ userId, gpsSignalLost }: { userId: string; gpsSignalLost: boolean }) {
  return <ConnectivityStrip {...usePatrolLink(userId, gpsSignalLost)} />
}

/** The drawer: what it opens lies on the home, which the address names the tab for. */
function usePatrolMenu(user: User, onMinimize: () => void) {
  const { setAdminViewMode } = useNavigation()
  const [isOpen, setIsOpen] = useState(false)

  return {
    isOpen,
    show: () => setIsOpen(true),
    close: () => setIsOpen(false),
    open(tab: string) {
      setIsOpen(false)
      if (tab !== 'overview') window.location.hash = `/${tab}`
      if (isAdministrator(user) && tab !== 'overview' && tab !== 'profile') setAdminViewMode('DASHBOARD')
      else onMinimize()
    },
  }
}
