import { createLogger } from '../../config/logger'
import type { notifyAdminOfAlert } from '../../services/adminAlertMailService'

const logger = createLogger('GuardView')

/** Tells the administrators what their officer's phone has noticed. That needs a network, and so its code may too. */
export async function notifyAdministrators(...alert: Parameters<typeof notifyAdminOfAlert>): Promise<void> {
  try {
    const service = await import('../../services/adminAlertMailService')
    await service.notifyAdminOfAlert(...alert)
  } catch (error) {
    logger.error('Failed to notify admin of alert:', error)
  }
}
