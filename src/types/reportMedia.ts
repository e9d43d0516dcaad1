/** One photo or video of a timeline or report; `timestamp` in milliseconds. */
export interface ReportMediaItem {
  /** Begins with the id of the timeline entry it came from. */
  id: string
  /** A web or data address that a picture or video element can show as it is. */
  url: string
  thumbnail?: string
  timestamp?: number
  type: 'photo' | 'video' | 'incident' | 'evidence'
  caption?: string
  isVideo?: boolean
}
