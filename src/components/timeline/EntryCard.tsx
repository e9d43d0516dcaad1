import { BadgeCheck, LogIn, LogOut, MapPin, TriangleAlert } from 'lucide-react'
import { memo, type ReactNode, useState } from 'react'
import { LOGO_PATH } from '../../config/constants'
import { MAP_ACCESS_TOKEN, staticMapUrl } from '../../config/mapboxConfig'
import { useTheme } from '../../providers/ThemeProvider'
import { type LogEntry, LogEntryType } from '../../types/log'
import { classNames } from '../../utils/classNames'
import { findScanDoubt } from '../../utils/scanDoubt'
import { Badge } from '../ui/Badge'
import { useReportTime } from '../ui/reportTimeZone'
import { EntryMedia, type OpenFiles } from './EntryMedia'
import { findHeading } from './entryHeading'
import {
  type EntryKind,
  type EntryTone,
  findKind,
  findParagraphs,
  findPosition,
  findTone,
  isCheckIn,
  isPlaceVerified,
  readMetadata,
} from './entryRules'
import { NoteActions, NoteEditor, type NoteWork } from './NoteActions'
import { OfficerPicture } from './OfficerPicture'
import { PatrolSummaryFacts, ShiftEndFacts, ShiftStartFacts } from './PatrolFacts'

const TONES: Record<EntryTone, { card: string; text: string }> = {
  plain: { card: 'bg-card', text: 'text-muted-foreground' },
  assistant: { card: 'border-primary/20 bg-primary/5', text: 'text-primary' },
  primary: { card: 'border-primary/35 bg-primary/5', text: 'text-primary' },
  success: { card: 'border-success/35 bg-success/5', text: 'text-success' },
  blue: { card: 'border-blue/35 bg-blue/5', text: 'text-blue' },
  warning: { card: 'border-warning/35 bg-warning/5', text: 'text-warning' },
  orange: { card: 'border-orange/35 bg-orange/5', text: 'text-orange' },
  destructive: { card: 'border-destructive/35 bg-destructive/5', text: 'text-destructive' },
  alarm: { card: 'border-destructive bg-destructive/10', text: 'text-destructive' },
}

interface EntryCardProps {
  entry: LogEntry
  officerName: string
  officerAvatar?: string
  /** The text in the note's editor; absent while it is closed. */
  draft?: string
  isDeleting: boolean
  /** Only this device has it so far. */
  isQueued: boolean
  /** Absent where the timeline is only read. */
  noteWork?: NoteWork
  openFiles: OpenFiles
}

/** One entry of the officer's timeline. Drawn again only when it changes: a night has hundreds. */
export const EntryCard = memo(function EntryCard(props: EntryCardProps) {
  const { entry, officerName, openFiles } = props
  const { type, timestamp } = entry
  const formatClock = useReportTime()
  const kind = findKind(entry, officerName)
  const tone = TONES[findTone(entry, officerName)]
  const heading = findHeading(entry, kind)
  const HeadingIcon = heading?.icon
  const { severity, actionTaken, description } = readMetadata(entry)
  const isIncident = type === LogEntryType.INCIDENT
  const doubt = type === LogEntryType.SCAN && findScanDoubt(entry.metadata)
  return (
    <li
      className={classNames(
        // Cards out of sight cost nothing.
        'rounded-xl border p-3 text-sm [contain-intrinsic-size:auto_8rem] [content-visibility:auto]',
        tone.card,
      )}
    >
      <div className="flex items-center gap-2.5">
        <EntryBadge kind={kind} tone={tone.text} name={officerName} avatar={props.officerAvatar} />
        <div className="min-w-0 flex-1">
          <p className="truncate font-semibold">{LABELS[kind] ?? officerName}</p>
          {isIncident && typeof severity === 'string' && severity && (
            <p className={classNames('text-label', severity === 'CRITICAL' ? 'text-destructive' : 'text-orange')}>
              {severity} PRIORITY
            </p>
          )}
        </div>
        <time dateTime={new Date(timestamp).toISOString()} className="shrink-0 font-mono text-xs text-muted-foreground">
          {formatClock(timestamp)}
        </time>
      </div>
      <div className="mt-2.5 flex items-start gap-3">
        <div className="min-w-0 flex-1 space-y-2.5">
          {kind === 'patrolStart' && <ShiftStartFacts entry={entry} />}
          {kind === 'patrolEnd' && <ShiftEndFacts entry={entry} />}
          {type === LogEntryType.PATROL_SUMMARY && <PatrolSummaryFacts entry={entry} />}
          {heading && HeadingIcon && (
            <h3 className={classNames('flex items-center gap-1.5 text-label uppercase', tone.text)}>
              <HeadingIcon className="size-3.5 shrink-0" />
              {heading.text}
            </h3>
          )}
          {isIncident && entry.metadata && (
            <Box>{typeof description === 'string' && description ? description : entry.content}</Box>
          )}
          <EntryMedia entry={entry} openFiles={openFiles} />
          {isIncident && typeof actionTaken === 'string' && actionTaken && (
            <Box title="Action Taken">"{actionTaken}"</Box>
          )}
          {!isIncident && <EntryText {...props} />}
          {doubt && <p className="text-warning">Unverified, {doubt}</p>}
          {props.isQueued && <p className="text-muted-foreground">(queued offline)</p>}
        </div>
        <LocationSnapshot entry={entry} />
      </div>
    </li>
  )
})

