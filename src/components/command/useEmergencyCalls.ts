import { useEffect, useRef } from 'react'
import { createLogger } from '../../config/logger'
import { useToast } from '../../providers/ToastProvider'
import { answerAdminAlert, receiveAdminAlerts } from '../../services/adminAlertInbox'
import type { AdminAlert } from '../../types/alert'
import type { User } from '../../types/user'
import { isActiveEmergency, readSender } from '../../utils/adminAlerts'
import { CLOCK } from '../../utils/timeOfDay'
import { useAgencyAlerts } from './useAgencyAlerts'
import { useEmergencyAudio } from './useEmergencyAudio'

const logger = createLogger('AdminDashboard')

/** Receives the agency's alerts, and sounds the siren for open calls for help until one administrator answers. */
export function useEmergencyCalls(user: Pick<User, 'id' | 'organizationId'>, isOnPatrol: boolean) {
  const toast = useToast()
  const { playSiren, stopSiren, isMuted } = useEmergencyAudio()
  const openIds = useRef<string[]>([])
  const { alerts, reload } = useAgencyAlerts({ user, isOnPatrol, onNews: hearNews })

  function hearNews(news: AdminAlert[]) {
    const calls = news.filter(isActiveEmergency)
    if (calls.length > 0) playSiren()
    else stopSiren()
    for (const call of news) {
      const { answer } = call
      if (!answer || answer.userId === user.id || !openIds.current.includes(call.id)) continue
      const time = CLOCK.format(answer.time)
      toast.info(`${answer.name || 'A colleague'} is on it`, `Acknowledged at ${time}: ${readSender(call)}`)
    }
    openIds.current = calls.map(({ id }) => id)
  }

  const { organizationId } = user
  useEffect(() => (organizationId ? receiveAdminAlerts(organizationId) : undefined), [organizationId])

  return {
    calls: alerts.filter(isActiveEmergency),
    isMuted,
    playSiren,

    async acknowledge(id: string) {
      const alert = await answerAdminAlert(id)
      reload()
      logger.info('Alert acknowledged:', id)
      // Whoever was first has been named already.
      if (!alert?.answer || alert.answer.userId === user.id) toast.success('Alert Acknowledged')
    },
  }
}
