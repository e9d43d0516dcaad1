import { Wifi, WifiHigh, WifiLow, WifiOff } from 'lucide-react'
import { useConnectivity } from '../../controllers/useConnectivity'
import type { ConnectionQuality } from '../../types/connectivity'
import { classNames } from '../../utils/classNames'
import type { Icon } from '../ui/icon'

const LOOKS: Record<ConnectionQuality, { label: string; icon: Icon; colour: string }> = {
  excellent: { label: 'Excellent', icon: Wifi, colour: 'text-success' },
  good: { label: 'Good', icon: Wifi, colour: 'text-success' },
  fair: { label: 'Fair', icon: WifiHigh, colour: 'text-warning' },
  poor: { label: 'Poor', icon: WifiLow, colour: 'text-destructive' },
  offline: { label: 'Offline', icon: WifiOff, colour: 'text-destructive' },
}

interface ConnectionStatusBadgeProps {
  className?: string
  showLatency?: boolean
  /** Only the icon; the words stand in its tooltip. */
  compact?: boolean
}

export function ConnectionStatusBadge({ className, showLatency = false, compact = false }: ConnectionStatusBadgeProps) {
  const { quality, latencyMs } = useConnectivity()
  const { label, icon: QualityIcon, colour } = LOOKS[quality]
  const latency = latencyMs === null ? null : `${Math.round(latencyMs)}ms`
  const look = classNames('inline-flex items-center rounded-lg border bg-card shadow-raised', colour, className)

  if (compact) {
    const title = `Connection: ${label}${latency ? ` (${latency})` : ''}`
    return (
      <span role="img" aria-label={title} title={title} className={classNames('size-8 justify-center', look)}>
        <QualityIcon className="size-4" />
      </span>
    )
  }
  return (
    <span className={classNames('gap-2 px-2.5 py-1.5 text-label', look)}>
      <QualityIcon className="size-4" />
      {label.toUpperCase()}
      {showLatency && latency && <span className="font-mono text-muted-foreground">{latency}</span>}
    </span>
  )
}
