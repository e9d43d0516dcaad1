import { type SyntheticEvent, useEffect, useState } from 'react'
import type { AdminAlert } from '../../types/alert'

/** Longer than a hand that is already on its way needs, shorter than it takes to read an alert. */
const READING_MS = 1500

/**
 * Each alert that comes or goes moves the others, and one slides under the hand that was about to press something else.
 * An answer counts for everybody: nobody may give it to an alert that they cannot have read yet.
 */
export function useUnread(alerts: AdminAlert[]): boolean {
  const alertIds = alerts.map(({ id }) => id).join()
  const [readIds, setReadIds] = useState('')
  useEffect(() => {
    const timer = setTimeout(() => setReadIds(alertIds), READING_MS)
    return () => clearTimeout(timer)
  }, [alertIds])
  return readIds !== alertIds
}

/** For `onClickCapture` around unread alerts. */
export function ignorePress(event: SyntheticEvent): void {
  event.preventDefault()
  event.stopPropagation()
}
