import { createLogger } from '../config/logger'
import type { User } from '../types/user'
import { pickChanges } from '../utils/pickChanges'
import { computeChanges, logAttributedEvent } from './auditService'
import { isMissingTable, readAnswer, readChangedRow, retryChange } from './backend/backendAnswers'
import { requireBackendClient } from './backendClient'
import { saveCertifications, saveGuardCard } from './people/userCredentials'
import { mapUserRow, type ProfileRow, toProfileRow } from './people/userRows'
import { fetchRecentTimeLogsForUsers } from './timesheetService'

export { hasGuardCardData, normalizeGuardCardValidationStatus } from '../utils/guardCard'
export { fetchLatestGuardCard } from './people/guardCardLookup'
export {
  type GuardCardRow,
  mapCertificationRow,
  mapGuardCardRow,
  mapUserRow,
  type ProfileRow,
  pickLatestGuardCardRow,
} from './people/userRows'
export { deactivateUser, reactivateUser } from './userRemovalService'

const logger = createLogger('UserService')

const DEFAULT_PAGE_SIZE = 50
export const MAX_USERS_PER_REQUEST = 200

/** People whom only this device knows: they have no account yet. */
const DEVICE_ONLY_ID = /^[AG]-/

const ALL_COLUMNS = '*, guard_cards(*), certifications(*)'
/** The front of a licence tells that there is one, the settings whether the person takes mails. */
const LIST_COLUMNS = `id, name, email, role, avatar_url, organization_id, is_active, deactivated_at, updated_at, settings,
  guard_cards(number, type, expiration, validation_status, front_image_url, updated_at)`

interface FetchUsersOptions {
  organizationId?: string
  /** At most `MAX_USERS_PER_REQUEST`. */
  limit?: number
  offset?: number
  includeDeactivated?: boolean
  includeTimeLogs?: boolean
  /** Only what lists show of a person. */
  isForList?: boolean
  /** These people alone. */
  ids?: string[]
}

/** One page of people, by name. */
export async function fetchUsers(options: FetchUsersOptions = {}): Promise<User[]> {
  const columns = options.isForList ? LIST_COLUMNS : ALL_COLUMNS
  const rows = await readProfiles(columns, options).catch((error) => {
    logger.warn('Falling back to base profile fetch without related guard data:', error)
    return readProfiles('*', options).catch(rethrowExplained)
  })
  const timeLogs =
    options.includeTimeLogs !== false && rows.length > 0
      ? await fetchRecentTimeLogsForUsers(rows.map((row) => row.id)).catch((error) => {
          logger.warn('Continuing user fetch without recent time logs:', error)
          return null
        })
      : null
  return rows.map((row) => mapUserRow(row, timeLogs?.get(row.id)))
}

/**
 * Saves a person who has an account, and resolves to what is stored now. `copies` are the records that the caller may
 * have started from: what is still as in them is not written, since an old copy would undo what others have changed.
 */
export async function saveUser(user: User, actorId?: string, ...copies: User[]): Promise<User> {
  if (DEVICE_ONLY_ID.test(user.id)) throw new Error('Creating new users requires authentication setup')
  const profiles = requireBackendClient().from('profiles')
  const stored = await readAnswer<ProfileRow | null>(profiles.select('*').eq('id', user.id).maybeSingle()).catch(
    () => null,
  )
  // The backend skips an update without any column, and then finds no row: the id is always one.
  const changes = { id: user.id, ...pickProfileChanges(toProfileRow(user), copies.map(toProfileRow)) }
  // Tried again at once: after a lost answer, a change repeated by hand would find nothing to record.
  const saved = await retryChange(() =>
    readChangedRow<ProfileRow>(profiles.update(changes).eq('id', user.id).select(ALL_COLUMNS).maybeSingle()),
  )
  logProfileChange(stored, saved, actorId)

  // Each part is tried, whatever becomes of the others; but a licence that was not saved must not look saved.
  const failures: unknown[] = []
  const noteFailure = (context: string) => (error: unknown) => {
    logger.error(context, error)
    failures.push(error)
    return null
  }
  const card = await saveGuardCard(user, saved, copies, actorId).catch(noteFailure('Failed to upsert guard card'))
  const certifications = await saveCertifications(user, saved, copies, actorId).catch(
    noteFailure('Failed to replace certifications'),
  )
  if (failures.length > 0) throw failures[0]
  const { ownerId, organizationId, timeLogs, ...record } = mapUserRow({
    ...saved,
    guard_cards: card ?? saved.guard_cards,
    certifications: certifications ?? saved.certifications,
  })
  return record
}

/** Of the preferences only the keys that were changed: the backend puts them into the stored ones. */
function pickProfileChanges(row: ReturnType<typeof toProfileRow>, copies: ReturnType<typeof toProfileRow>[]) {
  const changes = pickChanges(row, copies)
  for (const field of ['settings', 'onboarding_status'] as const) {
    const given = changes[field]
    if (given) {
      changes[field] = pickChanges(
        given,
        copies.map((copy) => copy[field] ?? {}),
      )
    }
  }
  return changes
}

function readProfiles(columns: string, options: FetchUsersOptions): Promise<ProfileRow[]> {
  const { organizationId, limit, offset = 0, includeDeactivated, ids } = options
  const pageSize = Math.min(limit || DEFAULT_PAGE_SIZE, MAX_USERS_PER_REQUEST)
  let query = requireBackendClient().from('profiles').select(columns)
  if (organizationId) query = query.eq('organization_id', organizationId)
  if (!includeDeactivated) query = query.eq('is_active', true)
  if (ids) query = query.in('id', ids)
  // The id keeps people of one name in the same order on every page.
  return readAnswer(
    query
      .order('name')
      .order('id')
      .range(offset, offset + pageSize - 1),
  )
}

function rethrowExplained(error: unknown): never {
  if (isMissingTable(error)) {
    logger.error(
      'Database schema missing: the profiles table does not exist. Install the database schema first.',
      error,
    )
  } else {
    logger.error('Error fetching users:', error)
  }
  throw error
}

/** Compares what was stored before and after: the backend may keep a value that the caller sent an old copy of. */
function logProfileChange(before: ProfileRow | null, after: ProfileRow, actorId?: string): void {
  const event = {
    resourceType: 'user',
    resourceId: after.id,
    resourceName: after.name ?? undefined,
    organizationId: after.organization_id,
    actorId,
  }
  if (before && before.role !== after.role) {
    const changes = { role: { old: before.role, new: after.role } }
    logAttributedEvent({ ...event, action: 'role_changed', changes })
    return
  }
  // The backend itself writes down when people change their own name.
  const changes = computeChanges(before, after, [...(actorId === after.id ? [] : ['name' as const]), 'email', 'phone'])
  if (Object.keys(changes).length > 0) logAttributedEvent({ ...event, action: 'user_updated', changes })
}
