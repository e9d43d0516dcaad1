import { ChevronDown, ChevronUp, MapPin, Siren } from 'lucide-react'
import { useAction } from '../../controllers/useAction'
import { useNow } from '../../controllers/useNow'
import type { AdminAlert } from '../../types/alert'
import { describeAlertTime, findAlertPath, readAddress, readSender } from '../../utils/adminAlerts'
import { AnimatePresence } from '../ui/AnimatePresence'
import { Button, IconButton } from '../ui/Button'
import { MotionDiv } from '../ui/MotionDiv'
import { FROM_RIGHT_MOTION } from '../ui/motionPresets'
import { CallOfficer } from './CallOfficer'
import { useHiddenCards } from './useHiddenCards'
import { ignorePress, useUnread } from './useUnread'

const AGE_TICK_MS = 30_000

interface EmergencyAlertOverlayProps {
  activeAlerts: AdminAlert[]
  onAcknowledge: (alertId: string) => Promise<void>
  /** Without it there is no screen with a map. */
  onViewOnMap?: (officerId: string) => void
  /** Shows what the alert is about. */
  onOpen: (alert: AdminAlert) => void
}

/** One card for each unanswered call for help. The page beneath stays usable. */
export function EmergencyAlertOverlay({ activeAlerts, ...actions }: EmergencyAlertOverlayProps) {
  const { list, measure, below, above, showNext, showFirst } = useHiddenCards<HTMLElement>(activeAlerts)
  const isUnread = useUnread(activeAlerts)
  return (
    <>
      <section
        ref={list}
        aria-label={activeAlerts.length > 0 ? 'Emergency alerts' : undefined}
        aria-live="assertive"
        onScroll={measure}
        onClickCapture={isUnread ? ignorePress : undefined}
        className="scrollbar-hide relative -mx-5 flex min-h-0 flex-col gap-3 overflow-y-auto px-5 empty:hidden"
      >
        <AnimatePresence>
          {activeAlerts.map((alert) => (
            <MotionDiv key={alert.id} {...FROM_RIGHT_MOTION} className="pointer-events-auto shrink-0">
              <SosCard alert={alert} isUnread={isUnread} {...actions} />
            </MotionDiv>
          ))}
        </AnimatePresence>
      </section>
      {below > 0 ? (
        <Button variant="destructive" icon={ChevronDown} className="pointer-events-auto" onClick={showNext}>
          {below} more below
        </Button>
      ) : (
        above > 0 && (
          <Button variant="destructive" icon={ChevronUp} className="pointer-events-auto" onClick={showFirst}>
            {above} more above
          </Button>
        )
      )}
    </>
  )
}

type SosCardProps = Omit<EmergencyAlertOverlayProps, 'activeAlerts'> & { alert: AdminAlert; isUnread: boolean }

function SosCard({ alert, isUnread, onAcknowledge, onViewOnMap, onOpen }: SosCardProps) {
  const acknowledge = useAction(() => onAcknowledge(alert.id), { title: 'Not Acknowledged' })
  useNow(AGE_TICK_MS)
  const sender = readSender(alert)
  const rest = alert.details.slice(sender.length).replace(/^ at /, '')
  return (
    <div
      role="alertdialog"
      aria-label={`Emergency SOS from ${sender}`}
      className="relative overflow-hidden rounded-2xl border border-destructive-strong bg-raised p-3 pb-4 shadow-raised sm:p-4 sm:pb-5"
    >
      <div className="flex items-start gap-3">
        <span className="grid size-12 shrink-0 animate-pulse place-items-center rounded-xl bg-destructive-strong text-white">
          <Siren className="size-6" />
        </span>
        <div className="min-w-0 flex-1">
          <p className="text-label text-destructive uppercase">Critical SOS</p>
          <h2 className="text-lg leading-tight font-bold wrap-anywhere">{sender}</h2>
          {rest && <p className="mt-1 line-clamp-8 text-sm wrap-anywhere">{rest}</p>}
          {readAddress(alert) && <p className="mt-1 text-sm wrap-anywhere">{readAddress(alert)}</p>}
          <p className="mt-1 font-mono text-xs text-muted-foreground">{describeAlertTime(alert)}</p>
          {findAlertPath(alert) && (
            <Button variant="link" size="sm" className="-ml-3" aria-disabled={isUnread} onClick={() => onOpen(alert)}>
              View incident
            </Button>
          )}
        </div>
      </div>
      <div className="mt-1 flex gap-2 sm:mt-4">
        <Button
          variant="destructive"
          aria-label="Acknowledge emergency alert"
          className="flex-1"
          isBusy={acknowledge.isBusy}
          aria-disabled={isUnread}
          onClick={acknowledge.run}
        >
          ACKNOWLEDGE
        </Button>
        {onViewOnMap && (
          <IconButton
            icon={MapPin}
            label="View officer on map"
            variant="secondary"
            aria-disabled={isUnread}
            onClick={() => onViewOnMap(alert.officer_id)}
          />
        )}
        <CallOfficer alert={alert} />
      </div>
      <div aria-hidden className="absolute inset-x-0 bottom-0 h-1 bg-destructive-strong/20">
        <div className="h-full w-1/3 animate-sweep bg-destructive-strong" />
      </div>
    </div>
  )
}
