import {
  BadgeCheck,
  ChevronDown,
  Fingerprint,
  type LucideIcon,
  ShieldAlert,
  ShieldCheck,
  ShieldQuestion,
} from 'lucide-react'
import { memo, useState } from 'react'
import type { VcBreakdown, VcTier } from '../../types/shiftReport'
import { classNames } from '../../utils/classNames'
import { Badge, type BadgeVariant } from '../ui/Badge'
import { Collapsible } from './SectionCard'

const TIERS: Record<VcTier, { label: string; variant: BadgeVariant; icon: LucideIcon; text: string; fill: string }> = {
  EXCELLENT: { label: 'Excellent', variant: 'success', icon: BadgeCheck, text: 'text-success', fill: 'bg-success' },
  GOOD: { label: 'Good', variant: 'info', icon: ShieldCheck, text: 'text-primary', fill: 'bg-primary' },
  WEAK: { label: 'Weak', variant: 'warning', icon: ShieldQuestion, text: 'text-warning', fill: 'bg-warning' },
  UNVERIFIED: {
    label: 'Unverified',
    variant: 'danger',
    icon: ShieldAlert,
    text: 'text-destructive',
    fill: 'bg-destructive',
  },
}

const POINT_CHANGES = [
  ['noGpsSamples', 'No GPS Samples'],
  ['weakGpsAccuracy', 'Weak GPS Accuracy'],
  ['startVerificationFailed', 'Start Verification Failed'],
  ['inactivityGap', 'Inactivity Gap'],
  ['checkpointCoverage', 'Checkpoint Coverage'],
  ['offlineNoEvidence', 'Offline (No Evidence)'],
  ['offlineWithEvidence', 'Offline (With Evidence)'],
  ['photoEvidence', 'Photo Evidence'],
  ['voiceLogs', 'Voice Logs'],
  ['allCheckpoints', 'All Checkpoints Scanned'],
] as const
const BONUSES = new Set<string>(['photoEvidence', 'voiceLogs', 'allCheckpoints'])

interface VCDisplayProps {
  tier?: VcTier | null
  breakdown?: VcBreakdown | null
  compactBadge?: boolean
}

/** How well the shift is proven: a badge, or a panel that opens to the points behind the score. */
export const VCDisplay = memo(function VCDisplay({ tier, breakdown, compactBadge = false }: VCDisplayProps) {
  if (!tier && !breakdown) return null
  const { label, variant, icon } = TIERS[tier ?? 'UNVERIFIED'] ?? TIERS.UNVERIFIED
  if (!compactBadge) return <VCPanel tier={tier} breakdown={breakdown} />
  return (
    <Badge variant={variant} size="lg" icon={icon}>
      {label} • {breakdown?.finalScore ?? 0}%
    </Badge>
  )
})

function VCPanel({ tier, breakdown }: Pick<VCDisplayProps, 'tier' | 'breakdown'>) {
  const [isOpen, setIsOpen] = useState(false)
  const { label, variant, text, fill } = TIERS[tier ?? 'UNVERIFIED'] ?? TIERS.UNVERIFIED
  const lines = breakdown ? listPointChanges(breakdown) : []
  const hasLines = lines.length > 0
  return (
    <div className="rounded-2xl border bg-card">
      <button
        type="button"
        aria-expanded={hasLines ? isOpen : undefined}
        onClick={() => setIsOpen(!isOpen)}
        className="w-full rounded-2xl p-4 text-left"
      >
        <span className="flex items-center gap-3">
          <Fingerprint className={classNames('size-5 shrink-0', text)} />
          <span className="min-w-0 flex-1 font-semibold">Verification Confidence</span>
          <Badge variant={variant}>{label}</Badge>
          {hasLines && (
            <ChevronDown
              className={classNames('size-4 text-muted-foreground transition-transform', isOpen && 'rotate-180')}
            />
          )}
        </span>
        {breakdown && (
          <span className="mt-3 flex items-center gap-3">
            <span className="h-2 flex-1 overflow-hidden rounded-full bg-muted">
              <span
                className={classNames(
                  'block h-full origin-left rounded-full transition-transform duration-800 starting:scale-x-0',
                  fill,
                )}
                style={{ width: `${breakdown.finalScore}%` }}
              />
            </span>
            <span className={classNames('font-mono font-bold', text)}>{breakdown.finalScore}%</span>
          </span>
        )}
      </button>
      {hasLines && breakdown && (
        <Collapsible isOpen={isOpen}>
          <div className="border-t px-4 py-3 text-sm">
            <p className="flex justify-between font-mono text-muted-foreground">
              <span>Base Score: 100</span>
              <span>Final: {breakdown.finalScore}</span>
            </p>
            <dl className="mt-2 space-y-1">
              {lines.map(({ name, value, isBonus }) => (
                <div key={name} className="flex justify-between gap-4">
                  <dt>{name}</dt>
                  <dd className={classNames('font-mono', isBonus ? 'text-success' : 'text-destructive')}>{value}</dd>
                </div>
              ))}
            </dl>
          </div>
        </Collapsible>
      )}
    </div>
  )
}

interface PointChange {
  name: string
  value: string
  isBonus: boolean
}

function listPointChanges(breakdown: VcBreakdown): PointChange[] {
  const changes = POINT_CHANGES.flatMap(([key, name]): PointChange[] => {
    const points = breakdown[key]
    const isBonus = BONUSES.has(key)
    return points ? [{ name, value: isBonus ? `+${points}` : String(points), isBonus }] : []
  })
  const { hardCapApplied: cap, hardCapMax = 0 } = breakdown
  return cap ? [...changes, { name: `Hard Cap: ${cap}`, value: `cap @ ${hardCapMax}`, isBonus: false }] : changes
}