const LABELS: Partial<Record<EntryKind, string>> = {
  patrolStart: 'Patrol Started',
  patrolEnd: 'Patrol Ended',
  checkIn: 'Location Check-In',
  system: 'System Event',
  assistant: 'Tarvoxen AI',
}

const BADGES = {
  patrolStart: { icon: LogIn, look: 'border-success/40 text-success' },
  patrolEnd: { icon: LogOut, look: 'border-blue/40 text-blue' },
  checkIn: { icon: MapPin, look: 'border-primary/40 text-primary' },
  system: { icon: TriangleAlert, look: 'border-current' },
}

function EntryBadge({ kind, tone, name, avatar }: { kind: EntryKind; tone: string; name: string; avatar?: string }) {
  if (kind === 'officer') return <OfficerPicture name={name} avatar={avatar} />
  if (kind === 'assistant') {
    return <img src={LOGO_PATH} alt="Tarvoxen" className="size-8 shrink-0 rounded-full border bg-night p-1" />
  }
  const { icon: BadgeIcon, look } = BADGES[kind]
  return (
    <span className={classNames('grid size-8 shrink-0 place-items-center rounded-full border bg-card', tone, look)}>
      <BadgeIcon className="size-4" />
    </span>
  )
}

function Box({ title, children }: { title?: string; children: ReactNode }) {
  return (
    <div className="rounded-lg border bg-card px-3 py-2">
      {title && <p className="mb-1 text-label text-muted-foreground uppercase">{title}</p>}
      <p className="whitespace-pre-wrap wrap-anywhere">{children}</p>
    </div>
  )
}

function EntryText({ entry, officerName, draft, isDeleting, noteWork }: EntryCardProps) {
  const isNote = entry.type === LogEntryType.OBSERVATION
  if (isNote && noteWork && draft !== undefined) return <NoteEditor entryId={entry.id} draft={draft} work={noteWork} />
  return (
    <>
      {findParagraphs(entry, officerName).map((paragraph, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: paragraphs have no other name and no state.
        <p key={index} className="wrap-anywhere">
          {paragraph}
        </p>
      ))}
      {isNote && noteWork && <NoteActions entry={entry} isDeleting={isDeleting} work={noteWork} />}
    </>
  )
}

function LocationSnapshot({ entry }: { entry: LogEntry }) {
  const { theme } = useTheme()
  const [hasFailed, setHasFailed] = useState(false)
  const position = findPosition(entry)
  const styleId = theme === 'dark' ? 'dark-v11' : 'light-v11'
  const pinColor = isCheckIn(entry) ? '06b6d4' : '22c55e'
  const url = position && MAP_ACCESS_TOKEN && staticMapUrl(position.lat, position.lng, { styleId, pinColor })
  if (!url || hasFailed) return null
  return (
    <div className="relative w-28 shrink-0 overflow-hidden rounded-lg border bg-muted">
      <img
        src={url}
        alt="Location Verification"
        loading="lazy"
        onError={() => setHasFailed(true)}
        className="aspect-video w-full object-cover"
      />
      {isPlaceVerified(entry) && (
        <Badge
          variant="success"
          size="sm"
          icon={BadgeCheck}
          className="absolute inset-x-1 bottom-1 w-auto! justify-center bg-raised!"
        >
          GPS Verified
        </Badge>
      )}
    </div>
  )
}
