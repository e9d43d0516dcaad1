import type { VcTier } from '../../../types/shiftReport'

export const SCORE_LOOKS = {
  high: { badge: 'success', text: 'text-success', bar: 'bg-success' },
  middle: { badge: 'warning', text: 'text-warning', bar: 'bg-warning' },
  low: { badge: 'danger', text: 'text-destructive', bar: 'bg-destructive' },
} as const

export function scoreBand(score: number): keyof typeof SCORE_LOOKS {
  if (score >= 90) return 'high'
  return score >= 50 ? 'middle' : 'low'
}

const TIER_LABELS: Partial<Record<VcTier, string>> = { EXCELLENT: 'Verified', GOOD: 'Good', WEAK: 'Weak' }

export function tierLabel(tier: VcTier): string {
  return TIER_LABELS[tier] ?? 'Unverified'
}
