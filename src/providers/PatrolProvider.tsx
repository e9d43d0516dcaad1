import { createContext, type ReactNode, useContext, useEffect, useMemo, useState, useSyncExternalStore } from 'react'
import { MINUTE_MS } from '../config/constants'
import { createLogger } from '../config/logger'
import { STORAGE_KEYS } from '../config/storageKeys'
import { watchTable } from '../services/backend/tableChanges'
import { ACTIVE_STATUSES, type GuardStatus } from '../types/guard'
import type { PatrolContextValue, ShiftEnd } from '../types/patrol'
import type { Site } from '../types/site'
import { readFailureMessage } from '../utils/describeFailure'
import { isAdministrator } from '../utils/roles'
import { useAuth } from './AuthProvider'
import { useData } from './DataProvider'
import { useNavigation } from './NavigationProvider'
import { type PatrolState, PatrolStore, type PatrolSurroundings } from './patrol/patrolStore'
import { useToast } from './ToastProvider'

const logger = createLogger('PatrolContext')

const END_CHECK_INTERVAL_MS = MINUTE_MS

const loadOperations = () => import('./patrol/patrolOperations')
const loadStart = () => import('./patrol/startPatrol')

export const PatrolContext = createContext<PatrolContextValue | null>(null)

/** Owns the officer's one patrol, from its start to the closed shift. */
export function PatrolProvider({ children }: { children: ReactNode }) {
  const surroundings = useSurroundings()
  const [store] = useState(() => new PatrolStore(surroundings))
  const state = useSyncExternalStore(store.subscribe, store.getState)
  const operations = useMemo(() => createOperations(store), [store])

  useEffect(() => {
    store.surroundings = surroundings
  })
  useUserChange(store, surroundings.user?.id)
  useReturnToPatrol(store)
  useOtherWindows(store)
  useRestore(store, surroundings, state)
  useSiteUpdates(store, state.activeSite)
  useEarlyStartCode()

  const value = useMemo(() => ({ ...state, ...operations }), [state, operations])
  return <PatrolContext value={value}>{children}</PatrolContext>
}

export function usePatrol(): PatrolContextValue {
  const value = useContext(PatrolContext)
  if (!value) throw new Error('usePatrol must be used within a PatrolProvider')
  return value
}

/** Comes while the officer chooses a site and reads: the network may be gone at the tap. */
function useEarlyStartCode(): void {
  const { guardViewMode } = useNavigation()
  useEffect(() => {
    if (guardViewMode === 'PATROL_SETUP') loadStart().catch(() => logger.info('The code of the start comes later'))
  }, [guardViewMode])
}

function useSurroundings(): PatrolSurroundings {
  const { currentUser: user, dbConnected } = useAuth()
  const { refreshData, setUsers } = useData()
  const { setGuardViewMode, setAdminViewMode } = useNavigation()
  return { user, dbConnected, refreshData, setUsers, setGuardViewMode, setAdminViewMode, toast: useToast() }
}

function createOperations(store: PatrolStore) {
  return {
    async startPatrol(...request) {
      if (!store.surroundings.user) return false
      if (store.getState().isStartingPatrol) {
        logger.warn('Patrol start already in progress, ignoring duplicate request')
        return false
      }
      store.set({ isStartingPatrol: true })
      try {
        const { startPatrol } = await loadStart()
        return await startPatrol(store, ...request)
      } catch (error) {
        logger.error('Error starting patrol:', error)
        const text = readFailureMessage(error, 'An unexpected error occurred. Please try again.')
        store.surroundings.toast.error('Patrol Start Failed', text)
        return false
      } finally {
        store.set({ isStartingPatrol: false })
      }
    },
    endShift(end) {
      store.ending ??= endOnce(store, end)
      return store.ending
    },
    restoreSession: async () => (await loadOperations()).restoreSession(store),
    takeUpPatrol(shiftId) {
      // The assistant may comment on something after the watch has ended.
      if (store.getState().shiftId === shiftId) store.set({ isHere: true })
    },
    clearPatrolSession: (options) =>
      void loadOperations().then(({ clearPatrolSession }) => clearPatrolSession(store, options)),
    setWriting(isWriting) {
      store.writingSince = isWriting ? Date.now() : 0
    },
    persistCheckpointLastScanned: store.persistCheckpointLastScanned,
    closeSiteNews: store.closeSiteNews,
  } satisfies Partial<PatrolContextValue>
}

async function endOnce(store: PatrolStore, end?: ShiftEnd): Promise<boolean> {
  store.set({ isEndingShift: true })
  try {
    const { endShift } = await import('./patrol/endShift')
    return await endShift(store, end)
  } catch (error) {
    logger.error('Error ending shift:', error)
    store.surroundings.toast.error('Failed to End Shift', 'An unexpected error occurred. Please try again.')
    return false
  } finally {
    store.ending = null
    store.set({ isEndingShift: false })
  }
}

