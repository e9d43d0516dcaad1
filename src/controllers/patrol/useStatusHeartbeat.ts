import { useEffect, useEffectEvent, useRef } from 'react'
import { HEARTBEAT_INTERVAL_MS, MINUTE_MS } from '../../config/constants'
import { createLogger } from '../../config/logger'
import { createAdminAlert } from '../../services/adminAlertService'
import { updateGuardStatus } from '../../services/guardStatusService'
import { sendPatrolLocalNotification } from '../../services/localNotificationService'
import { AdminAlertType } from '../../types/alert'
import type { GuardStatus } from '../../types/guard'
import type { GeoPoint } from '../../types/site'
import type { User } from '../../types/user'
import { parseUserAgent } from '../../utils/userAgent'

const logger = createLogger('GuardLogic')

const HEARTBEAT_FAILURE_LIMIT = 3
/** A computer that nobody has touched for so long says nothing of an officer who has gone on with the phone. */
const DESERTED_MS = 15 * MINUTE_MS

const INPUTS = ['pointerdown', 'keydown']
/** A phone is with its officer, also in the pocket, and also one with a pen. */
const isComputer = () =>
  window.matchMedia?.('(pointer: fine)').matches === true &&
  parseUserAgent(navigator.userAgent).deviceType === 'desktop'

/** Tells the backend every five minutes that the officer is there, and where. */
export function useStatusHeartbeat(
  isHere: boolean,
  user: User,
  siteName: string,
  status: GuardStatus,
  currentLocation: GeoPoint | null,
  batteryLevel: number | null,
  /** Whoever hides must not be given away by the own phone. */
  isHiding = false,
): void {
  const { id, name, organizationId } = user
  const failures = useRef(0)
  const touchedAt = useRef(0)
  // A new position is worth a report of its own: until the next one the office would look elsewhere.
  const locatedAt = currentLocation?.timestamp

  const report = useEffectEvent(() => updateGuardStatus(id, currentLocation, batteryLevel))
  const warnOfficer = useEffectEvent(() => {
    if (isHiding) return
    const advice = 'Your status updates are failing. Check your network connection.'
    void sendPatrolLocalNotification('Connection Issue', advice, { type: 'heartbeat_failure' })
  })

  // biome-ignore lint/correctness/useExhaustiveDependencies: A new status or position begins with a report.
  useEffect(() => {
    if (!isHere) return
    async function beat() {
      const result = await report()
      if (result.success) failures.current = 0
      else if (result.authError) logger.warn('Heartbeat refused: the session is gone')
      else countFailure(result.error)
    }
    function countFailure(error: unknown) {
      failures.current++
      logger.error(`Heartbeat failed ${failures.current} times:`, error)
      if (failures.current !== HEARTBEAT_FAILURE_LIMIT) return
      const details = `Guard ${name} at ${siteName} has missed ${failures.current} consecutive status updates. Live tracking may be interrupted.`
      const type = AdminAlertType.HEARTBEAT_FAILURE
      void createAdminAlert({ type, details, officerId: id, organizationId, metadata: { siteName } })
      warnOfficer()
    }
    let beganAt = 0
    const isDeserted = () => isComputer() && Date.now() - touchedAt.current > DESERTED_MS
    const run = () => {
      if (isDeserted()) return
      beganAt = Date.now()
      void beat().catch(countFailure)
    }
    const touch = () => {
      const isBack = isDeserted()
      touchedAt.current = Date.now()
      if (isBack) run()
    }
    touchedAt.current ||= Date.now()
    run()
    const timer = setInterval(run, HEARTBEAT_INTERVAL_MS)
    // Timers stand still while a phone sleeps: until the next one the office would take it for silent.
    const wake = () => document.visibilityState === 'visible' && Date.now() - beganAt > HEARTBEAT_INTERVAL_MS && run()
    document.addEventListener('visibilitychange', wake)
    // The office may be looking for the officer.
    const comeBack = () => void (failures.current > 0 && report().catch(() => {}))
    window.addEventListener('online', comeBack)
    for (const input of INPUTS) window.addEventListener(input, touch)
    return () => {
      clearInterval(timer)
      document.removeEventListener('visibilitychange', wake)
      window.removeEventListener('online', comeBack)
      for (const input of INPUTS) window.removeEventListener(input, touch)
    }
  }, [isHere, id, name, siteName, organizationId, status, locatedAt])
}
