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

/** The same for what they have to hear of however late. */
export async function notifyAdministratorsSurely(...alert: Parameters<typeof notifyAdminOfAlert>): Promise<void> {
  const [type, details, officerId, options = {}] = alert
  const id = crypto.randomUUID()
  await raiseSurely(async () => {
    const service = await import('../../services/adminAlertMailService')
    await service.alertAdministrators(type, details, officerId, options, id)
  })
}

/** Repeats what a dead spot has stopped until that is over. The alert needs an id, for a try may arrive unnoticed. */
export async function raiseSurely(raise: () => Promise<void>): Promise<void> {
  while (true) {
    try {
      return await raise()
    } catch (error) {
      if (navigator.onLine && !isPassingFailure(error)) {
        logger.error('Failed to notify admin of alert:', error)
        return
      }
    }
    await wait(RETRY_DELAY_MS)
  }
}
