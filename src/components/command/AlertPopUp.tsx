import { TriangleAlert, X } from 'lucide-react'
import { type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { ALERT_POPUP_DURATION_MS, MINUTE_MS } from '../../config/constants'
import { useNow } from '../../controllers/useNow'
import { useToastPlace } from '../../providers/ToastContainer'
import { answerAdminAlert } from '../../services/alerts/adminAlertInbox'
import { changeStoredAlerts } from '../../services/alerts/adminAlertList'
import type { AdminAlert } from '../../types/alert'
import type { User } from '../../types/user'
import {
  describeAlertTime,
  findAlertPath,
  isGrave,
  isMailed,
  isSameNews,
  listPopUps,
  readSender,
} from '../../utils/adminAlerts'
import { classNames } from '../../utils/classNames'
import { readTime } from '../../utils/clock'
import { AnimatePresence } from '../ui/AnimatePresence'
import { Badge } from '../ui/Badge'
import { Button, IconButton } from '../ui/Button'
import { ConfirmDialog } from '../ui/ConfirmDialog'
import { MotionDiv } from '../ui/MotionDiv'
import { FROM_RIGHT_MOTION } from '../ui/motionPresets'
import { useAgencyAlerts } from './useAgencyAlerts'
import { useDashboardPage } from './useDashboardPage'

/** What administrators must see wherever they are in the office: silent phones, and the other news beside them. */
export function AlertPopUp({ user, people }: { user: Pick<User, 'id' | 'organizationId'>; people: User[] }) {
  const { alerts, reload } = useAgencyAlerts({ user })
  const [openedAt] = useState(readTime)
  const [found, setFound] = useState<AdminAlert | null>(null)
  const { silences, news } = listPopUps(alerts, readTime(), openedAt)
  const unasked = silences.filter(({ id }) => id !== found?.id)

  function markSeen(seen: AdminAlert[]) {
    const ids = seen.map(({ id }) => id)
    changeStoredAlerts((stored) => stored.map((other) => (ids.includes(other.id) ? { ...other, read: true } : other)))
    reload()
  }

  const popUps = (
    <>
      <NewestAlert waiting={unasked} people={people} markSeen={markSeen} onFound={setFound} />
      <NewestAlert waiting={news} people={people} markSeen={markSeen} />
    </>
  )
  return (
    <>
      {/* Those that pass by themselves wait until the page is in sight again. */}
      {[...unasked, ...news].some(isGrave) ? <InSight>{popUps}</InSight> : popUps}
      {found && (
        <ConfirmDialog
          title={`Is ${readSender(found)} safe?`}
          confirmLabel="Confirm"
          onConfirm={() => answerAdminAlert(found.id).then(reload)}
          onClose={() => setFound(null)}
        >
          The alert leaves all screens, and nobody is asked to look for the officer any more.
        </ConfirmDialog>
      )}
    </>
  )
}

interface NewestAlertProps {
  waiting: AdminAlert[]
  people: User[]
  markSeen: (alerts: AdminAlert[]) => void
  onFound?: (alert: AdminAlert) => void
}

/** One alert after another: routine ones for a moment, grave ones until somebody has seen them. */
function NewestAlert({ waiting, people, markSeen, onFound }: NewestAlertProps) {
  const box = useRef<HTMLDivElement>(null)
  const openPage = useDashboardPage()
  const [alert] = waiting
  const isPassing = alert && !isGrave(alert)
  const close = () => alert && markSeen(isPassing ? waiting.filter((other) => isSameNews(other, alert)) : [alert])
  const isSilence = Boolean(onFound) && !isPassing

  const passingId = isPassing ? alert.id : undefined
  const pass = useEffectEvent(() => {
    if (isInSight(box.current)) close()
  })
  useEffect(() => {
    if (!passingId) return
    const timer = setInterval(() => pass(), ALERT_POPUP_DURATION_MS)
    return () => clearInterval(timer)
  }, [passingId])

  return (
    // In the page's flow: it would lie over what a hand is after. At its lower edge, so that nothing above it moves.
    <div
      ref={box}
      className="@container shrink-0 overflow-x-clip px-3 pt-2 empty:hidden xl:px-6 xl:pb-3 min-[112rem]:[zoom:1.4]"
    >
      <AnimatePresence mode="wait">
        {alert && (
          <MotionDiv key={alert.id} {...FROM_RIGHT_MOTION}>
            <AlertCard
              alert={alert}
              isMailed={isMailed(alert, people)}
              waitingCount={waiting.length - 1}
              onClose={close}
              onFound={isSilence ? () => onFound?.(alert) : undefined}
              onOpen={() => {
                // Whoever looks up a silent officer's number still has to say that they are safe.
                if (!isSilence) close()
                openPage(findAlertPath(alert))
              }}
            />
          </MotionDiv>
        )}
      </AnimatePresence>
    </div>
  )
}

function InSight({ children }: { children: ReactNode }) {
  return createPortal(children, useToastPlace())
}

/** Neither in a page that lies behind others, nor under a dialog. */
function isInSight(box: HTMLElement | null): boolean {
  if (!box || document.visibilityState !== 'visible') return false
  const { x, y, width, height } = box.getBoundingClientRect()
  const top = document.elementFromPoint(x + width / 2, y + height / 2)
  return !top || box.contains(top)
}

interface AlertCardProps {
  alert: AdminAlert
  isMailed: boolean
  /** Severe ones that nobody has seen either, or more of the same. */
  waitingCount: number
  onOpen: () => void
  /** Here alone. */
  onClose: () => void
  /** Of a silent phone alone. */
  onFound?: () => void
}

/** Two lines, so that it covers little; a press shows the rest, or the page that it is about. */
function AlertCard({ alert, isMailed, waitingCount, onOpen, onClose, onFound }: AlertCardProps) {
  const [isWhole, setIsWhole] = useState(false)
  useNow(MINUTE_MS)
  const isOvertime = (alert.type as string) === 'OVERTIME'
  const hasPage = findAlertPath(alert) !== null
  return (
    <div
      role="alert"
      className={classNames(
        'flex items-start gap-3 rounded-2xl border bg-raised py-2 pr-2 pl-4 shadow-raised @3xl:items-center',
        isOvertime ? 'border-destructive/60' : 'border-warning/60',
      )}
    >
      <TriangleAlert
        aria-hidden
        className={classNames('mt-0.5 size-5 shrink-0 @3xl:mt-0', isOvertime ? 'text-destructive' : 'text-warning')}
      />
      <div className="min-w-0 flex-1 @3xl:flex @3xl:items-center @3xl:gap-4">
        <div className="flex shrink-0 flex-wrap items-center gap-x-2 gap-y-1">
          <Badge size="sm" variant={isOvertime ? 'danger' : 'warning'}>
            {alert.type} ALERT
          </Badge>
          {waitingCount > 0 && <Badge size="sm">+{waitingCount} more</Badge>}
          <span className="font-mono text-xs text-muted-foreground">{describeAlertTime(alert)}</span>
          {isMailed && <span className="text-xs text-muted-foreground">Email sent to Admin.</span>}
        </div>
        <button
          type="button"
          onClick={hasPage ? onOpen : () => setIsWhole(true)}
          className={classNames(
            'mt-0.5 min-h-6 w-full text-left text-sm font-bold wrap-anywhere @3xl:mt-0',
            !isWhole && 'line-clamp-2',
          )}
        >
          {alert.details}
        </button>
        {hasPage && (
          <Button variant="link" size="sm" className="shrink-0 @max-3xl:hidden" onClick={onOpen}>
            View details
          </Button>
        )}
        {onFound && (
          <Button size="sm" className="mt-2 shrink-0 @3xl:mt-0 @3xl:ml-auto" onClick={onFound}>
            Officer is safe
          </Button>
        )}
      </div>
      <IconButton icon={X} label="Close alert" size="sm" onClick={onClose} />
    </div>
  )
}
