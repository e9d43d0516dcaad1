import { ChevronUp, X } from 'lucide-react'
import { type ReactNode, useContext, useEffect, useLayoutEffect, useMemo, useRef, useState } from 'react'
import type { LogEntry } from '../../types/log'
import type { ShiftLimits } from '../../types/patrol'
import type { User } from '../../types/user'
import { splitIntoBatches } from '../../utils/batches'
import { formatReportDateTime } from '../../utils/reports/reportDateTime'
import { isStoragePath } from '../../utils/storedPictures'
import { AnimatePresence } from '../ui/AnimatePresence'
import { Button, IconButton } from '../ui/Button'
import { DrawnWhenNear } from '../ui/DrawnWhenNear'
import { MotionDiv } from '../ui/MotionDiv'
import { FADE_MOTION, SIDE_PANEL_MOTION } from '../ui/motionPresets'
import { ReportTimeZone } from '../ui/reportTimeZone'
import { DictationPanel } from './DictationPanel'
import { EntryCard } from './EntryCard'
import type { OpenedImages, OpenFiles } from './EntryMedia'
import { isShownEntry } from './entryRules'
import { LogImageViewer } from './LogImageViewer'
import { LogVideoViewer } from './LogVideoViewer'
import { ShiftLimitBanner } from './ShiftLimitBanner'
import { useMediaPrefetch } from './useMediaPrefetch'
import { useNoteWork } from './useNoteWork'
import type { OpenedVideo } from './VideoThumb'

const START = { year: undefined, weekday: 'short' } as const
/** An officer this far (px) above the newest entry is reading older ones. */
const AWAY_PX = 100
/** So many cards are drawn at a time. */
const BLOCK_LENGTH = 20
const USUAL_CARD_REM = 9
const SETTLING_MS = 500

interface LogFeedOverlayProps {
  /** Oldest first. */
  logs: LogEntry[]
  /** Those that only this device has so far. */
  queuedIds?: string[]
  user: Pick<User, 'name' | 'avatar'>
  /** Milliseconds. */
  shiftStartTime: number
  assignedSiteName: string
  isOpen: boolean
  onClose: () => void
  /** Fills its container, without the panel around it. */
  embedded?: boolean
  isRecording?: boolean
  currentTranscript?: string
  onUpdateLog?: (entryId: string, content: string) => Promise<void>
  onDeleteLog?: (entryId: string) => Promise<void>
  onLoadOlderLogs?: () => void
  hasMoreDbLogs?: boolean
  isLoadingMoreLogs?: boolean
  shiftLimits?: ShiftLimits
  onRequestExtension?: () => void
  onEndShift?: () => void
}

/** The officer's timeline of the shift: a panel over the patrol screen, or a part of a report. */
export function LogFeedOverlay(props: LogFeedOverlayProps) {
  const { logs, user, isOpen, onClose, embedded = false, shiftLimits, onRequestExtension, onEndShift } = props
  const shownLogs = useMemo(() => logs.filter((entry) => isShownEntry(entry, user.name)), [logs, user.name])
  const blocks = useMemo(() => splitIntoBatches(shownLogs, BLOCK_LENGTH), [shownLogs])
  const notes = useNoteWork(props.onUpdateLog, props.onDeleteLog)
  const [openImages, setOpenImages] = useState<OpenedImages | null>(null)
  const [openVideo, setOpenVideo] = useState<OpenedVideo | null>(null)
  const openFiles = useMemo<OpenFiles>(() => ({ showImages: setOpenImages, showVideo: setOpenVideo }), [])
  useMediaPrefetch(shownLogs, user.avatar)

  const feed = (
    <Feed {...props} entryCount={logs.length}>
      {blocks.map((entries, index) => (
        <DrawnWhenNear
          key={entries[0]?.id}
          heightRem={entries.length * USUAL_CARD_REM}
          isNear={index === (embedded ? 0 : blocks.length - 1)}
        >
          {() => (
            <ol className="space-y-2.5">
              {entries.map((entry) => (
                <EntryCard
                  key={entry.id}
                  entry={entry}
                  officerName={user.name}
                  officerAvatar={user.avatar}
                  draft={notes.drafts.find(({ id }) => id === entry.id)?.text}
                  isDeleting={notes.deletingId === entry.id}
                  isQueued={props.queuedIds?.includes(entry.id) === true}
                  noteWork={notes.work}
                  openFiles={openFiles}
                />
              ))}
            </ol>
          )}
        </DrawnWhenNear>
      ))}
    </Feed>
  )
  return (
    <>
      {embedded ? (
        feed
      ) : (
        <AnimatePresence initial={false}>
          {isOpen && (
            <MotionDiv key="backdrop" {...FADE_MOTION} className="absolute inset-0 z-bar" onClick={onClose}>
              <div className="size-full bg-night/60 md:backdrop-blur-sm" />
            </MotionDiv>
          )}
          {isOpen && (
            <MotionDiv
              key="panel"
              {...SIDE_PANEL_MOTION}
              role="region"
              aria-label="Timeline Log"
              className="absolute inset-y-0 right-0 z-bar flex w-full flex-col border-l bg-background md:w-96 lg:w-112"
            >
              <header className="flex shrink-0 items-center border-b py-1 pr-2 pl-4">
                <h2 className="flex-1 font-semibold">Timeline Log</h2>
                <IconButton icon={X} label="Close timeline" onClick={onClose} />
              </header>
              {shiftLimits && onRequestExtension && onEndShift && (
                <ShiftLimitBanner
                  limits={shiftLimits}
                  onRequestExtension={onRequestExtension}
                  onEndShift={onEndShift}
                />
              )}
              {feed}
            </MotionDiv>
          )}
        </AnimatePresence>
      )}
      {openImages && (
        <LogImageViewer {...openImages} isStoragePath={isStoragePath} onClose={() => setOpenImages(null)} />
      )}
      {openVideo && <LogVideoViewer {...openVideo} onClose={() => setOpenVideo(null)} />}
    </>
  )
}

