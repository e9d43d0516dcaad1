import { Bell, Droplets, type LucideIcon, MessageSquareText, ShieldAlert, Target } from 'lucide-react'
import { memo, type ReactNode } from 'react'
import type { ReportMediaItem } from '../../types/reportMedia'
import { classNames } from '../../utils/classNames'
import { type CheckpointGroup, type IncidentKind, selectShownDetails } from '../../utils/reports/reportLines'
import { classifyRecommendationPriority } from '../../utils/reports/reportParser'
import { Badge, type BadgeVariant } from '../ui/Badge'
import { Picture } from '../ui/Picture'
import { renderInlineBold } from './inlineBold'

const DOTS = {
  default: 'bg-muted-foreground/60',
  success: 'bg-success',
  warning: 'bg-warning',
  danger: 'bg-destructive',
}

export function Dot({ variant, className }: { variant: keyof typeof DOTS; className?: string }) {
  return (
    <span className={classNames('size-2 shrink-0 rounded-full [print-color-adjust:exact]', DOTS[variant], className)} />
  )
}

export const StyledListItem = memo(function StyledListItem({
  content,
  variant = 'default',
}: {
  content: ReactNode
  variant?: keyof typeof DOTS
}) {
  return (
    <li className="flex gap-3 leading-7 wrap-anywhere">
      <Dot variant={variant} className="mt-2.5" />
      <span className="min-w-0">{content}</span>
    </li>
  )
})

const PRIORITY_DOTS = { high: 'danger', medium: 'warning', low: 'success' } as const

export const RecommendationItem = memo(function RecommendationItem({
  content,
  index,
  text,
}: {
  content: ReactNode
  index: number
  text: string
}) {
  return (
    <li className="flex break-inside-avoid items-start gap-3 py-3 leading-7 first:pt-0 last:pb-0">
      <Target className="mt-1.5 size-4 shrink-0 text-primary" />
      <span className="font-mono text-muted-foreground">{index + 1}.</span>
      <span className="min-w-0 flex-1 wrap-anywhere">{content}</span>
      <Dot variant={PRIORITY_DOTS[classifyRecommendationPriority(text)]} className="mt-2.5" />
    </li>
  )
})

export const CheckpointItem = memo(function CheckpointItem({ group }: { group: CheckpointGroup }) {
  if (!group.name) return <StyledListItem content={renderInlineBold(group.details[0] ?? '')} />
  const details = selectShownDetails(group)
  return (
    <li className="break-inside-avoid py-3 first:pt-0 last:pb-0">
      <div className="flex items-center gap-3">
        <Dot variant={group.scanned ? 'success' : 'warning'} />
        <strong className="min-w-0 flex-1 font-semibold wrap-anywhere">{group.name}</strong>
        <Badge variant={group.scanned ? 'success' : 'warning'}>{group.scanned ? 'Verified' : 'Missed'}</Badge>
      </div>
      {details.length > 0 && (
        <ul className="mt-1 space-y-0.5 pl-5 text-sm leading-6 text-muted-foreground wrap-anywhere">
          {details.map((detail, i) => (
            // biome-ignore lint/suspicious/noArrayIndexKey: lines may repeat, and never move.
            <li key={i}>{renderInlineBold(detail)}</li>
          ))}
        </ul>
      )}
    </li>
  )
})

const KINDS: Record<IncidentKind, { icon: LucideIcon; variant?: BadgeVariant; look?: string }> = {
  Security: { icon: ShieldAlert, variant: 'warning' },
  Property: { icon: Droplets, look: 'border-orange/25 bg-orange/10 text-orange' },
  Notice: { icon: Bell, look: 'border-cyan/30 bg-cyan/10 text-primary' },
  Note: { icon: MessageSquareText, variant: 'info' },
}

interface IncidentItemProps {
  title: string
  note: string
  kind: IncidentKind
  category?: string
  media: ReportMediaItem[]
}

export const IncidentItem = memo(function IncidentItem({
  title,
  note,
  kind,
  category = kind,
  media,
}: IncidentItemProps) {
  const { icon, variant, look } = KINDS[kind]
  return (
    <li className="break-inside-avoid py-4 first:pt-0 last:pb-0">
      <div className="flex flex-wrap items-center gap-2">
        <Badge icon={icon} variant={variant} className={look}>
          {category}
        </Badge>
        {media.length > 0 && <Badge variant="outline">{media.length} Evidence</Badge>}
      </div>
      <p className="mt-2 leading-7 font-semibold wrap-anywhere">{title}</p>
      {note && <p className="leading-7 wrap-anywhere text-muted-foreground">{note}</p>}
      {media.length > 0 && (
        <div className="mt-3 flex flex-wrap gap-2">
          {media.map((item) =>
            item.isVideo ? (
              <video
                key={item.id}
                src={item.url}
                poster={item.thumbnail}
                preload="metadata"
                muted
                playsInline
                className={THUMBNAIL}
              />
            ) : (
              <Picture
                key={item.id}
                src={item.thumbnail ?? item.url}
                alt="Evidence"
                loading="lazy"
                className={THUMBNAIL}
              />
            ),
          )}
        </div>
      )}
    </li>
  )
})

const THUMBNAIL = 'size-16 rounded-lg border bg-muted object-cover'
