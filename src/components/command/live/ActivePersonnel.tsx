import { Users } from 'lucide-react'
import { useEffect, useEffectEvent, useState } from 'react'
import { useNavigate, useSearchParams } from 'react-router'
import { HOUR_MS } from '../../../config/constants'
import { createLogger } from '../../../config/logger'
import { useToast } from '../../../providers/ToastProvider'
import { isSilenceTold } from '../../../services/alerts/adminAlertInbox'
import { endPatrolAsAdmin } from '../../../services/guardService'
import type { ActiveGuard } from '../../../types/guard'
import { readTime } from '../../../utils/clock'
import { readFailureMessage } from '../../../utils/describeFailure'
import { formatDuration } from '../../../utils/formatDuration'
import { Button } from '../../ui/Button'
import { Card } from '../../ui/Card'
import { ConfirmDialog } from '../../ui/ConfirmDialog'
import { EmptyState } from '../../ui/EmptyState'
import { LoadingState } from '../../ui/LoadingState'
import { Notice } from '../../ui/Notice'
import { GuardRow, readSilence } from './GuardRow'
import { OfficerChatViewer } from './OfficerChatViewer'
import type { useLiveGuards } from './useLiveGuards'

const logger = createLogger('SimpleLiveOps')

/** Whoever is on patrol for longer has probably forgotten to end it. */
const LONG_WATCH_MS = 12 * HOUR_MS

interface ActivePersonnelProps {
  title: string
  organizationId: string | undefined
  live: ReturnType<typeof useLiveGuards>
  /** Those of them that pass the filter. */
  guards: ActiveGuard[]
  isFiltered: boolean
  onClearFilter: () => void
  /** Another screen has led to one of them, who must be in sight. */
  onLinked: () => void
  onManageTimecards?: (guardId: string) => void
  className?: string
}

/** The officers on duty, each with what can be done about their shift. */
export function ActivePersonnel(props: ActivePersonnelProps) {
  const { title, organizationId, live, guards, isFiltered, onClearFilter, onLinked, onManageTimecards, className } =
    props
  const toast = useToast()
  const [selectedId, setSelectedId] = useState<string | null>(null)
  // The pin of a call for help leads to its officer, pressed again, too.
  const [search] = useSearchParams()
  const navigate = useNavigate()
  const linkedId = search.get('officer')
  const openLinked = useEffectEvent((id: string) => {
    setSelectedId(id)
    onLinked()
    if (!live.loadError && !live.guards.some((guard) => guard.id === id)) {
      toast.info('Not on Patrol', 'The watch has ended. The incident shows where the call came from.')
    }
    // Left in the address, the officer would open again at each visit.
    void navigate({ search: '', hash: '#/live' }, { replace: true })
  })
  useEffect(() => {
    if (linkedId && !live.isLoading) openLinked(linkedId)
  }, [linkedId, live.isLoading])
  const [chatTarget, setChatTarget] = useState<Pick<ActiveGuard, 'id' | 'name' | 'shiftStartTime'> | null>(null)
  const [asked, setEndQuestion] = useState<ActiveGuard | null>(null)
  // It is about that watch alone: the officer may have ended it meanwhile, and begun the next.
  const endQuestion = live.guards.find(
    ({ id, shiftStartTime }) => id === asked?.id && shiftStartTime === asked.shiftStartTime,
  )
  const patrolEnd = usePatrolEnd(organizationId, (guardId) => {
    live.remove(guardId)
    setSelectedId((selected) => (selected === guardId ? null : selected))
    void live.reload()
  })

  return (
    <Card
      isFlush
      title={title}
      className={className}
      actions={
        isFiltered && (
          <Button variant="link" size="sm" onClick={onClearFilter}>
            Clear filter ({guards.length} shown)
          </Button>
        )
      }
    >
      {live.loadError && (
        <Notice
          tone="destructive"
          className="m-4"
          action={
            <Button size="sm" onClick={() => void live.reload()}>
              Try again
            </Button>
          }
        >
          {live.loadError}
        </Notice>
      )}
      {live.isLoading ? (
        <LoadingState />
      ) : guards.length > 0 ? (
        <ul>
          {guards.map((guard) => (
            <GuardRow
              key={guard.id}
              guard={guard}
              isSelected={guard.id === selectedId}
              isEndingPatrol={guard.id === patrolEnd.endingId}
              onSelect={(id) => setSelectedId(id === selectedId ? null : id)}
              onViewChat={setChatTarget}
              onEndPatrol={setEndQuestion}
              onManageTimecards={onManageTimecards}
            />
          ))}
        </ul>
      ) : (
        !live.loadError && <NoGuards isFiltered={isFiltered} />
      )}
      {endQuestion && (
        <ConfirmDialog
          title={`End the watch of ${endQuestion.name}?`}
          confirmLabel="End Watch"
          isDestructive
          onClose={() => setEndQuestion(null)}
          // The row's own button shows how it goes on.
          onConfirm={async () => void patrolEnd.end(endQuestion)}
        >
          It can't be taken up again. From then on nobody is told when the phone falls silent.
        </ConfirmDialog>
      )}
      {chatTarget && (
        <OfficerChatViewer
          isOpen
          onClose={() => setChatTarget(null)}
          officerId={chatTarget.id}
          officerName={chatTarget.name}
          shiftStartTime={chatTarget.shiftStartTime}
        />
      )}
    </Card>
  )
}

function NoGuards({ isFiltered }: { isFiltered: boolean }) {
  return isFiltered ? (
    <EmptyState icon={Users} title="No guards match filter" description="Try clearing the filter to see all guards" />
  ) : (
    <div className="pb-6">
      <EmptyState icon={Users} title="No active guards" description="Guards will appear here when they start patrol" />
      <p className="flex items-center justify-center gap-2 text-sm text-muted-foreground">
        <span aria-hidden className="size-2 animate-pulse rounded-full bg-success" />
        Monitoring for activity
      </p>
    </div>
  )
}

/** One patrol is ended at a time. */
function usePatrolEnd(organizationId: string | undefined, onEnded: (guardId: string) => void) {
  const toast = useToast()
  const [endingId, setEndingId] = useState<string | null>(null)

  async function end(guard: ActiveGuard) {
    const { id, name, shiftStartTime } = guard
    if (!organizationId || endingId) return
    setEndingId(id)
    try {
      await endPatrolAsAdmin(id, organizationId)
      const workedMs = readTime() - (shiftStartTime ?? readTime())
      // Either way the officer may have gone home long ago.
      const silentMs = readSilence(guard, readTime())
      const hint = `${formatDuration(workedMs)} are recorded. If the watch ended earlier, correct the hours in the timesheet.`
      const isDoubtful = workedMs > LONG_WATCH_MS || silentMs > 0
      const message = `${name} was taken off patrol.${isDoubtful ? ` ${hint}` : ''}`
      if (silentMs > 0 && !(await isSilenceTold(id, guard.heardAt))) {
        // The server tells of officers on patrol alone.
        const warning = `The phone has been silent for ${formatDuration(silentMs)}. Make sure that ${name} is safe: no alert will tell.`
        // The next desk has to read it, too.
        const duration = 12 * HOUR_MS
        toast.addToast({ type: 'warning', title: 'Patrol Ended', message: `${warning} ${message}`, duration })
      } else toast.success('Patrol Ended', message)
      onEnded(id)
    } catch (error) {
      logger.error('Failed to end patrol from live ops:', error)
      toast.error('End Patrol Failed', readFailureMessage(error, 'Could not end patrol.'))
    } finally {
      setEndingId(null)
    }
  }
  return { endingId, end }
}
