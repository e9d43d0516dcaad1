interface Hours {
  status: string
  metadata?: Record<string, unknown> | null
}

/** Why whoever approves these hours should look at their end; null when it was recorded, or the office has corrected it. */
export function describeUnrecordedEnd({ status, metadata }: Hours): string | null {
  if (status === 'ADJUSTED') return null
  if (metadata?.autoEnded === true) return 'Ended by itself when the phone was last heard'
  if (metadata?.unheardEnd === true) return 'Ended while the phone was silent'
  return metadata?.endStated === true ? 'End stated by the officer' : null
}
