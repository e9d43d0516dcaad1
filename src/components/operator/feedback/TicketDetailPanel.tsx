/*
 * Shows the selected ticket with its sender, its status and priority, the conversation and a reply
 * box. The ticket comes from the inbox, and useTicketActions carries out changes and holds the
 * reply text, the busy flags and the error. The only state kept here is whether the close dialog
 * is open. Leaving the panel means clearing the inbox selection, upon which the parent removes it.
 */
import { ArrowLeft, Lock, Mail, Send, X } from 'lucide-react'
import { useRef, useState } from 'react'
import {
  FEEDBACK_PRIORITY_LABELS,
  FEEDBACK_STATUS_LABELS,
  FEEDBACK_TYPE_LABELS,
  type FeedbackTicket,
} from '../../../types/feedback'
import { Avatar } from '../../ui/Avatar'
import { Button, IconButton } from '../../ui/Button'
import { ConfirmDialog } from '../../ui/ConfirmDialog'
import { Field } from '../../ui/Field'
import { Notice } from '../../ui/Notice'
import { Select } from '../../ui/Select'
import { toOptions } from '../../ui/selectOptions'
import { Textarea } from '../../ui/Textarea'
import { useOpenedTitle } from '../../ui/useOpenedTitle'
import { TicketPriorityBadge, TicketRatingStars, TicketStatusBadge } from './TicketMarks'
import { TicketMessage } from './TicketMessage'
import { TicketOrganization } from './TicketRow'
import { TicketTypeIcon } from './TicketTypeIcon'
import { useTicketActions } from './useTicketActions'
import type { TicketInbox } from './useTicketInbox'

interface TicketDetailPanelProps {
  /**
   * The selects show this ticket's values and keep none of their own, so a new status or priority
   * appears once the ticket passed in has changed.
   */
  ticket: FeedbackTicket
  /**
   * Used here to clear the selection, and handed to useTicketActions along with the ticket.
   */
  inbox: TicketInbox
  onSelectOrg?: (organizationId: string) => void
}

