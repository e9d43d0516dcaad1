import { createLogger } from '../../config/logger'
import type { GuardCard } from '../../types/user'
import { isMissingColumn, readAnswer } from '../backend/backendAnswers'
import { repeatRenewed } from '../backend/functionSession'
import { requireBackendClient } from '../backendClient'
import { type GuardCardRow, mapGuardCardRow, type ProfileRow, pickLatestGuardCardRow } from './userRows'

const logger = createLogger('UserService')

const TASK = 'guard card lookup'

/** The person's newest card, looked up again through the profile when it does not come directly. */
export async function fetchLatestGuardCard(userId: string): Promise<GuardCard | undefined> {
  requireBackendClient()
  let directError: unknown = null
  try {
    const row = await repeatRenewed(TASK, () => readCard(userId))
    if (row) return mapGuardCardRow(row)
  } catch (error) {
    logger.warn('Direct guard card lookup failed, attempting profile fallback:', error)
    directError = error
  }
  try {
    const row = await repeatRenewed(TASK, () => readCardOfProfile(userId))
    if (row) logger.info('Resolved latest guard card via profile fallback')
    return mapGuardCardRow(row)
  } catch (error) {
    logger.error('Profile fallback guard card lookup failed:', error)
    throw directError ?? error
  }
}

async function readCard(userId: string): Promise<GuardCardRow | null> {
  const readNewestBy = (column: string) =>
    readAnswer<GuardCardRow | null>(
      requireBackendClient()
        .from('guard_cards')
        .select('*')
        .eq('user_id', userId)
        .order(column, { ascending: false })
        .order('expiration', { ascending: false })
        .limit(1)
        .maybeSingle(),
    )
  try {
    return await readNewestBy('updated_at')
  } catch (error) {
    if (!isMissingColumn(error)) throw error
    logger.warn('updated_at column missing in guard_cards, falling back to created_at')
    return readNewestBy('created_at')
  }
}

async function readCardOfProfile(userId: string): Promise<GuardCardRow | undefined> {
  const profile = await readAnswer<Pick<ProfileRow, 'guard_cards'> | null>(
    requireBackendClient().from('profiles').select('guard_cards(*)').eq('id', userId).maybeSingle(),
  )
  return pickLatestGuardCardRow(profile?.guard_cards)
}