interface FeedProps extends LogFeedOverlayProps {
  entryCount: number
  children: ReactNode
}

function Feed({ entryCount, children, ...props }: FeedProps) {
  const timeZone = useContext(ReportTimeZone)
  const { user, shiftStartTime, assignedSiteName, embedded = false, isRecording = false, isLoadingMoreLogs } = props
  const { list, content, follow } = useNewestInSight(entryCount, !embedded)
  return (
    // biome-ignore lint/a11y/noNoninteractiveTabindex: the list must scroll by keyboard too.
    <div ref={list} tabIndex={0} onScroll={follow} className="min-h-0 flex-1 overflow-y-auto p-3 -outline-offset-2">
      <p className="mb-3 text-center text-xs text-muted-foreground">
        Shift Started at {assignedSiteName} • {formatReportDateTime(shiftStartTime, START, timeZone)}
      </p>
      {props.hasMoreDbLogs && (
        <Button
          icon={ChevronUp}
          isBusy={isLoadingMoreLogs}
          disabled={isLoadingMoreLogs}
          onClick={() => props.onLoadOlderLogs?.()}
          className="mb-3 w-full"
        >
          {isLoadingMoreLogs ? 'Loading older entries…' : 'Load older entries from server'}
        </Button>
      )}
      <div ref={content} className="space-y-2.5">
        {children}
      </div>
      {isRecording && <DictationPanel user={user} transcript={props.currentTranscript ?? ''} />}
    </div>
  )
}

/** Keeps the newest entry in sight as entries arrive, unless the officer reads older ones. */
function useNewestInSight(entryCount: number, startsAtEnd: boolean) {
  const list = useRef<HTMLDivElement>(null)
  const content = useRef<HTMLDivElement>(null)
  const isAway = useRef(false)
  const knownCount = useRef(entryCount)

  useLayoutEffect(() => {
    if (!startsAtEnd || !content.current) return
    // Cards get their true height as they are drawn, which takes some frames.
    const observer = new ResizeObserver(() => list.current?.scrollTo({ top: list.current.scrollHeight }))
    observer.observe(content.current)
    const timer = setTimeout(() => observer.disconnect(), SETTLING_MS)
    return () => {
      observer.disconnect()
      clearTimeout(timer)
    }
  }, [startsAtEnd])
  useEffect(() => {
    const hasGrown = entryCount > knownCount.current
    knownCount.current = entryCount
    if (hasGrown && !isAway.current) {
      list.current?.scrollTo({ top: list.current.scrollHeight, behavior: 'smooth' })
    }
  }, [entryCount])

  function follow() {
    if (!list.current) return
    const { scrollHeight, scrollTop, clientHeight } = list.current
    isAway.current = scrollHeight - scrollTop - clientHeight >= AWAY_PX
  }
  return { list, content, follow }
}
