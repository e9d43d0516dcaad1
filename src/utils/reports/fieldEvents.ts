import type { ReportMediaItem } from '../../types/reportMedia'
import type { SiteFieldEvent } from '../../types/siteReport'

/** One photo or video with the event that it documents. */
export interface SiteReportEvidenceItem {
  id: string
  event: SiteFieldEvent
  media: ReportMediaItem
}

export type FieldEventKind = 'incident' | 'alert' | 'scan' | 'observation' | 'system' | 'default'

const KINDS: Record<string, FieldEventKind> = {
  INCIDENT: 'incident',
  ALERT: 'alert',
  SCAN: 'scan',
  OBSERVATION: 'observation',
  SYSTEM: 'system',
  PATROL_SUMMARY: 'system',
}

/** By which colour an event is told from others. */
export function fieldEventKind({ type }: Pick<SiteFieldEvent, 'type'>): FieldEventKind {
  return KINDS[type] ?? 'default'
}

export const ACTION_LABELS = new Map<unknown, string>([
  ['PATROL_START', 'Patrol Start'],
  ['PATROL_WALK_START', 'Patrol Start'],
  ['PATROL_END', 'Patrol End'],
  ['PATROL_WALK_END', 'Patrol End'],
])

export function fieldEventLabel({ type, metadata }: Pick<SiteFieldEvent, 'type' | 'metadata'>): string {
  const action = ACTION_LABELS.get(metadata?.action)
  if (action) return action
  if (type === 'SYSTEM' && metadata?.isManualCheckIn) return 'Check-In'
  return type === 'PATROL_SUMMARY' ? 'Patrol Summary' : type
}

/** The checkpoint, unless the event's own text ends with its name. */
export function fieldEventPlace({ content, metadata }: Pick<SiteFieldEvent, 'content' | 'metadata'>): string | null {
  const name = metadata?.checkpointName ? String(metadata.checkpointName) : null
  return name && !content.endsWith(name) ? name : null
}

/** Events that may carry photos or videos. */
export function hasFieldMedia({ type, metadata }: SiteFieldEvent): boolean {
  return type === 'IMAGE' || type === 'INCIDENT' || (type === 'SYSTEM' && Boolean(metadata?.isManualCheckIn))
}

/** All photos and videos of a report, oldest first. */
export function listEvidence(
  events: SiteFieldEvent[],
  mediaByEvent: Map<string, ReportMediaItem[]>,
): SiteReportEvidenceItem[] {
  const timeOf = ({ event, media }: SiteReportEvidenceItem) => media.timestamp || event.timestamp
  return events
    .flatMap((event) =>
      (mediaByEvent.get(event.id) ?? []).map((media, index) => ({
        id: `${event.id}-${media.id}-${index}`,
        event,
        media,
      })),
    )
    .sort((one, other) => timeOf(one) - timeOf(other) || one.event.guardName.localeCompare(other.event.guardName))
}
