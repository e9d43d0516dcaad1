import { describe, expect, test } from 'vitest'
import type { LogEntry, LogEntryType } from '../../types/log'
import { computeVerificationConfidence, type VerificationInput } from './verificationConfidence'

const MINUTE = 60_000
const START = 1_700_000_000_000

const log = (minute: number, type: LogEntryType = 'CHAT', rest: Partial<LogEntry> = {}): LogEntry => ({
  id: String(minute),
  timestamp: START + minute * MINUTE,
  type,
  content: '',
  ...rest,
})
const gps = (...accuracies: number[]) =>
  accuracies.map((accuracy, index) => ({ lat: 0, lng: 0, timestamp: START + index * MINUTE, accuracy }))

/** A short, spotless shift at a site without checkpoints. */
const spotless: VerificationInput = {
  gpsSamples: gps(10, 10, 10),
  startVerificationPassed: true,
  startFallbackEvidence: false,
  expectedCheckpoints: 0,
  scannedCheckpoints: 0,
  logs: [],
  shiftStartTime: START,
  shiftEndTime: START + 20 * MINUTE,
  photoCount: 0,
  voiceLogCount: 0,
}

describe('the score', () => {
  test.each<[string, Partial<VerificationInput>, object]>([
    [
      'without GPS, start check or scans',
      { gpsSamples: [], startVerificationPassed: false, expectedCheckpoints: 4, logs: [log(5)] },
      { finalScore: 15, tier: 'UNVERIFIED', hardCapApplied: undefined },
    ],
    [
      'with everything proven',
      { expectedCheckpoints: 4, scannedCheckpoints: 4, photoCount: 3, voiceLogCount: 1 },
      { finalScore: 100, tier: 'EXCELLENT', photoEvidence: 10, voiceLogs: 3, allCheckpoints: 10 },
    ],
    [
      'after a failed start check',
      { startVerificationPassed: false },
      { finalScore: 49, hardCapApplied: 'START_FAIL', hardCapMax: 49 },
    ],
    [
      'with other evidence at the start',
      { startVerificationPassed: false, startFallbackEvidence: true },
      { finalScore: 100 },
    ],
    ['without any evidence', { gpsSamples: [] }, { finalScore: 25, hardCapApplied: 'NO_EVIDENCE', hardCapMax: 25 }],
    ['with photos but no position', { gpsSamples: [], photoCount: 3 }, { finalScore: 25, photoEvidence: undefined }],
    ['at a site without checkpoints', {}, { checkpointCoverage: 0, allCheckpoints: undefined }],
    ['with a median accuracy above 50 m', { gpsSamples: gps(10, 10, 80, 90, 100) }, { weakGpsAccuracy: -15 }],
    ['with 40 % weak fixes', { gpsSamples: gps(10, 20, 30, 80, 90) }, { weakGpsAccuracy: undefined }],
    [
      'after one silence of 31 minutes',
      { logs: [log(31)], gpsSamples: gps(10), shiftEndTime: START + 40 * MINUTE },
      { inactivityGap: -10 },
    ],
    [
      'after two of them',
      { logs: [log(31)], gpsSamples: gps(10), shiftEndTime: START + 62 * MINUTE },
      { inactivityGap: -20 },
    ],
    [
      'with stretches offline',
      {
        offlineSegments: [
          { startTime: 0, endTime: 31 * MINUTE, hasQueuedEvidence: true },
          { startTime: 0, endTime: 31 * MINUTE, hasQueuedEvidence: false },
          { startTime: 0, endTime: 30 * MINUTE, hasQueuedEvidence: false },
        ],
      },
      { finalScore: 75, tier: 'GOOD', offlineWithEvidence: -5, offlineNoEvidence: -20 },
    ],
  ])('%s', (_, changes, expected) => {
    const score = computeVerificationConfidence({ ...spotless, ...changes })
    expect({ ...score, ...expected }).toEqual(score)
  })
})