/** One ticket with its conversation. */
export function TicketDetailPanel({ ticket, inbox, onSelectOrg }: TicketDetailPanelProps) {
  // Ref for the subject heading. Its tabIndex of -1 lets script move the focus there without
  // adding a stop to the tab order.
  const title = useOpenedTitle()
  // The text box element, needed only to focus it. The text itself is in actions.reply.
  const reply = useRef<HTMLTextAreaElement>(null)
  const actions = useTicketActions(ticket, inbox)
  // Both ways of closing, the button and the Closed choice in the status select, only set this
  // flag; the change is made once the dialog is confirmed. Until then the select goes on showing
  // the current status, so cancelling has nothing to undo.
  const [isClosing, setIsClosing] = useState(false)
  const { status, userName, userEmail } = ticket
  // Shared by the two leave buttons, of which one shows at a time: Back to list on narrow screens,
  // the X from the lg breakpoint up.
  const leave = () => inbox.select(null)

  // The conversation begins with the ticket's own message, followed by the responses in the order
  // they come in. Only responses get the answer mark, internal or sent, which sets them apart from
  // the user's text. A status other than closed, and each priority, takes effect straight from its
  // select without a question. The close dialog adds a warning if the reply box holds more than
  // blanks, so that a draft is not overlooked.
  return (
    <article className="flex min-w-0 flex-col rounded-xl border bg-card">
      <header className="flex flex-col gap-2 border-b p-4">
        <div className="flex flex-wrap items-center gap-2">
          <Button variant="ghost" size="sm" icon={ArrowLeft} onClick={leave} className="-ml-2 lg:hidden">
            Back to list
          </Button>
          <TicketTypeIcon type={ticket.type} size={20} />
          <span className="text-label uppercase">{FEEDBACK_TYPE_LABELS[ticket.type]}</span>
          <span className="font-mono text-sm text-muted-foreground">#{ticket.ticketNumber}</span>
          <IconButton icon={X} label="Close" size="sm" onClick={leave} className="ml-auto max-lg:hidden" />
        </div>
        <h2 ref={title} tabIndex={-1} className="text-lg font-semibold wrap-anywhere">
          {ticket.subject}
        </h2>
        <p className="flex flex-wrap items-center gap-3">
          <TicketStatusBadge status={status} />
          <TicketPriorityBadge priority={ticket.priority} />
          <TicketRatingStars rating={ticket.rating} />
        </p>
      </header>
      <div className="flex items-center gap-x-3 gap-y-2 border-b px-4 py-3 text-sm max-sm:flex-wrap">
        <Avatar name={userName} size={36} rounded="lg" />
        <div className="min-w-0 flex-1">
          <p className="truncate font-medium">{userName}</p>
          <p className="flex items-center gap-1.5 text-muted-foreground">
            <Mail className="size-3.5 shrink-0" />
            <span className="truncate">{userEmail}</span>
          </p>
        </div>
        <div className="flex flex-col text-muted-foreground max-sm:basis-full sm:max-w-[45%] sm:items-end">
          <TicketOrganization ticket={ticket} unknown="Unknown" onSelectOrg={onSelectOrg} />
          <span>{ticket.userRole}</span>
        </div>
      </div>
      <div className="flex flex-wrap items-end gap-3 border-b px-4 py-3">
        <Field label="Status:">
          <Select
            value={status}
            disabled={actions.changeStatus.isBusy}
            onChange={({ target }) =>
              target.value === 'closed' ? setIsClosing(true) : actions.changeStatus.run(target.value)
            }
            options={toOptions(FEEDBACK_STATUS_LABELS)}
          />
        </Field>
        <Field label="Priority:">
          <Select
            value={ticket.priority}
            disabled={actions.changePriority.isBusy}
            onChange={({ target }) => actions.changePriority.run(target.value)}
            options={toOptions(FEEDBACK_PRIORITY_LABELS)}
          />
        </Field>
        {status !== 'closed' && (
          <Button icon={Lock} onClick={() => setIsClosing(true)} className="ml-auto">
            <span>
              Close<span className="max-sm:hidden"> Ticket</span>
            </span>
          </Button>
        )}
      </div>
      {/* biome-ignore lint/a11y/noNoninteractiveTabindex: a text without any control must scroll by keyboard too. */}
      <ol tabIndex={0} className="flex max-h-120 flex-col gap-3 overflow-y-auto p-4 -outline-offset-2">
        <TicketMessage name={userName} email={userEmail} time={ticket.createdAt} text={ticket.message} />
        {ticket.responses.map(({ id, responderName, responderEmail, createdAt, message, isInternal }) => (
          <TicketMessage
            key={id}
            name={responderName}
            email={responderEmail}
            time={createdAt}
            text={message}
            answer={isInternal ? 'internal' : 'sent'}
          />
        ))}
      </ol>
      <footer className="flex flex-col gap-3 border-t p-4">
        {actions.error && (
          <Notice
            tone="destructive"
            action={<IconButton icon={X} label="Dismiss" size="sm" onClick={actions.clearError} />}
          >
            {actions.error}
          </Notice>
        )}
        <Textarea
          ref={reply}
          rows={3}
          aria-label="Response"
          placeholder="Type your response..."
          value={actions.reply}
          onChange={({ target }) => actions.setReply(target.value)}
        />
        <Button
          variant="primary"
          icon={Send}
          isBusy={actions.isSending}
          disabled={!actions.reply.trim() && !actions.isSending}
          onClick={() => {
            // Takes no argument, as the reply text is already held by the actions. The button is
            // disabled for a reply of blanks only, but not while sending, when isBusy marks it
            // instead. The focus moves within the click itself, without waiting for the sending to
            // end, so a keyboard user stays in the reply box.
            actions.send()
            // The button is off once the text has gone.
            reply.current?.focus()
          }}
          className="self-end"
        >
          {actions.isSending ? 'Sending...' : 'Send'}
        </Button>
      </footer>
      <ConfirmDialog
        isOpen={isClosing}
        title="Close Ticket?"
        confirmLabel="Close Ticket"
        onConfirm={actions.close}
        onClose={() => setIsClosing(false)}
      >
        <p className="mb-2 font-medium text-foreground">This action will notify the user</p>
        Are you sure you want to close this ticket? The user will receive an email notification informing them that
        their ticket has been closed.
        {actions.reply.trim() && <p className="mt-2 text-warning">Your answer is not sent yet.</p>}
      </ConfirmDialog>
    </article>
  )
}
