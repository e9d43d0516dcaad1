import { LogOut, MapPin, MapPinCheck, TriangleAlert, Undo2 } from 'lucide-react'
import { useEffect, useEffectEvent, useState } from 'react'
import { createPortal } from 'react-dom'
import { useToastPlace } from '../../providers/ToastContainer'
import type { GeofenceEventType } from '../../types/offline'
import { classNames } from '../../utils/classNames'
import { CLOCK } from '../../utils/timeOfDay'
import type { Icon } from '../ui/icon'
import { MotionDiv } from '../ui/MotionDiv'
import { MODAL_STYLES } from '../ui/modalStyles'

interface GeofenceToastProps {
  eventType: GeofenceEventType
  siteName: string
  /** Metres. */
  distance: number
  /** Milliseconds. */
  timestamp: number
  onDismiss: () => void
  /** 0 leaves it until it is tapped. */
  autoDismissMs?: number
}

interface EventLook {
  title: string
  text: (siteName: string, distance: number) => string
  icon: Icon
  tone: string
}

const LOOKS: Partial<Record<GeofenceEventType, EventLook>> = {
  ARRIVAL: { title: 'Site Arrival', text: (site) => `Arrived at ${site}`, icon: MapPinCheck, tone: 'text-foreground' },
  DEPARTURE: { title: 'Site Departure', text: (site) => `Left ${site}`, icon: LogOut, tone: 'text-warning' },
  OFF_SITE_ALERT: {
    title: 'Off-Site Warning',
    text: (site, distance) => `${Math.round(distance)}m from ${site}`,
    icon: TriangleAlert,
    tone: 'text-destructive',
  },
  RETURN: { title: 'Returned to Site', text: (site) => `Back at ${site}`, icon: Undo2, tone: 'text-primary' },
}
const OTHER_LOOK: EventLook = {
  title: 'Location Update',
  text: (site) => site,
  icon: MapPin,
  tone: 'text-muted-foreground',
}

const SPRING = { type: 'spring', damping: 25, stiffness: 300 } as const
const FROM_ABOVE = { initial: { y: -80, opacity: 0 }, animate: { y: 0, opacity: 1 }, exit: { y: -80, opacity: 0 } }

/** Tells for some seconds that the officer reached or left the site. Slides out inside an `AnimatePresence`. */
export function GeofenceToast(props: GeofenceToastProps) {
  const { eventType, siteName, distance, timestamp, onDismiss, autoDismissMs = 5000 } = props
  const place = useToastPlace()
  const [firstPlace] = useState(place)
  const dismiss = useEffectEvent(onDismiss)
  useEffect(() => {
    if (autoDismissMs <= 0) return
    const timer = setTimeout(() => dismiss(), autoDismissMs)
    return () => clearTimeout(timer)
  }, [autoDismissMs])

  const look = LOOKS[eventType] ?? OTHER_LOOK
  const EventIcon = look.icon
  return createPortal(
    <MotionDiv
      {...FROM_ABOVE}
      // A sheet that opens or closes takes it along.
      initial={place === firstPlace && FROM_ABOVE.initial}
      transition={SPRING}
      role="status"
      className={
        place === document.body
          ? `fixed inset-x-3 top-[calc(4.5rem+var(--spacing-safe-top))] sm:left-auto sm:w-80 ${MODAL_STYLES.ALERT_Z_INDEX}`
          : 'px-3 py-2'
      }
    >
      <button
        type="button"
        onClick={onDismiss}
        className="relative flex w-full items-start gap-3 overflow-hidden rounded-xl border bg-raised p-4 text-left text-sm shadow-raised"
      >
        {autoDismissMs > 0 && (
          <span
            className={classNames('absolute inset-x-0 top-0 h-0.5 origin-left animate-time-left bg-current', look.tone)}
            style={{ animationDuration: `${autoDismissMs}ms` }}
          />
        )}
        <EventIcon className={classNames('mt-0.5 size-5 shrink-0', look.tone)} />
        <span className="min-w-0 flex-1">
          <span className="block font-semibold">{look.title}</span>
          <span className="block text-muted-foreground">{look.text(siteName, distance)}</span>
        </span>
        <time className="shrink-0 font-mono text-xs text-muted-foreground">{CLOCK.format(timestamp)}</time>
      </button>
    </MotionDiv>,
    place,
  )
}
