import { useEffect } from 'react'
import { HOUR_MS } from '../../config/constants'
import { useToast } from '../../providers/ToastProvider'
import { checkGuardCardExpirations } from '../../services/credentialAlertService'

/** The dashboard's own data come first. */
const CHECK_DELAY_MS = 2000
/** A control room's page stays open for weeks. */
const CHECK_INTERVAL_MS = HOUR_MS

/** Phones at home ring for it, too: nobody is told before. */
const MORNING_HOUR = 7

const DESK_WIDTH = 640

const LAST_CHECK_KEY = 'tq_licences_told'

/** Once a day, tells an administrator which licences have run out or soon will. */
export function useGuardCardCheck(organizationId: string | undefined): void {
  const toast = useToast()

  useEffect(() => {
    if (!organizationId) return
    let isGone = false
    let noteId = ''
    /**
     * Without its licence an officer cannot begin the next watch: that has to wait for whoever comes to the desk. On a phone it
     * would lie over what is worse.
     */
    const tell = (type: 'error' | 'warning', title: string, message: string, isUrgent = false) => {
      noteId = toast.addToast({
        type,
        title,
        message,
        ...(isUrgent && window.innerWidth >= DESK_WIDTH && { duration: 0 }),
      })
    }
    const isShown = () => toast.toasts.some(({ id }) => id === noteId)
    const check = async () => {
      const now = new Date()
      const today = now.toDateString()
      // A note that still stands goes with the last renewal.
      const isDone = localStorage.getItem(LAST_CHECK_KEY) === today && !isShown()
      if (now.getHours() < MORNING_HOUR || isDone) return
      const {
        expired,
        expiring,
        mostUrgent,
        isUrgent,
        certificates = '',
      } = await checkGuardCardExpirations(organizationId)
      if (isGone) return
      toast.removeToast(noteId)
      if (!mostUrgent && !certificates) return
      const others = certificates && ` ${certificates}`
      if (!mostUrgent) tell('warning', 'Certificates Expiring', certificates, isUrgent)
      else if (expired > 0) {
        const text = `${expired} officer(s) have expired guard cards and cannot start patrol.`
        tell('error', 'Guard Cards Expired', `${text} Most urgent: ${mostUrgent}${others}`, isUrgent)
      } else {
        const text = `${expiring} officer(s) have guard cards expiring within 30 days.`
        tell('warning', 'Guard Cards Expiring Soon', `${text} Most urgent: ${mostUrgent}${others}`, isUrgent)
      }
      localStorage.setItem(LAST_CHECK_KEY, today)
    }
    // Nobody has closed it: the page shows it again when it is back.
    const leave = () => isShown() && localStorage.removeItem(LAST_CHECK_KEY)
    window.addEventListener('pagehide', leave)
    const first = setTimeout(() => void check(), CHECK_DELAY_MS)
    const next = setInterval(() => void check(), CHECK_INTERVAL_MS)
    return () => {
      isGone = true
      window.removeEventListener('pagehide', leave)
      clearTimeout(first)
      clearInterval(next)
    }
  }, [organizationId, toast])
}