/** A patrol belongs to one person: nobody else on this device sees it. */
function useUserChange(store: PatrolStore, userId: string | undefined): void {
  useEffect(() => {
    const isReplaced = store.userId !== undefined && store.userId !== userId
    store.userId = userId
    if (!isReplaced) return
    if (store.getState().activeSite) logger.info('Auth cleared, dropping the patrol on this device')
    store.restoring = null
    store.forget({ isSessionRestored: false })
    void import('../services/device/backgroundRunner').then((runner) => runner.syncBackgroundActiveShift())
  }, [store, userId])
}

/** A reload leads back to the running patrol at once, also where no network confirms it. */
function useReturnToPatrol(store: PatrolStore): void {
  useEffect(() => {
    if (store.getState().activeSite) store.surroundings.setGuardViewMode('ACTIVE_PATROL')
  }, [store])
}

function useOtherWindows(store: PatrolStore): void {
  useEffect(() => {
    function hearOtherWindow({ key, newValue }: StorageEvent) {
      store.followOtherWindow()
      // The watch has ended there, perhaps without a network: the backend cannot tell this window yet.
      if (key === STORAGE_KEYS.SHIFT_ID && !newValue) void restore(store)
    }
    window.addEventListener('storage', hearOtherWindow)
    document.addEventListener('visibilitychange', store.followOtherWindow)
    return () => {
      window.removeEventListener('storage', hearOtherWindow)
      document.removeEventListener('visibilitychange', store.followOtherWindow)
    }
  }, [store])
}

function useRestore(store: PatrolStore, { user, dbConnected }: PatrolSurroundings, state: PatrolState): void {
  const userId = user?.id
  const organizationId = user?.organizationId
  const isOnPatrol = state.activeSite !== null && state.shiftStartTime !== null
  // An open office offers no second patrol to whoever has begun one on the phone.
  const isAtDesk = user !== null && isAdministrator(user)

  // biome-ignore lint/correctness/useExhaustiveDependencies: another agency has other patrols.
  useEffect(() => {
    if (userId && dbConnected) void restore(store)
  }, [store, userId, organizationId, dbConnected])

  useEffect(() => {
    if (!userId || !dbConnected) return
    return watchTable<{ status: GuardStatus }>({
      channelName: `guard-session-sync:${userId}`,
      table: 'guards',
      filter: `user_id=eq.${userId}`,
      onChange(change) {
        if (!change) void restore(store)
        else if (change.eventType === 'UPDATE' && !ACTIVE_STATUSES.includes(change.new.status))
          void followRemoteEnd(store)
        else if (isAtDesk && !store.getState().activeSite && !store.getState().isStartingPatrol) void restore(store)
      },
      onStatus: (status) => logger.debug('Patrol channel:', status),
    })
  }, [store, userId, dbConnected, isAtDesk])

  useEffect(() => {
    if (!userId || !dbConnected || !isOnPatrol) return
    const listeners = new AbortController()
    const onReturn = () => {
      if (document.visibilityState === 'visible') void restore(store)
    }
    window.addEventListener('focus', onReturn, { signal: listeners.signal })
    document.addEventListener('visibilitychange', onReturn, { signal: listeners.signal })
    // Live messages get lost: before the subscription stands, or when the check that follows one fails. Whoever takes
    // the phone out of the pocket has it checked by that.
    const checkWhileSeen = () => document.visibilityState === 'visible' && void findRemoteEnd(store)
    const timer = setInterval(checkWhileSeen, END_CHECK_INTERVAL_MS)
    return () => {
      listeners.abort()
      clearInterval(timer)
    }
  }, [store, userId, dbConnected, isOnPatrol])
}

/** The list tells that the site has changed, but an officer's has no checkpoints. */
function useSiteUpdates(store: PatrolStore, site: Site | null): void {
  const siteId = site?.id
  const listedAt = useData().sites.find(({ id }) => id === siteId)?.updatedAt
  const changedAt = listedAt && String(site?.updatedAt) < listedAt ? listedAt : undefined
  useEffect(() => {
    if (siteId && changedAt) void loadOperations().then(({ followSite }) => followSite(store, siteId))
  }, [store, siteId, changedAt])
}

async function restore(store: PatrolStore): Promise<void> {
  const { restoreSession } = await loadOperations()
  await restoreSession(store)
}

async function followRemoteEnd(store: PatrolStore): Promise<void> {
  const operations = await loadOperations()
  await operations.followRemoteEnd(store)
}

async function findRemoteEnd(store: PatrolStore): Promise<void> {
  const operations = await loadOperations()
  await operations.findRemoteEnd(store)
}
