import { createLogger } from '../../config/logger'
import { DESERTED_SINCE_KEY, SESSION_ID_KEY, STORAGE_KEYS } from '../../config/storageKeys'
import { type Session, wasOpenedByLink } from '../../services/authService'
import { isBackendConfigured } from '../../services/backendClient'
import { setMonitoredUser } from '../../services/monitoringService'
import type { AuthView, LinkFailure } from '../../types/auth'
import type { User } from '../../types/user'
import { isNativeApp } from '../../utils/deviceDetection'
import { forgetInTab, forgetOnDevice } from '../../utils/forgetPerson'
import {
  parseStoredUser,
  readObfuscatedItem,
  removeObfuscatedItem,
  writeObfuscatedItem,
} from '../../utils/obfuscatedStorage'
import { isSameJson } from '../../utils/pickChanges'

const logger = createLogger('Auth')

/** A recovery link opens once: after a reload the person must still be asked for the new password. */
const RECOVERY_KEY = 'tq_password_recovery'
/** What the last person reads after the sign-out, for the other tabs and after a reload. */
const END_REASON_KEY = 'tq_sign_out_reason'
const CLOSING_MS = 1000
/** Other tabs see what was written to local storage a moment later, perhaps only after they heard of it. */
export const STORAGE_DELAY_MS = 200

export interface AuthState {
  currentUser: User | null
  isLoading: boolean
  error: string | null
  authView: AuthView
  organizationName: string | null
  authWarning: string | null
  passwordRecoveryPending: boolean
  isFollowingLink: boolean
  linkFailure: LinkFailure | null
  needsOrganization: boolean
}

const SIGNED_OUT: AuthState = {
  currentUser: null,
  isLoading: false,
  error: null,
  authView: 'LOGIN',
  organizationName: null,
  authWarning: null,
  passwordRecoveryPending: false,
  isFollowingLink: false,
  linkFailure: null,
  needsOrganization: false,
}

/** Who is signed in on this device. Steps that finish later ask here whether their user is still the same. */
export class AuthStore {
  readonly dbConnected = isBackendConfigured()
  /** While it is set, the session of a new account is about to be given up again. */
  isAnsweringInvitation = false
  /** The profile that is being loaded. No screen waits for it, so none is drawn anew when it ends. */
  profileLoad: { userId: string; done: Promise<void> } | null = null
  /** Whose profile is about to be loaded. */
  enteringId: string | null = null
  /** The end of the last person's session, while it is under way. */
  departure: Promise<void> | null = null
  /** The last one that was followed: the client drops a dead one, but its token still tells why it died. */
  lastSession: Session | null = null
  /** Rises with every record that was saved here: a profile read before that is out of date. */
  savedRecords = 0
  private state: AuthState = {
    ...SIGNED_OUT,
    currentUser: readStoredUser(),
    error: readStoredUser() ? null : readEndReason(),
    passwordRecoveryPending: localStorage.getItem(RECOVERY_KEY) !== null,
    isFollowingLink: this.dbConnected && wasOpenedByLink,
  }
  private readonly listeners = new Set<() => void>()
  private readonly timers = new Set<ReturnType<typeof setTimeout>>()
  private stay = new AbortController()

  getState = (): AuthState => this.state

  subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener)
    return () => this.listeners.delete(listener)
  }

  get currentUser(): User | null {
    return this.state.currentUser
  }

  /** Who is here, or about to be once the profile has come. */
  get presentId(): string | undefined {
    return this.state.currentUser?.id ?? this.profileLoad?.userId ?? this.enteringId ?? undefined
  }

  /** Aborted when the screen is signed out: what was begun for the person before must not bring them back. */
  get presence(): AbortSignal {
    return this.stay.signal
  }

  /** The row of this device's sign-in, which its heartbeat keeps alive. */
  get sessionId(): string | null {
    return localStorage.getItem(SESSION_ID_KEY)
  }

  keepSessionId(id: string): void {
    localStorage.setItem(SESSION_ID_KEY, id)
  }

  set(changes: Partial<AuthState>): void {
    const { currentUser: known } = this.state
    const { currentUser: user = known } = changes
    // Each start reads the person several times: no screen is drawn anew for a record that stayed the same.
    const isNews = user !== known && !isSameJson(user, known)
    this.show({ ...changes, currentUser: isNews ? user : known })
    if (user === known) return
    keepUser(user)
    if (user) localStorage.removeItem(DESERTED_SINCE_KEY)
  }

  setPasswordRecovery(isPending: boolean): void {
    if (isPending) localStorage.setItem(RECOVERY_KEY, 'true')
    else localStorage.removeItem(RECOVERY_KEY)
    this.show({ passwordRecoveryPending: isPending })
  }

  /** Changes the user only while it is still the given one. */
  changeUser(userId: string, change: (user: User) => Partial<User>): void {
    const user = this.state.currentUser
    if (user?.id === userId) this.set({ currentUser: { ...user, ...change(user) } })
  }

  /** Does something later, unless the person signs out before. */
  later(delayMs: number, run: () => void): void {
    const timer = setTimeout(() => {
      this.timers.delete(timer)
      run()
    }, delayMs)
    this.timers.add(timer)
  }

  cancelTimers = (): void => {
    for (const timer of this.timers) clearTimeout(timer)
    this.timers.clear()
  }

  /** Signs the screen out; the error tells the person why. */
  resetAuthState(error: string | null = null): void {
    const { currentUser } = this.state
    const userId = this.presentId
    this.stay.abort()
    this.profileLoad = null
    this.enteringId = null
    this.stay = new AbortController()
    this.cancelTimers()
    this.show({ ...SIGNED_OUT, error })
    setMonitoredUser(null)
    forgetInTab()
    // Another tab may have let the next person in already: what the device keeps is theirs then.
    const stored = readStoredUser()
    if (stored && stored.id !== currentUser?.id) return
    keepEndReason(error)
    forgetOnDevice()
    // Screens that are just closing write down where they stood.
    this.later(CLOSING_MS, () => {
      if (this.presentId || readStoredUser()) return
      forgetInTab()
      forgetOnDevice()
    })
    if (userId && this.dbConnected)
      void import('../../services/offlineLogService').then(({ stowPath }) => stowPath(userId))
    if (isNativeApp()) {
      void import('../../services/device/backgroundRunner').then((runner) => runner.clearBackgroundRunnerState())
    }
  }

  private show(changes: Partial<AuthState>): void {
    const keys = Object.keys(changes) as (keyof AuthState)[]
    if (keys.every((key) => changes[key] === this.state[key])) return
    this.state = { ...this.state, ...changes }
    for (const listener of this.listeners) listener()
  }
}

/** The user whom this device kept; a value that is none is removed. */
export function readStoredUser(userId?: string): User | null {
  const stored = readObfuscatedItem(STORAGE_KEYS.USER)
  const user = parseStoredUser(stored)
  if (stored !== null && !user) {
    logger.warn('Removing an unreadable stored user')
    removeObfuscatedItem(STORAGE_KEYS.USER)
  }
  return userId === undefined || user?.id === userId ? user : null
}

export const readEndReason = () => localStorage.getItem(END_REASON_KEY)

export function keepEndReason(reason: string | null): void {
  try {
    if (reason) localStorage.setItem(END_REASON_KEY, reason)
    else localStorage.removeItem(END_REASON_KEY)
  } catch (error) {
    logger.warn('The device has no room to tell the other tabs why', error)
  }
}

function keepUser(user: User | null): void {
  try {
    if (user) writeObfuscatedItem(STORAGE_KEYS.USER, JSON.stringify(user))
    else removeObfuscatedItem(STORAGE_KEYS.USER)
  } catch (error) {
    logger.warn('The device has no room for the user, who will need a network after a reload', error)
  }
  setMonitoredUser(user)
  if (isNativeApp()) {
    void import('../../services/device/backgroundRunner').then((runner) => runner.syncBackgroundUserData(user))
  }
}
