import type { LinkFailure } from '../../types/auth'

export const LINK_FAILURES: Record<LinkFailure, string> = {
  expired: 'This link has expired or was used before.',
  elsewhere: 'A link from an email works only in the browser that asked for it, and until the next sign-in there.',
}
