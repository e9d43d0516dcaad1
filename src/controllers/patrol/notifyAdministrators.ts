import { createLogger } from '../../config/logger'
import type { notifyAdminOfAlert } from '../../services/adminAlertMailService'
import { isPassingFailure } from '../../utils/networkErrors'
import { wait } from '../../utils/wait'

const logger = createLogger('GuardView')

const RETRY_DELAY_MS = 60_000

/** Tells the administrators what their officer's phone has noticed. That needs a network, and so its code may too. */
export async function notifyAdministrators(...alert: Parameters<typeof notifyAdminOfAlert>): Promise<void> {
  try {
    const service = await import('../../services/adminAlertMailService')
    await service.notifyAdminOfAlert(...alert)
  } catch (error) {
    logger.error('Failed to notify admin of alert:', error)
  }
}

/** The same for what they have to hear of however late: from a dead spot it is sent once that is over. */
export async function notifyAdministratorsSurely(...alert: Parameters<typeof notifyAdminOfAlert>): Promise<void> {
  const [type, details, officerId, options = {}] = alert
  const id = crypto.randomUUID()
  while (true) {
    try {
      const service = await import('../../services/adminAlertMailService')
      return await service.alertAdministrators(type, details, officerId, options, id)
    } catch (error) {
      if (navigator.onLine && !isPassingFailure(error)) {
        logger.error('Failed to notify admin of alert:', error)
        return
      }
    }
    await wait(RETRY_DELAY_MS)
  }
}
