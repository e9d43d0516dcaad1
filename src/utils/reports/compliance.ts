/** Shifts at a post without checkpoints have no score. */
type Score = number | null | undefined

/** Beside the scores: a night with one round instead of four has 100%, too. */
export const COUNTED_ONCE =
  "Each shift counts its own officer's scans, and a checkpoint once, however often it was due."

export function formatScore(score: Score): string {
  return score === null || score === undefined ? 'N/A' : `${score}%`
}

/** In whole percent; none where no shift had checkpoints. */
export function averageCompliance(reports: { complianceScore?: Score }[]): number | null {
  const scores = reports.flatMap(({ complianceScore }) => complianceScore ?? [])
  return scores.length > 0 ? Math.round(scores.reduce((sum, score) => sum + score, 0) / scores.length) : null
}
