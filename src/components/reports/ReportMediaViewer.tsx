import { useContext } from 'react'
import type { ReportMediaItem } from '../../types/reportMedia'
import { formatReportDateTime } from '../../utils/reports/reportDateTime'
import { AnimatePresence } from '../ui/AnimatePresence'
import { Lightbox } from '../ui/Lightbox'
import { Picture } from '../ui/Picture'
import { ReportTimeZone } from '../ui/reportTimeZone'

interface ReportMediaViewerProps {
  media?: ReportMediaItem[]
  /** The position of the shown item; none keeps the viewer away. */
  selectedIndex: number | null
  onClose: () => void
  onNavigate?: (position: number) => void
}

/** Shows one item of a report's media in full, with the way to its neighbours. */
export function ReportMediaViewer({ media = [], selectedIndex, onClose, onNavigate }: ReportMediaViewerProps) {
  const timeZone = useContext(ReportTimeZone)
  const item = selectedIndex === null ? undefined : media[selectedIndex]
  if (!item || selectedIndex === null) return null
  const count = media.length
  const canNavigate = count > 1 && onNavigate !== undefined
  const label = item.caption || 'Report media'
  const look = 'max-h-[82dvh] min-h-0 max-w-full rounded-lg object-contain'
  return (
    <Lightbox
      subject="report media"
      onClose={onClose}
      onPrevious={canNavigate ? () => onNavigate((selectedIndex - 1 + count) % count) : undefined}
      onNext={canNavigate ? () => onNavigate((selectedIndex + 1) % count) : undefined}
      caption={
        <>
          {item.caption && <p className="text-foreground">{item.caption}</p>}
          <p className="space-x-4 font-mono text-xs">
            {item.timestamp && <span>{formatReportDateTime(item.timestamp, undefined, timeZone)}</span>}
            {canNavigate && (
              <span>
                {selectedIndex + 1} / {count}
              </span>
            )}
          </p>
        </>
      }
    >
      {item.isVideo ? (
        // biome-ignore lint/a11y/useMediaCaption: officers' clips come without captions.
        <video key={item.id} src={item.url} poster={item.thumbnail} controls autoPlay playsInline className={look} />
      ) : (
        <Picture key={item.id} src={item.url} alt={label} className={look} />
      )}
    </Lightbox>
  )
}

/** The viewer as a gallery opens it: it fades away when the selection ends. */
export function LightboxModal(viewer: ReportMediaViewerProps) {
  return <AnimatePresence>{viewer.selectedIndex !== null && <ReportMediaViewer {...viewer} />}</AnimatePresence>
}
