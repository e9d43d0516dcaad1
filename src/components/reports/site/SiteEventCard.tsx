import { CircleAlert, Eye, Image, MapPinCheck, Settings2, Sparkles, TriangleAlert } from 'lucide-react'
import { memo } from 'react'
import type { ReportMediaItem } from '../../../types/reportMedia'
import type { SiteFieldEvent } from '../../../types/siteReport'
import { classNames } from '../../../utils/classNames'
import {
  type FieldEventKind,
  fieldEventKind,
  fieldEventLabel,
  fieldEventPlace,
} from '../../../utils/reports/fieldEvents'
import { PendingFiles } from '../../media/PendingFiles'
import { Badge, type BadgeVariant } from '../../ui/Badge'
import { useReportTime } from '../../ui/reportTimeZone'
import { SeverityMark } from '../../ui/SeverityMark'
import { MediaThumbnail } from '../MediaThumbnail'
import type { OpenedMedia } from './SiteReportContent'

const LOOKS: Record<FieldEventKind, { card: string; icon: string; badge: BadgeVariant }> = {
  incident: { card: 'border-destructive/25 bg-destructive/5', icon: 'text-destructive', badge: 'danger' },
  alert: { card: 'border-warning/25 bg-warning/5', icon: 'text-warning', badge: 'warning' },
  scan: { card: 'border-primary/25 bg-primary/5', icon: 'text-primary', badge: 'info' },
  observation: { card: 'bg-card', icon: 'text-success', badge: 'success' },
  system: { card: 'bg-muted/40', icon: 'text-muted-foreground', badge: 'neutral' },
  default: { card: 'bg-card', icon: 'text-muted-foreground', badge: 'default' },
}

const ICONS: Partial<Record<string, typeof Eye>> = {
  SCAN: MapPinCheck,
  INCIDENT: TriangleAlert,
  OBSERVATION: Eye,
  ALERT: CircleAlert,
  IMAGE: Image,
  SYSTEM: Settings2,
}

interface SiteEventCardProps {
  event: SiteFieldEvent
  media?: ReportMediaItem[]
  onOpenMedia: (opened: OpenedMedia) => void
}

export const SiteEventCard = memo(function SiteEventCard({ event, media = [], onOpenMedia }: SiteEventCardProps) {
  const { type, guardName, content, timestamp, metadata } = event
  const formatTime = useReportTime()
  const look = LOOKS[fieldEventKind(event)]
  const Icon = ICONS[type] ?? Sparkles
  const severity = metadata?.severity
  const place = fieldEventPlace(event)
  return (
    <li
      className={classNames(
        'rounded-lg border px-3 py-2 [contain-intrinsic-size:auto_4rem] [content-visibility:auto]',
        look.card,
      )}
    >
      <p className="flex items-center gap-2">
        <Icon className={classNames('size-4 shrink-0', look.icon)} />
        <span className="min-w-0 truncate font-medium">{guardName}</span>
        <Badge size="sm" variant={look.badge}>
          {fieldEventLabel(event)}
        </Badge>
        <time className="ml-auto shrink-0 text-right font-mono text-xs text-muted-foreground max-sm:w-16">
          {formatTime(timestamp)}
        </time>
      </p>
      <p className="mt-1 wrap-anywhere">{content}</p>
      {metadata?.actionTaken ? (
        <p className="text-muted-foreground wrap-anywhere">Action taken: {String(metadata.actionTaken)}</p>
      ) : null}
      <p className="flex flex-wrap gap-x-3 text-xs text-muted-foreground empty:hidden">
        {place && <span>@ {place}</span>}
        {severity ? (
          <SeverityMark severity={String(severity) as 'LOW'} word={String(severity)} className="text-xs!" />
        ) : null}
      </p>
      {Boolean(metadata?.isUploadPending) && <PendingFiles />}
      {media.length > 0 && (
        <div className="mt-2 grid grid-cols-2 gap-2 sm:grid-cols-3">
          {media.map((item, index) => (
            <MediaThumbnail
              key={item.id}
              item={item}
              fallbackLabel={`Photo ${index + 1}`}
              label={`Open ${item.isVideo ? 'video' : 'photo'} ${index + 1} from ${guardName}'s ${type.toLowerCase()} event`}
              onOpen={() => onOpenMedia({ items: media, index })}
              className="aspect-4/3"
            />
          ))}
        </div>
      )}
    </li>
  )
})
