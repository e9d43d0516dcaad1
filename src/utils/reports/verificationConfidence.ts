// The backend's functions read this file too, and their runtime wants the endings.
import { MINUTE_MS } from '../../config/constants.ts'
import type { VcBreakdown, VcTier } from '../../types/shiftReport'
import type { GeoPoint } from '../../types/site'
import type { StructuredReportData } from '../../types/structuredReport'
import type { ShiftEntry } from './shiftFacts.ts'

export const VC_SCORING_RULES = {
  BASE_SCORE: 100,
  NO_GPS_SAMPLES: -35,
  WEAK_GPS_ACCURACY: -15,
  GPS_WEAK_THRESHOLD_MEDIAN: 50,
  GPS_WEAK_THRESHOLD_PERCENT: 40,
  GPS_WEAK_THRESHOLD_ACCURACY: 75,
  START_VERIFICATION_FAILED: -25,
  INACTIVITY_30_60_MIN: -10,
  INACTIVITY_60_120_MIN: -20,
  INACTIVITY_120_PLUS_MIN: -35,
  CHECKPOINT_BELOW_50: -25,
  CHECKPOINT_50_79: -15,
  CHECKPOINT_80_99: -5,
  CHECKPOINT_100: 0,
  OFFLINE_NO_EVIDENCE: -20,
  OFFLINE_WITH_EVIDENCE: -5,
  OFFLINE_THRESHOLD_MINUTES: 30,
  PHOTO_EVIDENCE_PER: 5,
  PHOTO_EVIDENCE_MAX: 10,
  VOICE_LOGS_PER: 3,
  VOICE_LOGS_MAX: 6,
  ALL_CHECKPOINTS: 10,
  HARD_CAP_START_FAIL: 49,
  HARD_CAP_NO_EVIDENCE: 25,
  TIER_EXCELLENT_MIN: 90,
  TIER_GOOD_MIN: 75,
  TIER_WEAK_MIN: 50,
} as const

const RULES = VC_SCORING_RULES
const INACTIVITY_THRESHOLD_MS = 30 * MINUTE_MS

export interface OfflineSegment {
  startTime: number
  endTime: number
  hasQueuedEvidence: boolean
}

interface ShiftEvidence {
  logs: ShiftEntry[]
  gpsSamples: GeoPoint[]
  startVerificationPassed: boolean
  /** Other evidence of presence at the start. */
  startFallbackEvidence: boolean
  offlineSegments?: OfflineSegment[]
}

export interface VerificationInput extends ShiftEvidence {
  shiftStartTime: number
  shiftEndTime: number
  expectedCheckpoints: number
  scannedCheckpoints: number
  photoCount: number
  voiceLogCount: number
}

export function buildVerificationInput(evidence: ShiftEvidence, facts: StructuredReportData): VerificationInput {
  const { logs } = evidence
  return {
    ...evidence,
    shiftStartTime: facts.shiftStartTime,
    shiftEndTime: facts.shiftEndTime,
    expectedCheckpoints: facts.totalCheckpointsExpected,
    scannedCheckpoints: facts.totalCheckpointsVisited,
    photoCount: logs.filter(({ type }) => type === 'IMAGE').length,
    voiceLogCount: logs.filter(({ type, metadata }) => type === 'OBSERVATION' && metadata?.isVoiceDictation).length,
  }
}

/** Scores how well a shift's data prove that the officer was on site and at work. */
export function computeVerificationConfidence(input: VerificationInput): VcBreakdown {
  const { gpsSamples, scannedCheckpoints, expectedCheckpoints } = input
  const hasGps = gpsSamples.length > 0
  const isStartProven = input.startVerificationPassed || input.startFallbackEvidence
  const coverage = expectedCheckpoints === 0 ? 100 : (scannedCheckpoints / expectedCheckpoints) * 100
  const hasFullCoverage = coverage >= 100 && expectedCheckpoints > 0
  const offline = scoreOfflineSegments(input.offlineSegments ?? [])

  const parts = {
    noGpsSamples: hasGps ? undefined : RULES.NO_GPS_SAMPLES,
    weakGpsAccuracy: isAccuracyWeak(gpsSamples) ? RULES.WEAK_GPS_ACCURACY : undefined,
    startVerificationFailed: isStartProven ? undefined : RULES.START_VERIFICATION_FAILED,
    inactivityGap: scoreInactivity(computeInactivityMinutes(input)),
    checkpointCoverage: scoreCoverage(coverage),
    ...offline,
    // Photos and voice notes count only where the position is known too.
    photoEvidence: hasGps ? bonus(input.photoCount, RULES.PHOTO_EVIDENCE_PER, RULES.PHOTO_EVIDENCE_MAX) : undefined,
    voiceLogs: hasGps ? bonus(input.voiceLogCount, RULES.VOICE_LOGS_PER, RULES.VOICE_LOGS_MAX) : undefined,
    allCheckpoints: hasGps && hasFullCoverage ? RULES.ALL_CHECKPOINTS : undefined,
  }
  let score: number = RULES.BASE_SCORE
  for (const value of Object.values(parts)) score += value ?? 0

  const cap: Pick<VcBreakdown, 'hardCapApplied' | 'hardCapMax'> = {}
  if (!isStartProven && score > RULES.HARD_CAP_START_FAIL) {
    score = RULES.HARD_CAP_START_FAIL
    Object.assign(cap, { hardCapApplied: 'START_FAIL', hardCapMax: score })
  }
  const hasEvidence = hasGps || scannedCheckpoints > 0 || offline.offlineWithEvidence !== undefined
  if (!hasEvidence && score > RULES.HARD_CAP_NO_EVIDENCE) {
    score = RULES.HARD_CAP_NO_EVIDENCE
    Object.assign(cap, { hardCapApplied: 'NO_EVIDENCE', hardCapMax: score })
  }
  const finalScore = Math.min(100, Math.max(0, Math.round(score)))
  return {
    baseScore: RULES.BASE_SCORE,
    finalScore,
    tier: vcTierFor(finalScore),
    ...withoutAbsent(parts),
    checkpointCoverage: parts.checkpointCoverage,
    ...cap,
  }
}

