/** The answer of a data service that reports a failure instead of throwing it. */
export interface ServiceResult {
  success: boolean
  error?: string
  /** True when the failure means that the session is gone. */
  authError?: boolean
  /** What was thrown, for callers that repeat after passing trouble. */
  cause?: unknown
}
