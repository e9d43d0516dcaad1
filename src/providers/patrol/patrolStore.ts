import { MINUTE_MS } from '../../config/constants'
import { createLogger } from '../../config/logger'
import { STORAGE_KEYS } from '../../config/storageKeys'
import type { PatrolContextValue } from '../../types/patrol'
import type { Site } from '../../types/site'
import type { User } from '../../types/user'
import { readTime } from '../../utils/clock'
import type { DataContextValue } from '../DataProvider'
import type { NavigationContextValue } from '../NavigationProvider'
import type { ToastContextValue } from '../ToastProvider'

const logger = createLogger('PatrolContext')

const EARLIEST_START = Date.UTC(2020)

export type PatrolState = Pick<
  PatrolContextValue,
  'activeSite' | 'shiftStartTime' | 'shiftId' | 'isHere' | 'isStartingPatrol' | 'isEndingShift' | 'isSessionRestored'
>

/** What the patrol needs of the providers above it, as it is at the moment. */
export interface PatrolSurroundings
  extends Pick<DataContextValue, 'refreshData' | 'setUsers'>,
    Pick<NavigationContextValue, 'setGuardViewMode' | 'setAdminViewMode'> {
  user: User | null
  dbConnected: boolean
  toast: ToastContextValue
}

const NO_PATROL = { activeSite: null, shiftStartTime: null, shiftId: null, isHere: false }

/** The one patrol of this device, which outlives reloads in local storage. */
export class PatrolStore {
  /** The end of the shift while it is under way, so that a second call shares it. */
  ending: Promise<boolean> | null = null
  /** Rises with every start and end: what was read of the backend before is out of date. */
  turns = 0
  /** The check with the backend while it is under way; one from before a sign-out tells the next sign-in nothing. */
  restoring: Promise<void> | null = null
  /** Whose patrol this is. */
  userId: string | undefined
  /** When the officer opened the sheet in which something is being written down; 0 while none is open. */
  writingSince = 0
  /** Whether the officer knows that the patrol could not be checked. */
  isCheckFailureTold = false
  /** Alerts by mail lead to a person, a report or an incident. Whoever follows one on patrol wants to see that. */
  readonly isOpenedByLink = /^\/dashboard\/.|[?&]incident=/.test(window.location.pathname + window.location.search)
  /** The toast that tells of a patrol ended or begun elsewhere: over the next one it would seem to be about that. */
  elsewhereToastId = ''
  surroundings: PatrolSurroundings
  private state: PatrolState
  private readonly listeners = new Set<() => void>()

  constructor(surroundings: PatrolSurroundings) {
    this.surroundings = surroundings
    this.state = {
      ...readStoredPatrol(),
      isStartingPatrol: false,
      isEndingShift: false,
      isSessionRestored: false,
    }
  }

  getState = (): PatrolState => this.state

  subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener)
    return () => this.listeners.delete(listener)
  }

  set(changes: Partial<PatrolState>): void {
    const before = this.state
    this.state = { ...before, ...changes }
    const { activeSite, shiftStartTime, shiftId, isHere } = this.state
    if (isHere && !before.isHere && shiftId === before.shiftId) this.tellTakeover()
    if (shiftId && shiftId !== before.shiftId) this.surroundings.toast.removeToast(this.elsewhereToastId)
    if (activeSite !== before.activeSite) keep(STORAGE_KEYS.ACTIVE_SITE, activeSite && JSON.stringify(activeSite))
    if (shiftStartTime !== before.shiftStartTime)
      keep(STORAGE_KEYS.START_TIME, shiftStartTime ? String(shiftStartTime) : null)
    // Stays: whoever signs out and in again goes on with the same phone.
    if (isHere && shiftId && !(before.isHere && shiftId === before.shiftId))
      keepPatrolHere(this.surroundings.user?.id, shiftId)
    if (shiftId !== before.shiftId) keep(STORAGE_KEYS.SHIFT_ID, shiftId)
    for (const listener of this.listeners) listener()
  }

  /** Only its officer knows what a phone keeps that has died without a network. */
  private tellTakeover(): void {
    this.surroundings.toast.addToast({
      type: 'warning',
      title: 'Another Phone Was on This Patrol',
      message: 'What it could not send is missing here. Record again what is urgent.',
      duration: 15_000,
    })
  }

  /** Drops the patrol; what is left of it on the device is for the caller to remove. */
  forget(changes: Partial<PatrolState> = {}): void {
    this.turns++
    this.set({ ...NO_PATROL, ...changes })
  }

  /**
   * The officer may have gone on to the next site in another window while this one slept: what is recorded here from now on
   * belongs there, and help must not be sent to the last one.
   */
  followOtherWindow = (): void => {
    const { shiftId, isStartingPatrol } = this.state
    const userId = this.surroundings.user?.id
    if (!userId || isStartingPatrol || this.ending) return
    const currentId = findPatrolHere(userId)
    if (currentId === shiftId || currentId !== localStorage.getItem(STORAGE_KEYS.SHIFT_ID)) return
    const patrol = readStoredPatrol()
    if (!patrol.shiftId) return
    this.turns++
    this.set(patrol)
  }

  persistCheckpointLastScanned = (siteId: string, checkpointId: string, scannedAt: number): void => {
    const { activeSite } = this.state
    if (activeSite?.id !== siteId) return
    const checkpoints = activeSite.checkpoints.map((checkpoint) =>
      checkpoint.id === checkpointId ? { ...checkpoint, lastScanned: scannedAt } : checkpoint,
    )
    this.set({ activeSite: { ...activeSite, checkpoints }, isHere: true })
  }

  closeSiteNews = (): void => {
    const { activeSite } = this.state
    this.set({ activeSite: activeSite && { ...activeSite, news: undefined } })
  }
}

/** The last patrol of each person who shares this device, as "person:shift", unless it is known to have ended. */
function readPatrolsHere(): string[] {
  return localStorage.getItem(STORAGE_KEYS.PATROL_HERE)?.split(' ') ?? []
}

/** It stays after the sign-out: enough to tell colleagues apart, not to find out who they are. */
const markOf = (userId = '') => `${userId.slice(-8)}:`

/** Null once it has ended. */
export function keepPatrolHere(userId: string | undefined, shiftId: string | null): void {
  const others = readPatrolsHere().filter((patrol) => !patrol.startsWith(markOf(userId)))
  keep(STORAGE_KEYS.PATROL_HERE, (shiftId ? [...others, markOf(userId) + shiftId] : others).join(' '))
}

export function findPatrolHere(userId: string): string | null {
  return (
    readPatrolsHere()
      .find((patrol) => patrol.startsWith(markOf(userId)))
      ?.split(':')[1] ?? null
  )
}

export function isPatrolHere(shiftId: string | null): boolean {
  return shiftId !== null && readPatrolsHere().some((patrol) => patrol.endsWith(shiftId))
}

/** What is incomplete is for the backend to tell. */
function readStoredPatrol(): Pick<PatrolState, keyof typeof NO_PATROL> {
  const [activeSite, shiftStartTime, shiftId] = [
    readSite(),
    readStartTime(),
    localStorage.getItem(STORAGE_KEYS.SHIFT_ID),
  ]
  return activeSite && shiftStartTime && shiftId
    ? { activeSite, shiftStartTime, shiftId, isHere: isPatrolHere(shiftId) }
    : NO_PATROL
}

function readSite(): Site | null {
  const text = localStorage.getItem(STORAGE_KEYS.ACTIVE_SITE)
  if (text === null) return null
  try {
    const site = JSON.parse(text)
    if (typeof site?.id === 'string' && typeof site.name === 'string')
      return { ...site, checkpoints: site.checkpoints ?? [] }
  } catch {}
  logger.warn('Removed an unreadable stored site')
  keep(STORAGE_KEYS.ACTIVE_SITE, null)
  return null
}

function readStartTime(): number | null {
  const text = localStorage.getItem(STORAGE_KEYS.START_TIME)
  if (text === null) return null
  const time = Number.parseInt(text, 10)
  if (time >= EARLIEST_START && time <= readTime() + MINUTE_MS) return time
  keep(STORAGE_KEYS.START_TIME, null)
  return null
}

/** Without room on the device the patrol goes on; after a reload the backend tells of it. */
function keep(key: string, value: string | null): void {
  try {
    if (value) localStorage.setItem(key, value)
    else localStorage.removeItem(key)
  } catch (error) {
    logger.warn(`Failed to store ${key}:`, error)
  }
}
