import { useId, useMemo } from 'react'
import { classNames } from '../../utils/classNames'
import { drawPathPreview, type PathPreviewInput } from '../../utils/pathPreview'

const GRID_LINES = [200, 400, 600, 800]
/** Measured on the canvas: a straight path has a box without any width to measure by, and a single point a small one. */
const BLUR_AREA = { filterUnits: 'userSpaceOnUse', x: 0, y: 0, width: 1000, height: 1000 } as const

/** A patrol drawn without any map service, so that it also shows offline and to people without an account. */
export function PathPreviewMap({ className, ...input }: PathPreviewInput & { className?: string }) {
  const { site, checkpoints, guards, heatmapData, highlightLocation } = input
  const preview = useMemo(
    () => drawPathPreview({ site, checkpoints, guards, heatmapData, highlightLocation }),
    [site, checkpoints, guards, heatmapData, highlightLocation],
  )
  const id = useId()
  return (
    <div
      className={classNames('dark relative size-full overflow-hidden bg-night [print-color-adjust:exact]', className)}
    >
      <svg aria-hidden viewBox="0 0 1000 1000" preserveAspectRatio="none" className="absolute inset-0 size-full">
        <defs>
          <linearGradient id={`${id}-ground`} x1="0" y1="0" x2="1" y2="1">
            <stop offset="0" stopColor="#06b6d4" stopOpacity="0.12" />
            <stop offset="1" stopColor="#0f172a" stopOpacity="0.05" />
          </linearGradient>
          <filter id={`${id}-heat`} {...BLUR_AREA}>
            <feGaussianBlur stdDeviation="18" />
          </filter>
          <filter id={`${id}-glow`} {...BLUR_AREA}>
            <feGaussianBlur stdDeviation="10" />
          </filter>
        </defs>
        <rect width="1000" height="1000" fill={`url(#${id}-ground)`} />
        <g stroke="#94a3b8" strokeOpacity="0.16" strokeWidth="2" strokeDasharray="12 18">
          {GRID_LINES.map((line) => (
            <path key={line} d={`M 0 ${line} H 1000 M ${line} 0 V 1000`} />
          ))}
        </g>
        {preview.heat.length > 0 && (
          <g fill="#ef4444" fillOpacity="0.28" opacity="0.7" filter={`url(#${id}-heat)`}>
            {preview.heat.map(({ x, y }, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: people stand still, so places repeat.
              <circle key={index} cx={x} cy={y} r="22" />
            ))}
          </g>
        )}
        {preview.guards.map(
          (guard) =>
            guard.outline && (
              <g key={guard.id} stroke={guard.color} fill="none" strokeLinecap="round" strokeLinejoin="round">
                <path d={guard.outline} strokeWidth="18" strokeOpacity="0.22" filter={`url(#${id}-glow)`} />
                <path d={guard.outline} strokeWidth="8" />
              </g>
            ),
        )}
        {preview.site && (
          <g fill="#22d3ee">
            <circle
              cx={preview.site.x}
              cy={preview.site.y}
              r="36"
              fillOpacity="0.12"
              stroke="#22d3ee"
              strokeWidth="6"
            />
            <circle cx={preview.site.x} cy={preview.site.y} r="10" />
          </g>
        )}
        {preview.checkpoints.map(({ x, y }, index) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: checkpoints on several floors share one place.
          <rect key={index} x={x - 8} y={y - 8} width="16" height="16" rx="4" fill="#ffffff" opacity="0.9" />
        ))}
        {preview.guards.map(
          ({ id: guardId, color, position }) =>
            position && (
              <g key={guardId} fill={color}>
                <circle cx={position.x} cy={position.y} r="18" opacity="0.22" filter={`url(#${id}-glow)`} />
                <circle cx={position.x} cy={position.y} r="8" />
                <circle cx={position.x} cy={position.y} r="3" fill="#ffffff" />
              </g>
            ),
        )}
        {preview.highlight && (
          <g fill="#ffffff">
            <circle
              cx={preview.highlight.x}
              cy={preview.highlight.y}
              r="20"
              fillOpacity="0.12"
              stroke="#ffffff"
              strokeWidth="3"
            />
            <circle cx={preview.highlight.x} cy={preview.highlight.y} r="6" />
          </g>
        )}
      </svg>
      <div className="absolute inset-x-0 bottom-0 h-16 bg-linear-to-t from-night to-transparent" />
      <span className="absolute top-3 left-4 text-label text-white/70 uppercase">Local Preview</span>
    </div>
  )
}
