import { MapPin } from 'lucide-react'
import { memo, useContext } from 'react'
import type { LogEntry } from '../../../types/log'
import { classNames } from '../../../utils/classNames'
import { findEntryFiles } from '../../../utils/entryMedia'
import { formatReportTime } from '../../../utils/reports/reportDateTime'
import { isMediaUrl } from '../../../utils/storedPictures'
import { SecureImage } from '../../media/SecureImage'
import { Badge } from '../../ui/Badge'
import { MediaStrip, MediaTile } from '../../ui/MediaStrip'
import { ReportTimeZone } from '../../ui/reportTimeZone'
import { activityBadgeStyle, OBSERVATION_CATEGORY_LOOKS } from './activityStyles'
import { SecureVideoThumbnail } from './SecureVideoThumbnail'

const CLOCK = { hour: '2-digit', minute: '2-digit', second: '2-digit' } as const
const SHOWN_PICTURES = 4

/** One entry of the shift with all that its kind carries. */
export const ShiftActivityFeedItem = memo(function ShiftActivityFeedItem({ entry }: { entry: LogEntry }) {
  const { timestamp, type, content, location } = entry
  const timeZone = useContext(ReportTimeZone)
  const { icon: Icon, label, badge, look } = activityBadgeStyle(entry)
  const isIncident = type === 'INCIDENT'
  const read = (key: string) => {
    const value = entry.metadata?.[key]
    return typeof value === 'string' && value ? value : null
  }
  const severity = isIncident && read('severity')
  const category = isIncident && read('category')
  const observation = type === 'OBSERVATION' && read('observationCategory')
  const actionTaken = isIncident && read('actionTaken')

  return (
    // A night has hundreds of entries: those out of sight cost nothing.
    <li className="relative -ml-1 pl-5 text-sm [contain-intrinsic-size:auto_6rem] [content-visibility:auto]">
      <span aria-hidden className={classNames('absolute top-1 left-0 size-2 rounded-full', look.dot)} />
      <time className="block font-mono text-xs text-muted-foreground">
        {formatReportTime(timestamp, CLOCK, timeZone)}
      </time>
      <div className={classNames('mt-1.5 space-y-2 rounded-xl border p-3', look.card)}>
        <div className="flex flex-wrap items-center gap-2">
          <Icon className={classNames('size-4', look.text)} />
          <Badge size="sm" variant={badge}>
            {label}
          </Badge>
          {category && <Chip text={category} />}
          {observation && <Chip text={observation} look={OBSERVATION_CATEGORY_LOOKS[observation]} />}
          {severity && (
            <Badge
              size="sm"
              variant={severity === 'CRITICAL' || severity === 'HIGH' ? 'danger' : 'warning'}
              className="ml-auto"
            >
              {severity}
            </Badge>
          )}
        </div>
        <p className="whitespace-pre-line wrap-anywhere">{content}</p>
        {actionTaken && (
          <div className="rounded-lg border bg-card px-3 py-2">
            <h4 className="text-label text-muted-foreground uppercase">Action Taken</h4>
            <p className="whitespace-pre-line wrap-anywhere">{actionTaken}</p>
          </div>
        )}
        <ActivityMedia entry={entry} />
        {location && (
          <p className="flex items-center gap-1.5 font-mono text-xs text-muted-foreground">
            <MapPin className="size-3" />
            {location.lat.toFixed(4)}, {location.lng.toFixed(4)}
          </p>
        )}
      </div>
    </li>
  )
})

function Chip({ text, look = 'border-border text-muted-foreground' }: { text: string; look?: string }) {
  return (
    <span className={classNames('rounded-md border px-1.5 py-0.5 text-2xs font-bold uppercase', look)}>{text}</span>
  )
}

function ActivityMedia({ entry }: { entry: LogEntry }) {
  const { bucket, pictures, videos } = findEntryFiles(entry)
  if (pictures.length + videos.length === 0) return null
  const isIncident = entry.type === 'INCIDENT'
  const name = isIncident ? 'Evidence' : 'Photo'
  const hiddenCount = pictures.length - SHOWN_PICTURES
  return (
    <MediaStrip label={isIncident ? 'Evidence' : 'Photos'} className={isIncident ? '*:*:border-destructive/40' : ''}>
      {pictures.slice(0, SHOWN_PICTURES).map((picture, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: one entry may hold the same picture twice.
        <MediaTile key={index} label={`${name} ${index + 1}`}>
          <SecureImage
            bucket={bucket}
            {...(isMediaUrl(picture) ? { src: picture } : { storagePath: picture })}
            alt={`${name} ${index + 1}`}
          />
        </MediaTile>
      ))}
      {videos.map((path, index) => (
        <SecureVideoThumbnail key={path} bucket={bucket} storagePath={path} index={index} />
      ))}
      {hiddenCount > 0 && (
        <li className="grid aspect-square place-items-center rounded-xl border bg-muted font-mono font-semibold">
          +{hiddenCount}
        </li>
      )}
    </MediaStrip>
  )
}
