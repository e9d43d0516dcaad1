import { Pause, Play, RotateCcw, SkipForward } from 'lucide-react'
import { useContext, useEffect, useEffectEvent, useLayoutEffect, useState } from 'react'
import type { GeoPoint } from '../../../types/site'
import { classNames } from '../../../utils/classNames'
import { formatReportTime } from '../../../utils/reports/reportDateTime'
import { Button, IconButton } from '../../ui/Button'
import { ReportTimeZone } from '../../ui/reportTimeZone'
import { Slider } from '../../ui/Slider'

const SPEEDS = [1, 2, 5, 10]
const MIN_GAP_MS = 100
const MAX_DELAY_MS = 1000

interface PathPlaybackControlsProps {
  /** Oldest first. */
  pathPoints: GeoPoint[]
  onPositionChange: (index: number, point: GeoPoint) => void
  onPlayStateChange?: (isPlaying: boolean) => void
  className?: string
}

/** Replays a path point by point, at a pace taken from the points' own times. */
export function PathPlaybackControls(props: PathPlaybackControlsProps) {
  const { pathPoints, onPositionChange, onPlayStateChange, className } = props
  const [state, setState] = useState({ pathPoints, position: 0, isPlaying: false })
  const [speed, setSpeed] = useState(1)
  // Another path starts at its own beginning, at rest.
  const { position, isPlaying } = state.pathPoints === pathPoints ? state : { position: 0, isPlaying: false }
  const last = pathPoints.length - 1

  function move(next: number, isPlayingThen = isPlaying) {
    setState({ pathPoints, position: next, isPlaying: isPlayingThen && next < last })
    const point = pathPoints[next]
    if (point) onPositionChange(next, point)
  }

  const reportPlaying = useEffectEvent((playing: boolean) => onPlayStateChange?.(playing))
  // Before the next picture: clock and marker move together.
  useLayoutEffect(() => reportPlaying(isPlaying), [isPlaying])
  const moveOn = useEffectEvent(() => move(position + 1))
  useEffect(() => {
    if (!isPlaying || position >= last) return
    const timer = setTimeout(moveOn, stepDelay(pathPoints, position, speed))
    return () => clearTimeout(timer)
  }, [isPlaying, position, speed, pathPoints, last])

  const timeZone = useContext(ReportTimeZone)
  if (pathPoints.length < 2) return null
  const clock = { hour: '2-digit', minute: '2-digit', second: '2-digit' } as const
  const format = (index: number) => {
    const time = pathPoints[index]?.timestamp
    return time ? formatReportTime(time, clock, timeZone) : '--:--:--'
  }
  const rest = () => setState({ pathPoints, position, isPlaying: false })
  // Told again at the start, so that the map stands where the clock does.
  const play = () => move(position === last ? 0 : position, true)
  return (
    <div className={classNames('bg-card px-4 py-2', className)}>
      <div className="flex flex-wrap justify-between gap-x-2 font-mono text-xs text-muted-foreground">
        <span>{format(0)}</span>
        <span className="text-sm font-semibold text-primary max-[22rem]:text-xs">{format(position)}</span>
        <span>{format(last)}</span>
      </div>
      <Slider
        label="Position on the path"
        min={0}
        max={last}
        value={position}
        onChange={(next) => move(next)}
        format={format}
        isValueHidden
      />
      <div className="flex flex-wrap items-center gap-1">
        <IconButton icon={RotateCcw} label="Reset to start" onClick={() => move(0, false)} />
        {isPlaying ? (
          <IconButton variant="primary" icon={Pause} label="Pause" onClick={rest} />
        ) : (
          <IconButton variant="primary" icon={Play} label="Play" onClick={play} />
        )}
        <IconButton
          icon={SkipForward}
          label="Skip forward"
          onClick={() => move(Math.min(position + Math.ceil(pathPoints.length / 10), last))}
        />
        <Button
          variant="ghost"
          title="Playback speed"
          onClick={() => setSpeed(SPEEDS[(SPEEDS.indexOf(speed) + 1) % SPEEDS.length] ?? 1)}
          className="font-mono normal-case!"
        >
          {speed}x
        </Button>
        <p className="ml-auto text-right font-mono text-xs text-muted-foreground">
          Point {position + 1} of {pathPoints.length}
          <br />
          {Math.round((position / last) * 100)}% complete
        </p>
      </div>
    </div>
  )
}

/** How long a point stays; gaps of minutes pass as quickly as gaps of seconds. */
function stepDelay(points: GeoPoint[], position: number, speed: number): number {
  const time = points[position]?.timestamp || 0
  const gap = (points[position + 1]?.timestamp || time) - time
  return Math.min(Math.max(gap, MIN_GAP_MS) / speed, MAX_DELAY_MS)
}
