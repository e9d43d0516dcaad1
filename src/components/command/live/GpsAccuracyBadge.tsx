import { classNames } from '../../../utils/classNames'
import { getGpsQuality, getGpsQualityStyle } from './gpsQuality'

/** `accuracy` in metres. */
export function GpsAccuracyBadge({ accuracy, className }: { accuracy?: number; className?: string }) {
  const { icon: QualityIcon, label, description, look } = getGpsQualityStyle(getGpsQuality(accuracy))
  return (
    <span
      title={`${label}: ${description}`}
      className={classNames(
        'inline-flex items-center gap-1 rounded-md border px-1.5 py-0.5 font-mono text-xs leading-none',
        look,
        className,
      )}
    >
      <QualityIcon aria-hidden className="size-3" />
      {accuracy ? `±${Math.round(accuracy)}m` : '...'}
    </span>
  )
}
