import { useMemo, useState } from 'react'
import { LIST_PAGE_SIZE } from '../../config/constants'
import { usePage } from '../../controllers/usePage'
import type { User } from '../../types/user'
import { searchPersonnel } from '../../utils/searchUtils'
import { PERSONNEL_ROLE_FILTERS, sortPersonnel } from './personnelList'

/** The people that the list shows: sorted, searched, filtered by role and cut into pages. */
export function usePersonnelList(users: User[]) {
  const [search, setSearch] = useState('')
  const [sort, setSort] = useState('name_asc')
  const [role, setRole] = useState('ALL')
  const [wantedPage, setPage] = usePage(search, sort, role)

  const sorted = useMemo(() => sortPersonnel(users, sort), [users, sort])
  const found = useMemo(() => searchPersonnel(sorted, search), [sorted, search])
  const roleTabs = useMemo(
    () => PERSONNEL_ROLE_FILTERS.map((filter) => ({ ...filter, count: selectRole(found, filter.id).length })),
    [found],
  )
  const listed = useMemo(() => selectRole(found, role), [found, role])
  const pageCount = Math.ceil(listed.length / LIST_PAGE_SIZE)
  const page = Math.max(1, Math.min(wantedPage, pageCount))
  const first = (page - 1) * LIST_PAGE_SIZE

  return {
    ...{ search, setSearch, sort, setSort, role, setRole, roleTabs, page, pageCount, setPage },
    shown: listed.slice(first, first + LIST_PAGE_SIZE),
    count: listed.length,
    range: `${first + 1}-${Math.min(first + LIST_PAGE_SIZE, listed.length)}`,
  }
}

function selectRole(users: User[], role: string): User[] {
  return role === 'ALL' ? users : users.filter((user) => user.role === role)
}
