// The backend writes it into mails, and its runtime wants the ending.
import { formatDistance } from '../distance.ts'

interface Hours {
  status: string
  metadata?: Record<string, unknown> | null
}

/** Why whoever approves these hours should look at their end; null when it was recorded at the site, or corrected. */
export function describeUnrecordedEnd({ status, metadata }: Hours): string | null {
  if (status === 'ADJUSTED') return null
  if (metadata?.autoEnded === true) return 'Ended by itself when the phone was last heard'
  if (metadata?.unheardEnd === true) return 'Ended while the phone was silent'
  if (metadata?.endStated === true) return 'End stated by the officer'
  return typeof metadata?.endDistance === 'number'
    ? `Ended ${formatDistance(metadata.endDistance)} from the site`
    : null
}
