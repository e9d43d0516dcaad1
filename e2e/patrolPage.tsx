/** The patrol screen without the app around it, and its controller at hand, for tests of an officer's night. */
import { useEffect, useState } from 'react'
import { createRoot } from 'react-dom/client'
import { PatrolScreen } from '../src/components/patrol/GuardView'
import { useGuardView } from '../src/controllers/useGuardView'
import { AuthProvider, useAuth } from '../src/providers/AuthProvider'
import { DataProvider, useData } from '../src/providers/DataProvider'
import { NavigationProvider } from '../src/providers/NavigationProvider'
import { PatrolProvider, usePatrol } from '../src/providers/PatrolProvider'
import { ThemeProvider } from '../src/providers/ThemeProvider'
import { ToastProvider, useToast } from '../src/providers/ToastProvider'
import { isSessionRefused } from '../src/services/backend/deviceSession'
import { uploadBase64Image } from '../src/services/media/storageUploads'
import { readWaitingMedia } from '../src/services/media/waitingMediaStore'
import { watchWaitingMedia } from '../src/services/media/waitingMediaWatch'
import { offlineService } from '../src/services/offlineService'
import { fetchSitesById } from '../src/services/siteService'
import type { IncidentSeverity } from '../src/types/log'
import type { Site } from '../src/types/site'
import type { User } from '../src/types/user'
import { wait } from '../src/utils/wait'

export interface Officer {
  auth: ReturnType<typeof useAuth>
  data: ReturnType<typeof useData>
  patrol: ReturnType<typeof usePatrol>
  toast: ReturnType<typeof useToast>
  /** Only while a patrol runs: whoever works without one fails. */
  view: ReturnType<typeof useGuardView>
  queue: typeof offlineService
  readWaitingMedia: typeof readWaitingMedia
  fetchSitesById: typeof fetchSitesById
  isSessionRefused: typeof isSessionRefused
  checkIn: typeof checkIn
  takePhotos: typeof takePhotos
  reportIncident: typeof reportIncident
}

const officer = {
  queue: offlineService,
  readWaitingMedia,
  fetchSitesById,
  isSessionRefused,
  checkIn,
  takePhotos,
  reportIncident,
} as Officer
Object.assign(window, { officer })

async function checkIn(notes: string): Promise<void> {
  await officer.view.handleLocationCheckIn()
  // The form opens with the next drawing, which a busy machine may put off.
  const findFix = () => officer.view.pendingCheckInLocation ?? officer.view.currentLocation
  for (let waits = 0; waits < 100 && (waits === 0 || !findFix()); waits++) await wait(50)
  const fix = findFix()
  if (!fix) throw new Error('No position')
  await officer.view.handleCheckInSubmit(notes, fix)
}

async function takePhotos(note: string, count: number): Promise<void> {
  if (count === 1) await officer.view.handleImageAnalysis(drawPicture(), note)
  else await officer.view.handleMultiImageAnalysis(Array.from({ length: count }, drawPicture), note)
}

/** Resolves to the number of pictures that could be attached: without a network there are none. */
async function reportIncident(description: string, count: number, severity: IncidentSeverity): Promise<number> {
  const userId = officer.auth.currentUser?.id
  const photos: string[] = []
  while (photos.length < count && navigator.onLine) {
    const wantedPath = `${userId}/incidents/${crypto.randomUUID()}.png`
    const { path, error } = await uploadBase64Image('incidents', wantedPath, drawPicture(), userId)
    if (error) break
    photos.push(path)
  }
  const incident = { category: 'FIRE', severity, description, actionTaken: '', photos, videos: [] } as const
  await officer.view.handleIncidentSubmit({ ...incident, photos, videos: [] })
  return photos.length
}

function drawPicture(): string {
  const canvas = document.createElement('canvas')
  canvas.getContext('2d')?.fillText(String(Math.random()), 0, 20)
  return canvas.toDataURL()
}

function Person() {
  const [auth, data, patrol, toast] = [useAuth(), useData(), usePatrol(), useToast()]
  useEffect(() => {
    Object.assign(officer, { auth, data, patrol, toast })
  })
  const { currentUser } = auth
  const { activeSite, shiftStartTime, shiftId } = patrol
  if (!currentUser || !activeSite || !shiftStartTime || !shiftId) return <p>Off duty</p>
  return <Patrol key={shiftId} user={currentUser} site={activeSite} {...{ shiftStartTime, shiftId }} />
}

interface PatrolProps {
  user: User
  site: Site
  shiftStartTime: number
  shiftId: string
}

function Patrol({ user, site, shiftStartTime, shiftId }: PatrolProps) {
  const { updateUser } = useData()
  const { endShift } = usePatrol()
  const view = useGuardView(user, site, shiftStartTime, shiftId)
  const [visit] = useState(() => crypto.randomUUID())
  useEffect(() => {
    Object.assign(officer, { view })
  })
  useEffect(() => () => void Object.assign(officer, { view: undefined }), [])
  return (
    <div data-visit={visit} className="h-dvh">
      <PatrolScreen
        {...{ user, view, shiftStartTime, shiftId, endShift }}
        assignedSite={site}
        onMinimize={() => {}}
        onLogout={async () => {}}
        onUnwrittenNote={() => {}}
        onUpdateUser={updateUser}
        isSuperAdmin={false}
        onEnterSuperAdmin={() => {}}
      />
    </div>
  )
}

// A phone has what its sheets need at hand; this page has no service worker that would.
await Promise.all([
  import('../src/components/fieldTools/CameraModal'),
  import('../src/components/fieldTools/CheckInModal'),
  import('../src/components/fieldTools/EndShiftSheet'),
  import('../src/components/fieldTools/IncidentModal'),
  import('../src/components/fieldTools/TextNoteModal'),
  import('../src/services/offlineService'),
  import('../src/services/patrolMediaService'),
  import('../src/utils/imageValidation'),
])
watchWaitingMedia()
createRoot(document.getElementById('root') as HTMLElement).render(
  <ThemeProvider>
    <ToastProvider>
      <AuthProvider>
        <DataProvider>
          <NavigationProvider>
            <PatrolProvider>
              <Person />
            </PatrolProvider>
          </NavigationProvider>
        </DataProvider>
      </AuthProvider>
    </ToastProvider>
  </ThemeProvider>,
)
