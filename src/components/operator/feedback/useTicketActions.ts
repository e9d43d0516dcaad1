import { useState } from 'react'
import { createLogger } from '../../../config/logger'
import { useAction } from '../../../controllers/useAction'
import { useAuth } from '../../../providers/AuthProvider'
import { useToast } from '../../../providers/ToastProvider'
import {
  addFeedbackResponse,
  sendTicketClosedEmail,
  sendTicketResponseEmail,
  updateFeedbackPriority,
  updateFeedbackStatus,
} from '../../../services/feedbackService'
import type { FeedbackPriority, FeedbackStatus, FeedbackTicket } from '../../../types/feedback'
import { readFailureMessage } from '../../../utils/describeFailure'
import { type Draft, getDrafts, type TicketInbox } from './useTicketInbox'

const logger = createLogger('FeedbackManagementView')

export function useTicketActions(ticket: FeedbackTicket, { changeTicket, refreshTicket, expectNoNews }: TicketInbox) {
  const { currentUser } = useAuth()
  const toast = useToast()
  const [draft, showDraft] = useState(() => getDrafts().get(ticket.id))
  const [isSending, setIsSending] = useState(false)
  const [error, setError] = useState<string | null>(null)

  function keepDraft(next?: Draft) {
    if (next) getDrafts().set(ticket.id, next)
    else getDrafts().delete(ticket.id)
    showDraft(next)
  }

  const changeStatus = useAction(
    async (status: FeedbackStatus) => {
      await expectNoNews(ticket)
      await updateFeedbackStatus(ticket.id, status)
      changeTicket(ticket.id, (shown) => ({ ...shown, status }))
    },
    { title: 'Failed to update status' },
  )
  const changePriority = useAction(
    async (priority: FeedbackPriority) => {
      await updateFeedbackPriority(ticket.id, priority)
      changeTicket(ticket.id, (shown) => ({ ...shown, priority }))
    },
    { title: 'Failed to update priority' },
  )

  /** For the question before it, which shows a failure. */
  async function close() {
    // By a colleague, as the question has told by now.
    if (ticket.status === 'closed') return
    await expectNoNews(ticket)
    try {
      await updateFeedbackStatus(ticket.id, 'closed')
    } catch (failure) {
      logger.error('Failed to close ticket', failure)
      throw new Error('Failed to close ticket. Please try again.')
    }
    changeTicket(ticket.id, (shown) => ({ ...shown, status: 'closed' }))
    void tellSubmitter(sendTicketClosedEmail(ticket), {
      sent: 'Ticket closed and notification email sent',
      failed: 'Ticket closed. Email notification could not be delivered.',
      withoutAddress: 'Ticket closed',
    })
  }

  async function send() {
    const message = draft?.text.trim()
    if (!draft || !message || !currentUser || isSending) return
    setIsSending(true)
    setError(null)
    try {
      const stored = await expectNoNews(ticket, draft.id)
      const response =
        stored ??
        (await addFeedbackResponse({
          id: draft.id,
          ticketId: ticket.id,
          responderId: currentUser.id,
          responderName: currentUser.name,
          responderEmail: currentUser.email ?? '',
          message,
        }))
      changeTicket(ticket.id, (shown) => ({
        ...shown,
        status: shown.status === 'open' ? 'in_progress' : shown.status,
        responses: [...shown.responses.filter(({ id }) => id !== response.id), response],
      }))
      keepDraft()
      void refreshTicket(ticket.id)
    } catch (failure) {
      logger.error('Failed to save response', failure)
      setIsSending(false)
      return setError(readFailureMessage(failure, 'Failed to save response. Please try again.'))
    }
    setIsSending(false)
    const mail = sendTicketResponseEmail(ticket, message, currentUser.name).catch((failure) => {
      // Sent again, the same words are mailed, not stored twice.
      if (!getDrafts().has(ticket.id)) keepDraft(draft)
      throw failure
    })
    void tellSubmitter(mail, {
      sent: 'Response sent and email notification delivered',
      failed: 'Response saved. Email notification could not be delivered.',
      withoutAddress: 'Response saved',
    })
  }

  /** What was stored is done, whatever becomes of its mail. */
  async function tellSubmitter(mail: Promise<void>, notice: Record<'sent' | 'failed' | 'withoutAddress', string>) {
    try {
      await mail
      toast.success(ticket.userEmail ? notice.sent : notice.withoutAddress)
    } catch (failure) {
      logger.warn('Email notification failed', failure)
      toast.warning(notice.failed)
    }
  }

  return {
    reply: draft?.text ?? '',
    ...{ error, isSending, close, changePriority },
    changeStatus,
    send: () => void send(),
    clearError: () => setError(null),
    setReply(text: string) {
      keepDraft(text ? { id: crypto.randomUUID(), text } : undefined)
      setError(null)
    },
  }
}
