import { createLogger } from '../../config/logger'
import { STORAGE_KEYS } from '../../config/storageKeys'
import { isBackendConfigured } from '../../services/backendClient'
import { setMonitoredUser } from '../../services/monitoringService'
import type { AuthView } from '../../types/auth'
import type { User } from '../../types/user'
import { isNativeApp } from '../../utils/deviceDetection'
import {
  parseStoredUser,
  readObfuscatedItem,
  removeObfuscatedItem,
  writeObfuscatedItem,
} from '../../utils/obfuscatedStorage'

const logger = createLogger('Auth')

const SESSION_ID_KEY = 'tq_session_id'

export interface AuthState {
  currentUser: User | null
  isLoading: boolean
  error: string | null
  authView: AuthView
  organizationName: string | null
  authWarning: string | null
  isProfileHydrating: boolean
  passwordRecoveryPending: boolean
}

const SIGNED_OUT: AuthState = {
  currentUser: null,
  isLoading: false,
  error: null,
  authView: 'LOGIN',
  organizationName: null,
  authWarning: null,
  isProfileHydrating: false,
  passwordRecoveryPending: false,
}

/** Who is signed in on this device. Steps that finish later ask here whether their user is still the same. */
export class AuthStore {
  readonly dbConnected = isBackendConfigured()
  /** While it is set, the session of a new account is about to be given up again. */
  isAnsweringInvitation = false
  private state: AuthState = { ...SIGNED_OUT, currentUser: readStoredUser() }
  private readonly listeners = new Set<() => void>()
  private readonly timers = new Set<ReturnType<typeof setTimeout>>()

  getState = (): AuthState => this.state

  subscribe = (listener: () => void): (() => void) => {
    this.listeners.add(listener)
    return () => this.listeners.delete(listener)
  }

  get currentUser(): User | null {
    return this.state.currentUser
  }

  /** The row of this device's sign-in, which its heartbeat keeps alive. */
  get sessionId(): string | null {
    return localStorage.getItem(SESSION_ID_KEY)
  }

  keepSessionId(id: string): void {
    localStorage.setItem(SESSION_ID_KEY, id)
  }

  set(changes: Partial<AuthState>): void {
    const { currentUser } = this.state
    this.state = { ...this.state, ...changes }
    if (this.state.currentUser !== currentUser) keepUser(this.state.currentUser)
    for (const listener of this.listeners) listener()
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

  /** Signs the screen out; the error tells the person why. */
  reset({ authView = 'LOGIN', error = null }: Partial<Pick<AuthState, 'authView' | 'error'>> = {}): void {
    for (const timer of this.timers) clearTimeout(timer)
    this.timers.clear()
    this.set({ ...SIGNED_OUT, authView, error })
    const { USER, ADMIN_VIEW_MODE, ACTIVE_SITE, START_TIME } = STORAGE_KEYS
    for (const key of [USER, SESSION_ID_KEY, ADMIN_VIEW_MODE, ACTIVE_SITE, START_TIME]) localStorage.removeItem(key)
    if (isNativeApp()) {
      void import('../../services/backgroundRunner').then((runner) => runner.clearBackgroundRunnerState())
    }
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

function keepUser(user: User | null): void {
  if (user) writeObfuscatedItem(STORAGE_KEYS.USER, JSON.stringify(user))
  else removeObfuscatedItem(STORAGE_KEYS.USER)
  setMonitoredUser(user)
  if (isNativeApp()) {
    void import('../../services/backgroundRunner').then((runner) => runner.syncBackgroundUserData(user))
  }
}
