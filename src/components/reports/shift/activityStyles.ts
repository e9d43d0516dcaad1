import {
  CircleAlert,
  Eye,
  Film,
  Image,
  type LucideIcon,
  MapPinCheck,
  MessageSquare,
  Settings2,
  Sparkles,
  TriangleAlert,
} from 'lucide-react'
import type { LogEntry } from '../../../types/log'
import type { BadgeVariant } from '../../ui/Badge'

const LOOKS = {
  red: { dot: 'bg-destructive', text: 'text-destructive', card: 'border-destructive/25 bg-destructive/5' },
  green: { dot: 'bg-success', text: 'text-success', card: 'border-success/25 bg-success/5' },
  cyan: { dot: 'bg-primary', text: 'text-primary', card: 'border-primary/25 bg-primary/5' },
  amber: { dot: 'bg-warning', text: 'text-warning', card: 'border-warning/25 bg-warning/5' },
  indigo: { dot: 'bg-blue', text: 'text-blue', card: 'border-blue/25 bg-blue/5' },
  slate: { dot: 'bg-muted-foreground', text: 'text-muted-foreground', card: 'bg-muted/40' },
  plain: { dot: 'bg-muted-foreground', text: 'text-muted-foreground', card: 'bg-card' },
}

interface ActivityStyle {
  icon: LucideIcon
  label: string
  badge: BadgeVariant
  look: (typeof LOOKS)[keyof typeof LOOKS]
}

const STYLES: Partial<Record<string, ActivityStyle>> = {
  INCIDENT: { icon: TriangleAlert, label: 'Incident', badge: 'danger', look: LOOKS.red },
  SCAN: { icon: MapPinCheck, label: 'Checkpoint Scan', badge: 'success', look: LOOKS.green },
  OBSERVATION: { icon: Eye, label: 'Observation', badge: 'info', look: LOOKS.cyan },
  ALERT: { icon: CircleAlert, label: 'Alert', badge: 'warning', look: LOOKS.amber },
  ANALYSIS: { icon: Sparkles, label: 'AI Analysis', badge: 'info', look: LOOKS.indigo },
  SYSTEM: { icon: Settings2, label: 'System', badge: 'neutral', look: LOOKS.slate },
  CHAT: { icon: MessageSquare, label: 'Note', badge: 'info', look: LOOKS.cyan },
}

export function activityBadgeStyle({ type, metadata }: LogEntry): ActivityStyle {
  if (type === 'IMAGE') return { ...describeImages(metadata), badge: 'info', look: LOOKS.cyan }
  return STYLES[type] ?? { icon: Settings2, label: type, badge: 'neutral', look: LOOKS.plain }
}

function describeImages({ videoStoragePaths, storagePaths }: NonNullable<LogEntry['metadata']> = {}) {
  const hasItems = (value: unknown) => Array.isArray(value) && value.length > 0
  if (!hasItems(videoStoragePaths)) return { icon: Image, label: 'Photo' }
  return hasItems(storagePaths) ? { icon: Image, label: 'Media' } : { icon: Film, label: 'Video' }
}

export const OBSERVATION_CATEGORY_LOOKS: Record<string, string> = {
  weather: 'border-blue/40 text-blue',
  suspicious: 'border-destructive/40 text-destructive',
  maintenance: 'border-orange/40 text-orange',
  access: 'border-primary/40 text-primary',
  safety: 'border-warning/40 text-warning',
}