export function vcTierFor(score: number): VcTier {
  if (score >= RULES.TIER_EXCELLENT_MIN) return 'EXCELLENT'
  if (score >= RULES.TIER_GOOD_MIN) return 'GOOD'
  return score >= RULES.TIER_WEAK_MIN ? 'WEAK' : 'UNVERIFIED'
}

function isAccuracyWeak(samples: GeoPoint[]): boolean {
  const accuracies = samples.flatMap(({ accuracy }) => (accuracy === undefined ? [] : [accuracy]))
  if (accuracies.length === 0) return false
  const weakCount = accuracies.filter((accuracy) => accuracy > RULES.GPS_WEAK_THRESHOLD_ACCURACY).length
  const weakShare = (weakCount / accuracies.length) * 100
  return medianOf(accuracies) > RULES.GPS_WEAK_THRESHOLD_MEDIAN || weakShare > RULES.GPS_WEAK_THRESHOLD_PERCENT
}

function medianOf(values: number[]): number {
  const sorted = values.toSorted((one, other) => one - other)
  const middle = Math.floor(sorted.length / 2)
  const upper = sorted[middle] ?? 0
  return sorted.length % 2 === 1 ? upper : (upper + (sorted[middle - 1] ?? upper)) / 2
}

/** A stretch without any sign counts whole once it exceeds half an hour. */
function computeInactivityMinutes({ logs, gpsSamples, shiftStartTime, shiftEndTime }: VerificationInput): number {
  if (shiftEndTime <= shiftStartTime) return 0
  const signs = [...logs, ...gpsSamples].map(({ timestamp }) => timestamp)
  if (signs.length === 0) return (shiftEndTime - shiftStartTime) / MINUTE_MS
  const times = [shiftStartTime, ...signs, shiftEndTime].sort((one, other) => one - other)
  let inactiveMs = 0
  for (const [index, time] of times.entries()) {
    const gapMs = time - (times[index - 1] ?? time)
    if (gapMs > INACTIVITY_THRESHOLD_MS) inactiveMs += gapMs
  }
  return inactiveMs / MINUTE_MS
}

function scoreInactivity(minutes: number): number | undefined {
  if (minutes >= 120) return RULES.INACTIVITY_120_PLUS_MIN
  if (minutes >= 60) return RULES.INACTIVITY_60_120_MIN
  return minutes >= 30 ? RULES.INACTIVITY_30_60_MIN : undefined
}

function scoreCoverage(percent: number): number {
  if (percent < 50) return RULES.CHECKPOINT_BELOW_50
  if (percent < 80) return RULES.CHECKPOINT_50_79
  return percent < 100 ? RULES.CHECKPOINT_80_99 : RULES.CHECKPOINT_100
}

function scoreOfflineSegments(segments: OfflineSegment[]) {
  const long = segments.filter(
    ({ startTime, endTime }) => endTime - startTime > RULES.OFFLINE_THRESHOLD_MINUTES * MINUTE_MS,
  )
  const provenCount = long.filter(({ hasQueuedEvidence }) => hasQueuedEvidence).length
  const unprovenCount = long.length - provenCount
  return {
    offlineWithEvidence: provenCount > 0 ? provenCount * RULES.OFFLINE_WITH_EVIDENCE : undefined,
    offlineNoEvidence: unprovenCount > 0 ? unprovenCount * RULES.OFFLINE_NO_EVIDENCE : undefined,
  }
}

function bonus(count: number, each: number, most: number): number | undefined {
  return count > 0 ? Math.min(count * each, most) : undefined
}

function withoutAbsent<Parts extends object>(parts: Parts): Partial<Parts> {
  return Object.fromEntries(Object.entries(parts).filter(([, value]) => value !== undefined)) as Partial<Parts>
}
