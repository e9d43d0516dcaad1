import { X } from 'lucide-react'
import { usePatrol } from '../../providers/PatrolProvider'
import { IconButton } from '../ui/Button'
import { Notice } from '../ui/Notice'

/** What the agency has changed at the site since the officer read the briefing. */
export function SiteNews() {
  const { activeSite, closeSiteNews } = usePatrol()
  return (
    Boolean(activeSite?.news?.length) && (
      <Notice
        title="Orders Changed"
        className="m-3 mb-0"
        action={<IconButton icon={X} label="Dismiss changed orders" onClick={closeSiteNews} className="-my-2 -mr-2" />}
      >
        Your agency has changed the {activeSite?.news?.join(' and ')} for {activeSite?.name}.
      </Notice>
    )
  )
}
