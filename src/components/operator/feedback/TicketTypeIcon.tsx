import { Bug, LifeBuoy, Lightbulb, MessageSquare } from 'lucide-react'
import type { FeedbackType } from '../../../types/feedback'
import type { Icon } from '../../ui/icon'

export const TICKET_TYPE_ICONS: Record<FeedbackType, Icon> = {
  feedback: MessageSquare,
  support: LifeBuoy,
  bug_report: Bug,
  feature_request: Lightbulb,
}

/** `size` in pixels. */
export function TicketTypeIcon({ type, size = 16 }: { type: FeedbackType; size?: 16 | 20 }) {
  const TypeIcon = TICKET_TYPE_ICONS[type]
  return <TypeIcon className={`shrink-0 text-primary ${size === 16 ? 'size-4' : 'size-5'}`} />
}
