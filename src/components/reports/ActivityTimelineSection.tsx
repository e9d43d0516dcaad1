import {
  Activity,
  Bell,
  Camera,
  Circle,
  Eye,
  type LucideIcon,
  MessageCircle,
  ScanLine,
  Settings2,
  Siren,
} from 'lucide-react'
import { memo, useState } from 'react'
import type { ReportMediaItem } from '../../types/reportMedia'
import type { ReportActivity } from '../../types/structuredReport'
import { classNames } from '../../utils/classNames'
import { countOf } from '../../utils/countOf'
import { isToldElsewhere } from '../../utils/reports/documentText'
import { ACTION_LABELS } from '../../utils/reports/fieldEvents'
import { Badge } from '../ui/Badge'
import { useReportTime } from '../ui/reportTimeZone'
import { MediaThumbnail } from './MediaThumbnail'
import { ReportMediaViewer } from './ReportMediaViewer'
import { ReportCard } from './SectionCard'

const MAX_ALWAYS_SHOWN = 8

interface ActivityStyle {
  color: string
  icon: LucideIcon
}

const TYPE_STYLES = new Map<string, ActivityStyle>([
  ['INCIDENT', { color: 'text-destructive', icon: Siren }],
  ['SCAN', { color: 'text-success', icon: ScanLine }],
  ['OBSERVATION', { color: 'text-cyan', icon: Eye }],
  ['IMAGE', { color: 'text-cyan', icon: Camera }],
  ['ALERT', { color: 'text-warning', icon: Bell }],
  ['SYSTEM', { color: 'text-muted-foreground', icon: Settings2 }],
  ['CHAT', { color: 'text-primary', icon: MessageCircle }],
])

export function activityTypeStyle(type: string): ActivityStyle {
  return TYPE_STYLES.get(type) ?? { color: 'text-border-strong', icon: Circle }
}

/** Names the entries that frame a patrol; older ones tell it by their text alone. */
export function patrolBoundaryLabel({ metadata, content }: ReportActivity): string | undefined {
  const label = ACTION_LABELS.get(metadata?.action)
  if (label) return label
  const text = content.trim().toLowerCase()
  if (text.startsWith('patrol started')) return 'Patrol Start'
  return text.startsWith('patrol ended') ? 'Patrol End' : undefined
}

export const ActivityTimelineSection = memo(function ActivityTimelineSection({
  entries,
}: {
  entries: ReportActivity[]
}) {
  const [isExpanded, setIsExpanded] = useState(false)
  const [viewer, setViewer] = useState<{ media: ReportMediaItem[]; position: number } | null>(null)
  const countOnPaper = entries.filter((entry) => !isToldElsewhere(entry)).length
  return (
    <ReportCard
      title="Patrol Activity"
      icon={Activity}
      aside={
        <>
          <span className="print:hidden">{entries.length} events</span>
          <span className="hidden print:inline">{countOf(countOnPaper, 'event')}</span>
        </>
      }
      className={countOnPaper === 0 && 'print:hidden'}
      isOpen={isExpanded}
      isAlwaysShown={entries.length <= MAX_ALWAYS_SHOWN}
      onToggle={() => setIsExpanded(!isExpanded)}
    >
      <ol className="relative before:absolute before:inset-y-3 before:left-20 before:w-px before:bg-border sm:before:left-[5.75rem]">
        {entries.map((entry, i) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: entries may repeat, and never move.
          <ActivityRow key={i} entry={entry} onOpen={(media, position) => setViewer({ media, position })} />
        ))}
      </ol>
      <ReportMediaViewer
        media={viewer?.media}
        selectedIndex={viewer?.position ?? null}
        onClose={() => setViewer(null)}
        onNavigate={(position) => setViewer((open) => open && { ...open, position })}
      />
    </ReportCard>
  )
})

interface ActivityRowProps {
  entry: ReportActivity
  onOpen: (media: ReportMediaItem[], position: number) => void
}

function ActivityRow({ entry, onOpen }: ActivityRowProps) {
  const formatTime = useReportTime()
  const { color, icon: TypeIcon } = activityTypeStyle(entry.type)
  const boundary = patrolBoundaryLabel(entry)
  const media = entry.media ?? []
  return (
    <li className={classNames('flex break-inside-avoid gap-3 py-2 sm:gap-4', isToldElsewhere(entry) && 'print:hidden')}>
      <time className="w-16 shrink-0 pt-0.5 text-right font-mono text-xs leading-5 text-muted-foreground sm:w-18 sm:text-sm">
        {formatTime(entry.timestamp)}
      </time>
      <span className={classNames('relative mt-2 size-2 shrink-0 rounded-full bg-current ring-4 ring-card', color)} />
      <div className="min-w-0 flex-1">
        <p className="flex gap-2 leading-6">
          <TypeIcon className={classNames('mt-1 size-4 shrink-0', color)} />
          <span className="min-w-0 whitespace-pre-line wrap-anywhere">
            {boundary && (
              <Badge variant="info" size="sm" className="mr-2 align-middle">
                {boundary}
              </Badge>
            )}
            {entry.content}
          </span>
        </p>
        {media.length > 0 && (
          <div className="mt-2 grid max-w-md grid-cols-3 gap-2 sm:grid-cols-4">
            {media.map((item, i) => (
              <MediaThumbnail
                key={item.id}
                item={item}
                fallbackLabel={`Activity media ${i + 1}`}
                label={`Open activity media ${i + 1}`}
                onOpen={() => onOpen(media, i)}
                className="aspect-square"
              />
            ))}
          </div>
        )}
      </div>
    </li>
  )
}
