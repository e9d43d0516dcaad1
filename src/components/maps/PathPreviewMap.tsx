import { Fragment, type SVGProps, useId, useMemo } from 'react'
import { classNames } from '../../utils/classNames'
import { drawPathPreview, type PathPreviewInput } from '../../utils/pathPreview'

const GRID_LINES = ['20%', '40%', '60%', '80%']
/** Measured on the picture: a straight path has a box without any width to measure by, and a single point a small one. */
const BLUR_AREA = { filterUnits: 'userSpaceOnUse', x: 0, y: 0, width: '100%', height: '100%' } as const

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
      {/* The places follow the shape of the frame, what is drawn there keeps its own. */}
      <svg aria-hidden className="absolute inset-0 size-full">
        <defs>
          <linearGradient id={`${id}-ground`} x1="0" y1="0" x2="1" y2="1">
            <stop offset="0" stopColor="#06b6d4" stopOpacity="0.12" />
            <stop offset="1" stopColor="#0f172a" stopOpacity="0.05" />
          </linearGradient>
          <filter id={`${id}-heat`} {...BLUR_AREA}>
            <feGaussianBlur stdDeviation="9" />
          </filter>
          <filter id={`${id}-glow`} {...BLUR_AREA}>
            <feGaussianBlur stdDeviation="5" />
          </filter>
        </defs>
        <rect width="100%" height="100%" fill={`url(#${id}-ground)`} />
        <g stroke="#94a3b8" strokeOpacity="0.16" strokeDasharray="6 9">
          {GRID_LINES.map((line) => (
            <Fragment key={line}>
              <line x1="0" y1={line} x2="100%" y2={line} />
              <line x1={line} y1="0" x2={line} y2="100%" />
            </Fragment>
          ))}
        </g>
        {preview.heat.length > 0 && (
          <g fill="#ef4444" fillOpacity="0.28" opacity="0.7" filter={`url(#${id}-heat)`}>
            {preview.heat.map((point, index) => (
              // biome-ignore lint/suspicious/noArrayIndexKey: people stand still, so places repeat.
              <circle key={index} {...place(point)} r="11" />
            ))}
          </g>
        )}
        {preview.guards.map(
          ({ id: guardId, color, outline }) =>
            outline && (
              <Fragment key={guardId}>
                <g filter={`url(#${id}-glow)`}>
                  <Outline path={outline} stroke={color} strokeWidth="9" strokeOpacity="0.22" />
                </g>
                <Outline path={outline} stroke={color} strokeWidth="4" />
              </Fragment>
            ),
        )}
        {preview.site && (
          <g fill="#22d3ee">
            <circle {...place(preview.site)} r="18" fillOpacity="0.12" stroke="#22d3ee" strokeWidth="3" />
            <circle {...place(preview.site)} r="5" />
          </g>
        )}
        {preview.checkpoints.map((point, index) => {
          const { cx: x, cy: y } = place(point)
          return (
            // biome-ignore lint/suspicious/noArrayIndexKey: checkpoints on several floors share one place.
            <g key={index} transform="translate(-4 -4)">
              <rect x={x} y={y} width="8" height="8" rx="2" fill="#ffffff" opacity="0.9" />
            </g>
          )
        })}
        {preview.guards.map(
          ({ id: guardId, color, position }) =>
            position && (
              <g key={guardId} fill={color}>
                <circle {...place(position)} r="9" opacity="0.22" filter={`url(#${id}-glow)`} />
                <circle {...place(position)} r="4" />
                <circle {...place(position)} r="1.5" fill="#ffffff" />
              </g>
            ),
        )}
        {preview.highlight && (
          <g fill="#ffffff">
            <circle {...place(preview.highlight)} r="10" fillOpacity="0.12" stroke="#ffffff" strokeWidth="1.5" />
            <circle {...place(preview.highlight)} r="3" />
          </g>
        )}
      </svg>
      <div className="absolute inset-x-0 bottom-0 h-16 bg-linear-to-t from-night to-transparent" />
      <span className="absolute top-3 left-4 text-label text-white/70 uppercase">Local Preview</span>
    </div>
  )
}

/** From the preview's canvas of 1000 units. */
const place = ({ x, y }: { x: number; y: number }) => ({ cx: `${x / 10}%`, cy: `${y / 10}%` })

function Outline({ path, ...look }: { path: string } & SVGProps<SVGPathElement>) {
  return (
    <svg aria-hidden viewBox="0 0 1000 1000" preserveAspectRatio="none">
      <path
        {...look}
        d={path}
        fill="none"
        strokeLinecap="round"
        strokeLinejoin="round"
        vectorEffect="non-scaling-stroke"
      />
    </svg>
  )
}
