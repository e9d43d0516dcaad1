import { useState } from 'react'

/** The page of a list, from 1; whatever narrows the list leads back to the first one. */
export function usePage(...filters: string[]): [page: number, setPage: (page: number) => void] {
  const filter = JSON.stringify(filters)
  const [state, setState] = useState({ filter, page: 1 })
  return [state.filter === filter ? state.page : 1, (page) => setState({ filter, page })]
}
