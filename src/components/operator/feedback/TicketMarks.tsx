import { Star } from 'lucide-react'
import {
  FEEDBACK_PRIORITY_LABELS,
  FEEDBACK_STATUS_LABELS,
  type FeedbackPriority,
  type FeedbackStatus,
} from '../../../types/feedback'
import { formatAge } from '../../../utils/formatAge'
import { Badge, type BadgeVariant } from '../../ui/Badge'
import { SeverityMark } from '../../ui/SeverityMark'

const STATUS_VARIANTS: Record<FeedbackStatus, BadgeVariant> = {
  open: 'warning',
  in_progress: 'info',
  resolved: 'success',
  closed: 'neutral',
}
const SEVERITIES = { low: 'LOW', medium: 'MEDIUM', high: 'HIGH', urgent: 'CRITICAL' } as const

export function TicketStatusBadge({ status }: { status: FeedbackStatus }) {
  return (
    <Badge size="sm" variant={STATUS_VARIANTS[status]}>
      {FEEDBACK_STATUS_LABELS[status]}
    </Badge>
  )
}

export function TicketPriorityBadge({ priority }: { priority: FeedbackPriority }) {
  return <SeverityMark severity={SEVERITIES[priority]} word={FEEDBACK_PRIORITY_LABELS[priority]} />
}

/** Nothing for a ticket without a rating. */
export function TicketRatingStars({ rating }: { rating?: number }) {
  if (!rating) return null
  return (
    <span role="img" aria-label={`${rating} of 5 stars`} className="inline-flex">
      {[1, 2, 3, 4, 5].map((star) => (
        <Star
          key={star}
          className={`size-3.5 ${star <= rating ? 'fill-(--background-color-warning) text-warning' : 'fill-current text-border-strong'}`}
        />
      ))}
    </span>
  )
}

export function formatTicketAge(time: number): string {
  return formatAge(time)
}
