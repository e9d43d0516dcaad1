import { HOUR_MS } from '../../../config/constants'
import { type ActivityItem, ActivityType } from '../../../types/activity'
import { formatAge } from '../../../utils/formatAge'
import { Badge, type BadgeVariant } from '../../ui/Badge'
import type { TimelineEntry } from '../../ui/Timeline'
import { StaticMap } from '../StaticMap'
import { ACTIVITY_TYPE_STYLES, OTHER_ACTIVITY_STYLE } from './activityTypeStyles'

const SEVERITY_BADGES: Record<string, BadgeVariant> = { CRITICAL: 'danger', HIGH: 'danger', MEDIUM: 'warning' }

/** Makes the same entry of the same item: when an event arrives, only that one is drawn. */
export function createEntryMaker(theme: string): (item: ActivityItem) => TimelineEntry {
  const made = new WeakMap<ActivityItem, TimelineEntry>()
  return (item) => {
    const entry = made.get(item) ?? toTimelineEntry(item, theme)
    made.set(item, entry)
    return entry
  }
}

function toTimelineEntry(item: ActivityItem, theme: string): TimelineEntry {
  const { id, type, timestamp, userName, severity } = item
  const place = readCheckInPlace(item)
  return {
    id,
    time: timestamp,
    ...(ACTIVITY_TYPE_STYLES[type] ?? OTHER_ACTIVITY_STYLE),
    text: (
      <>
        <b className="font-semibold">{userName}</b> {describeAction(item)}
        {severity && (
          <Badge size="sm" variant={SEVERITY_BADGES[severity] ?? 'neutral'} className="ml-2 align-middle">
            {severity}
          </Badge>
        )}
      </>
    ),
    trailing: <span className="max-sm:hidden">{formatAge(timestamp, { maxDays: 1 })}</span>,
    details: place && (
      <StaticMap
        {...place}
        theme={theme}
        pinColor="22c55e"
        alt="Location Pin Verification"
        tag="GPS"
        className="max-w-md"
      />
    ),
    opacity: theme === 'dark' && type !== ActivityType.INCIDENT ? fade(Date.now() - timestamp) : undefined,
  }
}

function describeAction({ type, content, userName, checkpointName, siteName, metadata }: ActivityItem) {
  if (metadata?.isManualCheckIn) {
    const text = content.replace('Manual Location Check-In', 'Recorded Manual Location Check-In')
    return <span className="text-primary">{text}</span>
  }
  const place = siteName ? ` at ${siteName}` : ''
  // Alerts begin with who: on a locked phone they are all there is.
  let text = content.startsWith(`${userName} `) ? content.slice(userName.length + 1) : content
  if (type === ActivityType.SCAN && checkpointName) text = `scanned ${checkpointName}${place}`
  else if (type === ActivityType.SHIFT_START) text = `started shift${place}`
  return <span className="text-muted-foreground">{text}</span>
}

function readCheckInPlace({ metadata }: ActivityItem): { lat: number; lng: number } | null {
  const { isManualCheckIn, lat, lng } = metadata ?? {}
  return isManualCheckIn && typeof lat === 'number' && typeof lng === 'number' && lat && lng ? { lat, lng } : null
}

function fade(ageMs: number): number | undefined {
  if (ageMs > 12 * HOUR_MS) return 0.6
  return ageMs > 4 * HOUR_MS ? 0.8 : undefined
}
