import { ChevronDown, ChevronUp, TriangleAlert, X } from 'lucide-react'
import { type ComponentProps, type ReactNode, useEffect, useEffectEvent, useRef, useState } from 'react'
import { createPortal } from 'react-dom'
import { ALERT_POPUP_DURATION_MS, HOUR_MS, MINUTE_MS } from '../../config/constants'
import { useNow } from '../../controllers/useNow'
import { usePageVisibility } from '../../controllers/usePageVisibility'
import { useToastPlace } from '../../providers/ToastContainer'
import { answerAdminAlert } from '../../services/alerts/adminAlertInbox'
import { changeStoredAlerts } from '../../services/alerts/adminAlertList'
import { playAttentionTone } from '../../services/haptics'
import type { AdminAlert } from '../../types/alert'
import type { User } from '../../types/user'
import {
  describeAlertTime,
  findAlertPath,
  isGrave,
  isMailed,
  isSameNews,
  listPopUps,
  readAddress,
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
import { CallOfficer } from './CallOfficer'
import { useAgencyAlerts } from './useAgencyAlerts'
import { useDashboardPage } from './useDashboardPage'
import { useHiddenCards } from './useHiddenCards'
import { ignorePress, useUnread } from './useUnread'

interface AlertPopUpProps {
  user: Pick<User, 'id' | 'organizationId'>
  people: User[]
  /** On the phone of somebody on patrol, who may be hiding. */
  isSilent?: boolean
}

/** What administrators must see wherever they are in the office: silent phones, and the other news beside them. */
export function AlertPopUp({ user, people, isSilent = false }: AlertPopUpProps) {
  const { alerts, reload } = useAgencyAlerts({ user })
  const [openedAt] = useState(readTime)
  const [foundId, setFoundId] = useState('')
  useNow(MINUTE_MS)
  const { returns, silences, incidents, routine } = listPopUps(alerts, readTime(), openedAt)
  // The question goes with its alert: a later search for the same officer is another one.
  const found = silences.find(({ id }) => id === foundId)
  const shown = [...returns, ...routine, ...incidents, ...silences]
  const isUnread = useUnread(shown)
  useGraveTone([...silences, ...incidents], isSilent)

  function change(seen: AdminAlert[], news: Partial<AdminAlert>) {
    const ids = seen.map(({ id }) => id)
    changeStoredAlerts((stored) => stored.map((other) => (ids.includes(other.id) ? { ...other, ...news } : other)))
    reload()
  }
  const markSeen = (seen: AdminAlert[]) => change(seen, { read: true })

  const popUps = (
    <div className="contents" onClickCapture={isUnread ? ignorePress : undefined}>
      <NewestAlert waiting={returns} people={people} markSeen={markSeen} />
      {/* Above those that stand for hours, of which a form leaves little in sight. */}
      <NewestAlert waiting={routine} people={people} markSeen={markSeen} />
      <NewestAlert waiting={incidents} people={people} markSeen={markSeen} />
      {/* Each is looked for by somebody: none may hide another. */}
      <CountedAlerts alerts={silences} className="max-h-[min(16rem,30dvh)] in-[[role=dialog]]:max-h-none">
        <PopUpPlace>
          <AnimatePresence>
            {silences.map((alert) => (
              <MotionDiv key={alert.id} {...FROM_RIGHT_MOTION} className="not-last:mb-2">
                <AlertCard
                  alert={alert}
                  isMailed={isMailed(alert, people)}
                  onClose={() => change([alert], { hiddenUntil: readTime() + HOUR_MS })}
                  onFound={() => setFoundId(alert.id)}
                />
              </MotionDiv>
            ))}
          </AnimatePresence>
        </PopUpPlace>
      </CountedAlerts>
    </div>
  )
  return (
    <>
      {/* Those that pass by themselves wait until the page is in sight again. In the question whether one officer is safe,
          the others would be mistaken for them. */}
      {!found && silences.length + incidents.length > 0 ? <InSight alerts={shown}>{popUps}</InSight> : popUps}
      {found && (
        <ConfirmDialog
          title={`Is ${readSender(found)} safe?`}
          confirmLabel="Confirm"
          onConfirm={() => answerAdminAlert(found.id).then(reload)}
          onClose={() => setFoundId('')}
        >
          The alert leaves all screens, and nobody is asked to look for the officer any more.
        </ConfirmDialog>
      )}
    </>
  )
}

/** Those in sight; it outlives a look into another part of the app. */
let soundedIds: string[] = []

/** Whoever watches the room may have another window in front. Calls for help have their siren. */
function useGraveTone(alerts: AdminAlert[], isSilent: boolean): void {
  const ids = alerts.map(({ id }) => id).join()
  useEffect(() => {
    const current = ids ? ids.split(',') : []
    if (!isSilent && current.some((id) => !soundedIds.includes(id))) playAttentionTone()
    soundedIds = current
  }, [ids, isSilent])
}

interface NewestAlertProps {
  /** Newest first. */
  waiting: AdminAlert[]
  people: User[]
  markSeen: (alerts: AdminAlert[]) => void
}

/** One alert after another: routine ones for a moment, grave ones until somebody has seen them. */
function NewestAlert({ waiting, people, markSeen }: NewestAlertProps) {
  const box = useRef<HTMLDivElement>(null)
  const [newest] = waiting
  /** Turned to by hand, until something newer comes. */
  const [turned, setTurned] = useState<{ to?: AdminAlert; newestId?: string }>({})
  const alert = waiting.find(({ id }) => id === turned.to?.id && newest?.id === turned.newestId) ?? newest
  const isPassing = alert && !isGrave(alert)
  const close = () => alert && markSeen(isPassing ? waiting.filter((other) => isSameNews(other, alert)) : [alert])

  const passingId = isPassing ? alert.id : undefined
  const pass = useEffectEvent(() => {
    if (isInSight(box.current)) close()
  })
  const isPageVisible = usePageVisibility()
  useEffect(() => {
    // Whoever comes back to the page has the whole time to read.
    if (!passingId || !isPageVisible) return
    const timer = setInterval(() => pass(), ALERT_POPUP_DURATION_MS)
    return () => clearInterval(timer)
  }, [passingId, isPageVisible])

  return (
    <PopUpPlace ref={box}>
      <AnimatePresence mode="wait">
        {alert && (
          <MotionDiv key={alert.id} {...FROM_RIGHT_MOTION}>
            <AlertCard
              alert={alert}
              isMailed={isMailed(alert, people)}
              waitingCount={waiting.length - 1}
              onNext={() =>
                setTurned({ to: waiting[(waiting.indexOf(alert) + 1) % waiting.length], newestId: newest?.id })
              }
              onClose={close}
            />
          </MotionDiv>
        )}
      </AnimatePresence>
    </PopUpPlace>
  )
}

/** In the page's flow: it would lie over what a hand is after. At its lower edge, so that nothing above it moves. */
function PopUpPlace({ className, ...others }: ComponentProps<'div'>) {
  return (
    <div
      {...others}
      className={classNames(
        '@container shrink-0 overflow-x-clip px-3 pt-2 empty:hidden in-[[role=dialog]]:px-5! xl:px-6 xl:pb-3 min-[112rem]:[zoom:1.4]',
        className,
      )}
    />
  )
}

interface InSightProps {
  alerts: AdminAlert[]
  children: ReactNode
}

function InSight({ alerts, children }: InSightProps) {
  const place = useToastPlace()
  const isInDialog = place.closest('[role=dialog]') !== null
  return createPortal(isInDialog ? <DialogAlerts alerts={alerts}>{children}</DialogAlerts> : children, place)
}

/** Between a dialog's question and its buttons, they must be no part of it, and leave a form its room. */
function DialogAlerts({ alerts, children }: InSightProps) {
  return (
    <div className="border-t bg-background/60">
      <CountedAlerts title="Alerts" alerts={alerts} className="max-h-[26dvh] pb-2">
        {children}
      </CountedAlerts>
    </div>
  )
}

interface CountedAlertsProps extends InSightProps {
  title?: string
  className: string
}

/** A list that scrolls, and says how many of its alerts are out of sight. */
function CountedAlerts({ title, alerts, className, children }: CountedAlertsProps) {
  const { list, measure, below, above, showNext, showFirst } = useHiddenCards<HTMLDivElement>(alerts)
  return (
    <>
      {(title || below + above > 0) && (
        <div className="flex shrink-0 gap-6 px-3 pt-2 text-label text-muted-foreground uppercase in-[[role=dialog]]:px-5! xl:px-6">
          <span className="flex-1">{title}</span>
          <HiddenAlerts count={above} place="above" onShow={showFirst} />
          <HiddenAlerts count={below} place="below" onShow={showNext} />
        </div>
      )}
      <div ref={list} onScroll={measure} className={classNames('shrink-0 overflow-y-auto', className)}>
        {children}
      </div>
    </>
  )
}

interface HiddenAlertsProps {
  count: number
  place: 'above' | 'below'
  onShow: () => void
}

function HiddenAlerts({ count, place, onShow }: HiddenAlertsProps) {
  if (count === 0) return null
  const Arrow = place === 'above' ? ChevronUp : ChevronDown
  return (
    <button
      type="button"
      onClick={onShow}
      className="relative flex items-center gap-1 text-warning uppercase after:absolute after:-inset-x-3 after:-inset-y-2"
    >
      {count} more {place}
      <Arrow aria-hidden className="size-4" />
    </button>
  )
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
  waitingCount?: number
  onNext?: () => void
  /** Here alone. */
  onClose: () => void
  /** Of a silent phone alone. */
  onFound?: () => void
}

/** Low, so that it covers little, but who, where and what come before all else; a press shows the rest, or the page. */
function AlertCard({ alert, isMailed, waitingCount = 0, onNext, onClose, onFound }: AlertCardProps) {
  const [isWhole, setIsWhole] = useState(false)
  // Whoever looks up a silent officer's number still has to say that they are safe, and whoever goes on with a form has not
  // looked.
  const openPage = useDashboardPage(onFound ? undefined : onClose)
  useNow(MINUTE_MS)
  const isOvertime = (alert.type as string) === 'OVERTIME'
  const path = findAlertPath(alert)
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
        <div className="min-w-0 flex-1">
          <button
            type="button"
            onClick={() => (path ? openPage(path) : setIsWhole(true))}
            className={classNames(
              'min-h-6 w-full text-left text-sm font-bold wrap-anywhere',
              !isWhole && !onFound && 'line-clamp-2',
            )}
          >
            {alert.details}
          </button>
          {/* On phones below the icon, too: so its lines are as few as can be. */}
          <div className="mt-0.5 flex flex-wrap items-center gap-x-2 gap-y-1 @max-md:-ml-8">
            <Badge size="sm" variant={isOvertime ? 'danger' : 'warning'}>
              {alert.type} ALERT
            </Badge>
            {waitingCount > 0 && (
              <button type="button" onClick={onNext} className="relative flex after:absolute after:-inset-2">
                <Badge size="sm">+{waitingCount} more</Badge>
              </button>
            )}
            {isGrave(alert) && readAddress(alert) && (
              <span className={classNames('text-xs', !onFound && 'truncate')}>{readAddress(alert)}</span>
            )}
            <span className="font-mono text-xs text-muted-foreground">{describeAlertTime(alert)}</span>
            {isMailed && <span className="text-xs text-muted-foreground">Email sent to Admin.</span>}
          </div>
        </div>
        {path && (
          <Button variant="link" size="sm" className="shrink-0 @max-3xl:hidden" onClick={() => openPage(path)}>
            View details
          </Button>
        )}
        {onFound && (
          <div className="mt-2 flex shrink-0 flex-wrap gap-2 @3xl:mt-0">
            <Button size="sm" onClick={onFound}>
              {readSender(alert)} is safe
            </Button>
            <CallOfficer alert={alert} size="sm" />
          </div>
        )}
      </div>
      <IconButton icon={X} label="Close alert" size="sm" onClick={onClose} />
    </div>
  )
}
