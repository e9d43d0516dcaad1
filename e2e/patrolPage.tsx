/** The patrol's provider and controller without their screens, for tests of what happens to an officer's night. */
import '../src/services/offlineService'
import { useEffect } from 'react'
import { createRoot } from 'react-dom/client'
import { useWalkToggle } from '../src/controllers/patrol/useWalkToggle'
import { useGuardView } from '../src/controllers/useGuardView'
import { AuthProvider, useAuth } from '../src/providers/AuthProvider'
import { DataProvider, useData } from '../src/providers/DataProvider'
import { NavigationProvider } from '../src/providers/NavigationProvider'
import { PatrolProvider, usePatrol } from '../src/providers/PatrolProvider'
import { ToastProvider, useToast } from '../src/providers/ToastProvider'
import { uploadBase64Image } from '../src/services/media/storageUploads'
import { readWaitingMedia } from '../src/services/media/waitingMediaStore'
import { watchWaitingMedia } from '../src/services/media/waitingMediaWatch'
import { offlineService } from '../src/services/offlineService'
import type { Site } from '../src/types/site'
import type { User } from '../src/types/user'

export interface Officer {
  auth: ReturnType<typeof useAuth>
  data: ReturnType<typeof useData>
  patrol: ReturnType<typeof usePatrol>
  toast: ReturnType<typeof useToast>
  /** While a patrol runs. */
  view?: ReturnType<typeof useGuardView>
  walk?: ReturnType<typeof useWalkToggle>
  queue: typeof offlineService
  readWaitingMedia: typeof readWaitingMedia
  upload: typeof uploadBase64Image
}

const officer = { queue: offlineService, readWaitingMedia, upload: uploadBase64Image } as Officer
Object.assign(window, { officer })

function Person() {
  const [auth, data, patrol, toast] = [useAuth(), useData(), usePatrol(), useToast()]
  useEffect(() => {
    Object.assign(officer, { auth, data, patrol, toast })
  })
  const { currentUser } = auth
  const { activeSite, shiftStartTime } = patrol
  if (!currentUser || !activeSite || !shiftStartTime) return <p>Off duty</p>
  return <Patrol user={currentUser} site={activeSite} shiftStartTime={shiftStartTime} />
}

function Patrol({ user, site, shiftStartTime }: { user: User; site: Site; shiftStartTime: number }) {
  const { shiftId } = usePatrol()
  const view = useGuardView(user, site, shiftStartTime)
  const walk = useWalkToggle({ ...view, user, site, shiftStartTime, shiftId })
  useEffect(() => {
    Object.assign(officer, { view, walk })
  })
  useEffect(() => () => void Object.assign(officer, { view: undefined, walk: undefined }), [])
  return (
    <ol>
      {view.logs.map(({ id, content }) => (
        <li key={id}>{content}</li>
      ))}
    </ol>
  )
}

watchWaitingMedia()
const root = document.getElementById('root')
if (root) {
  createRoot(root).render(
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
    </ToastProvider>,
  )
}
