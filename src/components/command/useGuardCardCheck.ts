import { useEffect } from 'react'
import { HOUR_MS } from '../../config/constants'
import { useToast } from '../../providers/ToastProvider'

/** The dashboard's own data come first. */
const CHECK_DELAY_MS = 2000
/** A control room's page stays open for weeks. */
const CHECK_INTERVAL_MS = HOUR_MS

/** Phones at home ring for it, too: nobody is told before. */
const MORNING_HOUR = 7

const LAST_CHECK_KEY = 'tq_licences_told'

/** Once a day, tells an administrator which licences have run out or soon will. */
export function useGuardCardCheck(organizationId: string | undefined): void {
  const toast = useToast()

  useEffect(() => {
    if (!organizationId) return
    let isGone = false
    const check = async () => {
      const now = new Date()
      const today = now.toDateString()
      if (now.getHours() < MORNING_HOUR || localStorage.getItem(LAST_CHECK_KEY) === today) return
      const { checkGuardCardExpirations } = await import('../../services/credentialAlertService')
      if (isGone) return
      const { expired, expiring, mostUrgent } = await checkGuardCardExpirations(organizationId)
      if (isGone || !mostUrgent) return
      if (expired > 0) {
        const text = `${expired} officer(s) have expired guard cards and cannot start patrol.`
        toast.error('Guard Cards Expired', `${text} Most urgent: ${mostUrgent}`)
      } else {
        const text = `${expiring} officer(s) have guard cards expiring within 30 days.`
        toast.warning('Guard Cards Expiring Soon', `${text} Most urgent: ${mostUrgent}`)
      }
      localStorage.setItem(LAST_CHECK_KEY, today)
    }
    const first = setTimeout(() => void check(), CHECK_DELAY_MS)
    const next = setInterval(() => void check(), CHECK_INTERVAL_MS)
    return () => {
      isGone = true
      clearTimeout(first)
      clearInterval(next)
    }
  }, [organizationId, toast])
}
