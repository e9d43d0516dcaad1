import { Check, ChevronDown, Clock, Handshake, TriangleAlert, X } from 'lucide-react'
import { useState } from 'react'
import { createLogger } from '../../config/logger'
import { useAction } from '../../controllers/useAction'
import { useLiveList } from '../../controllers/useLiveList'
import { useLoad } from '../../controllers/useLoad'
import { useToast } from '../../providers/ToastProvider'
import { vibrateAttention } from '../../services/haptics'
import {
  acknowledgeHandoff,
  getPendingHandoffs,
  readKeptNotes,
  rememberAcknowledgedHandoffLink,
} from '../../services/shiftHandoffService'
import type { ShiftReport } from '../../types/shiftReport'
import { classNames } from '../../utils/classNames'
import { countOf } from '../../utils/countOf'
import { DATE, DAY_AND_TIME } from '../../utils/timeOfDay'
import { AnimatePresence } from '../ui/AnimatePresence'
import { Badge } from '../ui/Badge'
import { Button, IconButton } from '../ui/Button'
import { MotionDiv } from '../ui/MotionDiv'

const logger = createLogger('PendingHandoffBanner')

const FROM_ABOVE = {
  initial: { height: 0, opacity: 0 },
  animate: { height: 'auto', opacity: 1 },
  exit: { height: 0, opacity: 0 },
  transition: { duration: 0.2 },
} as const

interface PendingHandoffBannerProps {
  guardId: string
  siteId: string
}

/** What earlier officers left for this one; each note waits until it is acknowledged. */
export function PendingHandoffBanner({ guardId, siteId }: PendingHandoffBannerProps) {
  const [isExpanded, setIsExpanded] = useState(true)
  const [isDismissed, setIsDismissed] = useState(false)
  const { handoffs, acknowledge } = usePendingHandoffs(guardId, siteId, () => {
    setIsDismissed(false)
    setIsExpanded(true)
    vibrateAttention()
  })

  return (
    <AnimatePresence>
      {handoffs.length > 0 && !isDismissed && (
        <MotionDiv key="banner" {...FROM_ABOVE} className="shrink-0 overflow-hidden border-b bg-primary/5">
          <div className="flex items-center pr-1">
            <button
              type="button"
              aria-expanded={isExpanded}
              onClick={() => setIsExpanded(!isExpanded)}
              className="flex min-h-13 min-w-0 flex-1 items-center gap-3 px-4 py-2 text-left text-sm -outline-offset-2"
            >
              <Handshake className="size-5 shrink-0 text-primary" />
              <span className="min-w-0 flex-1">
                <span className="block font-semibold">Incoming Handoff</span>
                <span className="block text-muted-foreground">
                  {countOf(handoffs.length, 'note')} from previous shift
                </span>
              </span>
              <ChevronDown className={classNames('size-4 transition-transform', isExpanded && 'rotate-180')} />
            </button>
            <IconButton icon={X} label="Dismiss handoff banner" onClick={() => setIsDismissed(true)} />
          </div>
          <AnimatePresence initial={false}>
            {isExpanded && (
              <MotionDiv key="list" {...FROM_ABOVE} className="overflow-hidden">
                <ul className="max-h-[45dvh] space-y-2 overflow-y-auto px-3 pb-3">
                  {handoffs.map((handoff) => (
                    <HandoffCard key={handoff.id} handoff={handoff} onAcknowledge={acknowledge} />
                  ))}
                </ul>
              </MotionDiv>
            )}
          </AnimatePresence>
        </MotionDiv>
      )}
    </AnimatePresence>
  )
}

function usePendingHandoffs(guardId: string, siteId: string, onNews: () => void) {
  const toast = useToast()
  async function readHandoffs() {
    if (!guardId || !siteId) return []
    try {
      const pending = await getPendingHandoffs(guardId, siteId)
      logger.debug('Fetched pending handoffs:', pending.length, siteId)
      return pending
    } catch (error) {
      logger.error('Failed to fetch pending handoffs:', error)
      return []
    }
  }
  // On a bad line, the answer takes longer than a glance at the screen.
  const [kept] = useState(() => readKeptNotes(guardId, siteId))
  const list = useLoad(readHandoffs, [guardId, siteId], kept)
  const { data: handoffs = [], updateData } = list

  // Whoever relieves a colleague begins before that one ends, and writes the note. A read that fails finds none: what is
  // shown stays until it is acknowledged.
  async function lookForNews() {
    const isShown = (note: ShiftReport) =>
      handoffs.some(({ id, handoffNotes }) => id === note.id && handoffNotes === note.handoffNotes)
    const news = (await readHandoffs()).filter((note) => !isShown(note))
    if (news.length === 0) return
    updateData((known) => [...news, ...known.filter(({ id }) => !news.some((note) => note.id === id))])
    onNews()
  }
  const rows = { channelName: `handoff_notes:${siteId}`, table: 'shift_reports', filter: `site_id=eq.${siteId}` }
  useLiveList(siteId ? rows : null, { list, reload: lookForNews, receive: () => void lookForNews() })

  async function acknowledge(reportId: string) {
    if (!(await acknowledgeHandoff(reportId, guardId))) return toast.error('Failed', 'Could not acknowledge handoff')
    // The officer's own report will name it.
    const note = handoffs.find(({ id }) => id === reportId)
    rememberAcknowledgedHandoffLink(guardId, siteId, reportId, note && `${note.guardName}: ${note.handoffNotes}`)
    updateData((known) => known.filter(({ id }) => id !== reportId))
    toast.success('Handoff Acknowledged', 'Previous shift notes confirmed')
  }

  return { handoffs, acknowledge }
}

interface HandoffCardProps {
  handoff: ShiftReport
  onAcknowledge: (reportId: string) => Promise<unknown>
}

function HandoffCard({ handoff, onAcknowledge }: HandoffCardProps) {
  const { isBusy, run: acknowledge } = useAction(() => onAcknowledge(handoff.id), {
    title: 'Error',
    message: 'Failed to acknowledge handoff',
  })
  const { guardName, handoffToGuardId, handoffNotes, shiftEndTime, date, durationHours, status } = handoff
  const ended = shiftEndTime ? DAY_AND_TIME.format(shiftEndTime) : DATE.format(date)
  return (
    <li className="rounded-xl border bg-card p-3 text-sm">
      <div className="flex flex-wrap items-center gap-x-2 gap-y-1">
        <span className="font-semibold">From: {guardName}</span>
        {!handoffToGuardId && (
          <Badge variant="info" size="sm">
            All Officers
          </Badge>
        )}
        <span className="ml-auto flex items-center gap-1 text-xs text-muted-foreground">
          <Clock className="size-3" />
          {ended}
        </span>
      </div>
      {handoffNotes && <p className="mt-2 whitespace-pre-wrap wrap-anywhere">{handoffNotes}</p>}
      <div className="mt-3 flex flex-wrap items-center gap-2">
        <Badge>{Math.round(durationHours * 10) / 10}h shift</Badge>
        {status === 'INCIDENT_REVIEW' && (
          <Badge variant="warning" icon={TriangleAlert}>
            Had Incidents
          </Badge>
        )}
        <Button variant="primary" icon={Check} isBusy={isBusy} onClick={acknowledge} className="ml-auto min-h-12">
          {isBusy ? 'Acknowledging...' : 'Acknowledge Handoff'}
        </Button>
      </div>
    </li>
  )
}
