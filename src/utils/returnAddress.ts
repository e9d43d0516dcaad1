const RETURN_KEY = 'tq_return_address'

interface ReturnAddress {
  path: string
  /** Whose page it was; anybody's when nobody had been signed in. */
  userId?: string
}

/** Remembers in this tab where somebody wanted to go who has to sign in first. */
export function keepReturnAddress(address: ReturnAddress): void {
  sessionStorage.setItem(RETURN_KEY, JSON.stringify(address))
}

/** The page that the person wanted to see, else the dashboard. A next person does not get the last one's page. */
export function readReturnAddress(userId: string): string {
  const { path, userId: owner }: Partial<ReturnAddress> = JSON.parse(sessionStorage.getItem(RETURN_KEY) ?? '{}')
  return path && (!owner || owner === userId) ? path : '/dashboard'
}

export function forgetReturnAddress(): void {
  sessionStorage.removeItem(RETURN_KEY)
}
