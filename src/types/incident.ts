import type { IncidentCategory, IncidentSeverity } from './log'

/** One incident as administrators see it, made of its timeline entry and its shift event. */
export interface IncidentRecord {
  /** The timeline entry's id, or "shift-event-" and the event's. */
  id: string
  /** Milliseconds. */
  timestamp: number
  /** When the backend has got it; a shift event doesn't say. */
  arrivedAt?: number
  guardName: string
  /** "" when there is none, as for the site. */
  guardId: string
  siteName: string
  siteId: string
  /** Two clients' sites may have one name. */
  siteAddress?: string
  severity: IncidentSeverity
  category: IncidentCategory
  description: string
  actionTaken?: string
  /** Paths in the bucket "incidents", or whole addresses. */
  photos?: string[]
  videos?: string[]
  /** The officer's phone still has some of them. */
  isUploadPending?: boolean
  location?: { lat: number; lng: number }
  /** Of a report from elsewhere than the site. */
  phonePlace?: string
  reviewed?: boolean
  reviewedAt?: number
  reviewedBy?: string
  reviewedByName?: string
  /** On a shift event: the timeline entry of the same report. */
  originalLogId?: string
  /** Other timeline entries that tell the same incident: an officer who isn't sure that it went out reports it again. */
  copyIds?: string[]
  /** What was noted at the site since. */
  laterNotes?: string
}

export interface IncidentFilters {
  dateRange?: { start: Date; end: Date }
  siteId?: string
  /** The officer's user id. */
  guardId?: string
  severity?: IncidentSeverity[]
  category?: IncidentCategory[]
  searchQuery?: string
}

export interface IncidentPage {
  /** Newest first. */
  incidents: IncidentRecord[]
  /** What this request found; it grows as later pages read further back. */
  totalCount: number
}
