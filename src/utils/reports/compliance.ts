import { countOf } from '../countOf.ts'

/** Shifts at a post without checkpoints have no score. */
type Score = number | null | undefined

/** Beside the scores: a night with one round instead of four has 100%, too. */
export const COUNTED_ONCE = 'A checkpoint counts once in a shift, however often it was due.'

/** Below those of the officer's own rounds. A paper that tells of colleagues must not look like that of the whole night. */
export function tellColleagueScans(names: string[] = []): string {
  return names.length > 0
    ? `Scanned by a colleague on the same watch: ${names.join(', ')}. Incidents that colleagues reported are in their own reports.`
    : ''
}

/** Who stays at the gate has the incident, who walks the rounds the paper that looks like that of the whole night. */
export function tellColleagueIncidents(count = 0): string {
  return count > 0
    ? `Colleagues on the same watch reported ${countOf(count, 'incident')}, told in their own reports.`
    : ''
}

export function formatScore(score: Score): string {
  return score === null || score === undefined ? 'N/A' : `${score}%`
}

/** In whole percent; none where no shift had checkpoints. */
export function averageCompliance(reports: { complianceScore?: Score }[]): number | null {
  return averageScores(reports.flatMap(({ complianceScore }) => complianceScore ?? []))
}

export function averageScores(scores: number[]): number | null {
  return scores.length > 0 ? roundAverage(scores.reduce((sum, score) => sum + score, 0) / scores.length) : null
}

/** 100% only where all of them are. */
export function roundAverage(average: number): number {
  return average < 100 ? Math.min(99, Math.round(average)) : 100
}

/** Behind an average: of a month beside a colleague who walks the rounds, only the one night without any may have a score. */
export function tellRated(ratedCount: number | undefined, shiftCount: number): string {
  return ratedCount && ratedCount < shiftCount ? `in ${countOf(ratedCount, 'shift')}` : ''
}
