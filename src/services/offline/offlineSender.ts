import { createLogger } from '../../config/logger'
import { withTimeout } from '../../utils/withTimeout'
import { readAnswer } from '../backend/backendAnswers'
import { requireBackendClient } from '../backendClient'

const logger = createLogger('OfflineService')

const TIMEOUT_MS = 15_000

/**
 * Asks the backend whose actions may be sent now, and resolves to null while it vouches for nobody. Somebody whose
 * session was dropped, or whose agency is suspended, is refused every write and sees no checkpoint: their work must
 * wait rather than be given up.
 */
export async function confirmSender(): Promise<string | null> {
  try {
    return await withTimeout(findActiveUser(), TIMEOUT_MS)
  } catch (error) {
    logger.debug('Skipping offline sync because session verification failed', error)
    return null
  }
}

async function findActiveUser(): Promise<string | null> {
  const client = requireBackendClient()
  const { data } = await client.auth.getUser()
  if (!data.user) {
    logger.debug('Skipping offline sync because there is no active session')
    return null
  }
  // Whoever was removed still sends what was recorded before that.
  const profile = await readAnswer(
    client.from('profiles').select('id').eq('id', data.user.id).maybeSingle().retry(false),
  )
  return profile ? data.user.id : null
}
