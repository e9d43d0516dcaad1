import { createLogger } from '../../config/logger'
import { type User, UserRole } from '../../types/user'
import { withTimeout } from '../../utils/withTimeout'
import { readAllPages, readAnswer } from '../backend/backendAnswers'
import { requireBackendClient } from '../backendClient'
import { fetchUsers, MAX_USERS_PER_REQUEST } from '../userService'
import { type ProfileRow, readStamp } from './userRows'

const logger = createLogger('DataContext')

/** Pages asked for together after the first. */
const USER_PAGE_BATCH = 5
const USER_MAX_PAGES = 20
const USER_PAGE_TIMEOUT_MS = 10_000
const STAMPS_PER_READ = 1000

/** All else of a large agency, such as months of hours, would outweigh whatever else is loaded. */
const LISTED = { isForList: true, includeTimeLogs: false }

/** Everybody of the organisation, page by page; one failed page fails the list. */
export async function fetchAllOrganizationUsers(
  organizationId: string,
  options: { includeDeactivated?: boolean } = {},
): Promise<User[]> {
  const readPage = (page: number) =>
    withTimeout(
      fetchUsers({
        ...options,
        ...LISTED,
        organizationId,
        limit: MAX_USERS_PER_REQUEST,
        offset: page * MAX_USERS_PER_REQUEST,
      }),
      USER_PAGE_TIMEOUT_MS,
      `User fetch page ${page} timed out`,
    )

  const users = await readPage(0)
  let isComplete = users.length < MAX_USERS_PER_REQUEST
  for (let first = 1; !isComplete && first < USER_MAX_PAGES; first += USER_PAGE_BATCH) {
    const size = Math.min(USER_PAGE_BATCH, USER_MAX_PAGES - first)
    const pages = await Promise.allSettled(Array.from({ length: size }, (_, index) => readPage(first + index)))
    for (const page of pages) {
      if (page.status === 'rejected') {
        logger.error('Page fetch failed, propagating error to preserve cached data:', page.reason)
        throw page.reason
      }
      users.push(...page.value)
      isComplete = page.value.length < MAX_USERS_PER_REQUEST
      // Failures after the last page do not matter.
      if (isComplete) break
    }
  }

  const limit = USER_MAX_PAGES * MAX_USERS_PER_REQUEST
  if (users.length >= limit) {
    logger.warn(`User list capped at ${users.length} — organization may have more users than the ${limit} limit`)
  }
  return users
}

/** People who are no members any more and whose last hours may still wait for an approval. */
export async function fetchFormerOfficers(): Promise<User[]> {
  const request = requireBackendClient().rpc('list_former_officers')
  const rows = await readAnswer<{ id: string; name: string | null; left_at: string }[]>(request)
  return rows.map(({ id, name, left_at }) => ({
    id,
    name: name ?? 'Former Officer',
    role: UserRole.GUARD,
    isActive: false,
    hasLeft: true,
    deactivatedAt: Date.parse(left_at),
  }))
}

/** Those of these people who still belong to the organisation. */
export function fetchListedUsers(organizationId: string, ids: string[]): Promise<User[]> {
  return fetchUsers({ ...LISTED, organizationId, ids, limit: ids.length })
}

/** The ids of all who have joined, left or changed since the known ones were read. */
export async function findChangedUsers(organizationId: string, known: User[]): Promise<string[]> {
  const members = requireBackendClient()
    .from('profiles')
    .select('id, updated_at, guard_cards(updated_at)')
    .eq('organization_id', organizationId)
    .eq('is_active', true)
    .order('id')
  const rows = await readAllPages<ProfileRow>(STAMPS_PER_READ, (first, last) => members.range(first, last))
  const stored = new Map(rows.map((row) => [row.id, readStamp(row)]))
  const read = new Map(known.map((user) => [user.id, user.updatedAt]))
  return [...new Set([...stored.keys(), ...read.keys()])].filter((id) => stored.get(id) !== read.get(id))
}
