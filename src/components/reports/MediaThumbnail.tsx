import { Expand, Play } from 'lucide-react'
import type { ReportMediaItem } from '../../types/reportMedia'
import { classNames } from '../../utils/classNames'
import { Badge, type BadgeVariant } from '../ui/Badge'
import { Picture } from '../ui/Picture'

const BADGE_OF_TYPE: Record<ReportMediaItem['type'], BadgeVariant> = {
  incident: 'danger',
  evidence: 'warning',
  photo: 'info',
  video: 'info',
}

interface MediaThumbnailProps {
  item: ReportMediaItem
  /** Said where the item has no caption. */
  fallbackLabel: string
  /** The button's name, where the picture's own text does not do. */
  label?: string
  onOpen: () => void
  className?: string
}

export function MediaThumbnail({ item, fallbackLabel, label, onOpen, className }: MediaThumbnailProps) {
  const HoverIcon = item.isVideo ? Play : Expand
  return (
    <button
      type="button"
      aria-label={label ?? (item.isVideo ? item.caption || fallbackLabel : undefined)}
      onClick={onOpen}
      className={classNames(
        'group relative block min-w-0 overflow-hidden rounded-xl border bg-muted -outline-offset-2 transition-transform hover:scale-102 active:scale-98 print:break-inside-avoid',
        className,
      )}
    >
      {item.isVideo ? (
        <video
          src={item.url}
          poster={item.thumbnail}
          preload="metadata"
          muted
          playsInline
          className="size-full object-cover"
        />
      ) : (
        <Picture
          src={item.thumbnail ?? item.url}
          alt={item.caption || fallbackLabel}
          loading="lazy"
          className="size-full object-cover"
        />
      )}
      <span className="absolute inset-0 grid place-items-center bg-night/50 text-white opacity-0 transition-opacity group-hover:opacity-100 print:hidden">
        <HoverIcon className="size-6" />
        <Badge size="sm" variant={BADGE_OF_TYPE[item.type]} className="dark absolute top-2 left-2 bg-night">
          {item.isVideo ? 'video' : item.type}
        </Badge>
      </span>
      {item.isVideo && (
        <span className="absolute right-2 bottom-2 flex items-center gap-1 rounded-md bg-night/80 px-1.5 py-0.5 text-2xs font-bold text-white">
          <Play className="size-2.5" />
          VID
        </span>
      )}
    </button>
  )
}
