import { Building2, Search, UserRoundX } from 'lucide-react'
import { useState } from 'react'
import { useDebounced } from '../../controllers/useDebounced'
import { useLatest } from '../../controllers/useLatest'
import { useLoad } from '../../controllers/useLoad'
import { usePage } from '../../controllers/usePage'
import { searchUsers } from '../../services/administration/superAdminApi'
import type { UserSearchResult } from '../../types/platform'
import { countOf } from '../../utils/countOf'
import { DESK_DATE } from '../../utils/timeOfDay'
import { Avatar } from '../ui/Avatar'
import { Badge } from '../ui/Badge'
import { Button } from '../ui/Button'
import { EmptyState } from '../ui/EmptyState'
import { Pagination } from '../ui/Pagination'
import { PendingState } from '../ui/PendingState'
import { SearchInput } from '../ui/SearchInput'
import { ConsoleFrame } from './ConsoleFrame'

const PAGE_SIZE = 20
const MIN_QUERY_LENGTH = 2

/** People of all agencies, by name or address. */
export function UserSearchView({ onSelectOrg }: { onSelectOrg: (organizationId: string) => void }) {
  const [input, setInput] = useState('')
  const query = useDebounced(input)
  const [page, setPage] = usePage(query)
  const isSearch = query.trim().length >= MIN_QUERY_LENGTH
  const found = useLoad(
    async () => (isSearch ? searchUsers({ search: query, page, pageSize: PAGE_SIZE }) : null),
    [isSearch, query, page],
  )
  const users = found.data?.users ?? []
  const total = useLatest(found.data)?.total ?? 0

  return (
    <ConsoleFrame title="User Search" description="Search for users across all organizations by name or email.">
      <div className="flex flex-wrap items-center gap-3">
        <SearchInput
          autoFocus
          value={input}
          onChange={setInput}
          placeholder="Search by name or email (min 2 characters)..."
          className="min-w-[min(100%,15rem)] flex-1 sm:max-w-lg"
        />
        {isSearch && found.status !== 'failed' && (
          <span role="status" className="text-sm text-muted-foreground">
            {found.status === 'loading' ? 'Searching...' : `${countOf(total, 'user')} found`}
          </span>
        )}
      </div>
      {isSearch && <PendingState load={found} label="Searching..." title="Search failed" />}
      {!isSearch && (
        <EmptyState
          icon={Search}
          title="Start searching"
          description="Enter at least 2 characters to search for users across all organizations."
        />
      )}
      {isSearch && found.status === 'loaded' && users.length === 0 && (
        <EmptyState icon={UserRoundX} title="No users found" description={`No results for "${query}"`} />
      )}
      {users.length > 0 && (
        <ul className="grid gap-3 md:grid-cols-2">
          {users.map((user) => (
            <UserCard key={user.id} user={user} onSelectOrg={onSelectOrg} />
          ))}
        </ul>
      )}
      <Pagination currentPage={page} totalPages={Math.ceil(total / PAGE_SIZE)} onPageChange={setPage} />
    </ConsoleFrame>
  )
}

function UserCard({ user, onSelectOrg }: { user: UserSearchResult; onSelectOrg: (organizationId: string) => void }) {
  const { organizations: organization } = user
  return (
    <li className="flex items-start gap-3 rounded-xl border bg-card p-4">
      <Avatar src={user.avatar_url} name={user.name} size={44} />
      <div className="min-w-0 flex-1">
        <p className="flex items-center gap-2">
          <span className="truncate text-sm font-semibold">{user.name}</span>
          <Badge size="sm" variant={user.role === 'ADMIN' ? 'info' : 'neutral'}>
            {user.role}
          </Badge>
          {!user.is_active && (
            <Badge size="sm" variant="warning">
              REMOVED
            </Badge>
          )}
        </p>
        <p className="truncate text-sm text-muted-foreground">{user.email}</p>
        {user.sign_in_email && (
          <p className="truncate text-sm text-muted-foreground">Signs in as {user.sign_in_email}</p>
        )}
        <p className="mt-2 flex flex-wrap items-center gap-x-3 text-sm text-muted-foreground">
          {organization && (
            <Button
              variant="ghost"
              size="sm"
              icon={Building2}
              onClick={() => onSelectOrg(organization.id)}
              className="-ml-3 max-w-full text-primary"
            >
              <span className="truncate">{organization.name}</span>
            </Button>
          )}
          <span>Joined {DESK_DATE.format(user.created_at)}</span>
        </p>
      </div>
    </li>
  )
}
