import { Clock, Play, Radio } from 'lucide-react'
import { useNow } from '../../../controllers/useNow'
import { readTime } from '../../../utils/clock'
import { Badge } from '../../ui/Badge'
import { Button } from '../../ui/Button'

const TICK_MS = 1000

interface LivePatrolBannerProps {
  siteName: string
  /** Milliseconds. */
  startTime: number
  onResume: () => void
}

/** Leads back to the patrol that is still running. */
export function LivePatrolBanner({ siteName, startTime, onResume }: LivePatrolBannerProps) {
  const now = useNow(TICK_MS, readTime)
  return (
    <section
      aria-label="Live patrol"
      className="flex shrink-0 animate-fade-in items-center gap-3 border-b bg-success/10 px-page py-2"
    >
      <Radio aria-hidden className="size-5 shrink-0 animate-pulse text-success" />
      <div className="min-w-0 flex-1">
        <p className="flex items-center gap-2">
          <Badge size="sm" variant="success">
            Live
          </Badge>
          <Clock aria-hidden className="size-3.5 text-muted-foreground" />
          <span className="font-mono text-sm font-semibold tabular-nums">{formatElapsed(now - startTime)}</span>
        </p>
        <p className="truncate text-sm text-muted-foreground">{siteName}</p>
      </div>
      <Button
        variant="primary"
        icon={Play}
        onClick={() => {
          navigator.vibrate?.(10)
          onResume()
        }}
      >
        <span className="sm:hidden">Go</span>
        <span className="max-sm:hidden">Resume</span>
      </Button>
    </section>
  )
}

/** "01:02:03"; the hours go on after a day. */
function formatElapsed(elapsedMs: number): string {
  const seconds = Math.max(0, Math.floor(elapsedMs / 1000))
  return [Math.floor(seconds / 3600), Math.floor(seconds / 60) % 60, seconds % 60]
    .map((part) => String(part).padStart(2, '0'))
    .join(':')
}
