import { useEffect } from 'react'
import { useToast } from '../../providers/ToastProvider'

/** The dashboard's own data come first. */
const CHECK_DELAY_MS = 2000

/** Tells an administrator who lands which licences have run out or soon will. */
export function useGuardCardCheck(organizationId: string | undefined): void {
  const toast = useToast()

  useEffect(() => {
    if (!organizationId) return
    let isGone = false
    const check = async () => {
      const { checkGuardCardExpirations } = await import('../../services/credentialAlertService')
      if (isGone) return
      const { expired, expiring } = await checkGuardCardExpirations(organizationId)
      if (isGone) return
      if (expired > 0) {
        toast.error('Guard Cards Expired', `${expired} officer(s) have expired guard cards and cannot start patrol.`)
      } else if (expiring > 0) {
        toast.warning('Guard Cards Expiring Soon', `${expiring} officer(s) have guard cards expiring within 30 days.`)
      }
    }
    const timer = setTimeout(() => void check(), CHECK_DELAY_MS)
    return () => {
      isGone = true
      clearTimeout(timer)
    }
  }, [organizationId, toast])
}
