import { Building2, Clock, MessageCircle, UserRound } from 'lucide-react'
import type { FeedbackTicket } from '../../../types/feedback'
import { classNames } from '../../../utils/classNames'
import { formatTicketAge, TicketPriorityBadge, TicketRatingStars, TicketStatusBadge } from './TicketMarks'
import { TicketTypeIcon } from './TicketTypeIcon'

interface TicketRowProps {
  ticket: FeedbackTicket
  isSelected: boolean
  onSelect: () => void
  onSelectOrg?: (organizationId: string) => void
}

export function TicketRow({ ticket, isSelected, onSelect, onSelectOrg }: TicketRowProps) {
  const { subject, ticketNumber, userName, responses, createdAt } = ticket
  return (
    <li
      className={classNames(
        'relative flex flex-col gap-1 px-4 py-3 text-sm hover:bg-foreground/3',
        isSelected && 'bg-primary/10 hover:bg-primary/10',
      )}
    >
      <p className="flex items-center gap-2">
        <TicketTypeIcon type={ticket.type} />
        <button
          type="button"
          aria-current={isSelected || undefined}
          onClick={onSelect}
          className="min-w-0 flex-1 truncate text-left font-semibold outline-none after:absolute after:inset-0 after:-outline-offset-2 focus-visible:after:outline-2 focus-visible:after:outline-primary"
        >
          {subject}
        </button>
        <span className="font-mono text-muted-foreground">#{ticketNumber}</span>
      </p>
      <p className="flex items-center gap-1.5 text-muted-foreground max-sm:flex-wrap">
        <UserRound className="size-3.5 shrink-0" />
        <span className="truncate sm:max-w-1/2 sm:shrink-0">{userName}</span>
        <span className="min-w-0 max-sm:order-last max-sm:basis-full">
          <TicketOrganization ticket={ticket} unknown="Unknown Org" onSelectOrg={onSelectOrg} />
        </span>
        <span className="ml-auto flex shrink-0 items-center gap-1">
          <Clock className="size-3.5" />
          {formatTicketAge(createdAt)}
        </span>
      </p>
      <p className="flex flex-wrap items-center gap-3">
        <TicketStatusBadge status={ticket.status} />
        <TicketPriorityBadge priority={ticket.priority} />
        <TicketRatingStars rating={ticket.rating} />
        {responses.length > 0 && (
          <span className="flex items-center gap-1 text-muted-foreground">
            <MessageCircle aria-label="Responses" className="size-3.5" />
            {responses.length}
          </span>
        )}
      </p>
    </li>
  )
}

interface TicketOrganizationProps {
  ticket: FeedbackTicket
  unknown: string
  onSelectOrg?: (organizationId: string) => void
}

/** The submitter's agency, which opens where it can. */
export function TicketOrganization({ ticket, unknown, onSelectOrg }: TicketOrganizationProps) {
  const { organizationId, organizationName = unknown } = ticket
  if (!organizationId || !onSelectOrg) return <span className="truncate">{organizationName}</span>
  return (
    <button
      type="button"
      onClick={() => onSelectOrg(organizationId)}
      className="relative inline-flex max-w-full items-center gap-1 text-primary after:absolute after:-inset-y-1 after:inset-x-0 hover:underline"
    >
      <Building2 className="size-3.5 shrink-0" />
      <span className="truncate">{organizationName}</span>
    </button>
  )
}
