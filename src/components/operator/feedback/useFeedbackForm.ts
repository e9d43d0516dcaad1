import { useEffect, useMemo, useState } from 'react'
import { createLogger } from '../../../config/logger'
import { useLoad } from '../../../controllers/useLoad'
import { useToast } from '../../../providers/ToastProvider'
import { readSession } from '../../../services/authService'
import { createFeedbackTicket } from '../../../services/feedbackService'
import type { FeedbackType } from '../../../types/feedback'
import type { User } from '../../../types/user'

const logger = createLogger('FeedbackModal')

const THANKS_MS = 2000

export function useFeedbackForm(user: User, organizationId: string, onClose: () => void) {
  const toast = useToast()
  // The answer goes to the address of the sign-in, which may no longer be the profile's.
  const { data: session } = useLoad(readSession, [])
  const email = session?.user.email ?? user.email ?? ''
  const [type, setType] = useState<FeedbackType>('feedback')
  const [rating, setRating] = useState(0)
  const [subject, setSubject] = useState('')
  const [message, setMessage] = useState('')
  const [progress, setProgress] = useState<'editing' | 'sending' | 'sent'>('editing')
  // The answer to the first try may have been lost. What has been changed since must arrive, too: that is another ticket.
  // biome-ignore lint/correctness/useExhaustiveDependencies: the id belongs to these entries.
  const id = useMemo(() => crypto.randomUUID(), [type, rating, subject, message])

  useEffect(() => {
    if (progress !== 'sent') return
    // Gone with this form: it never closes one that was opened since.
    const timer = setTimeout(onClose, THANKS_MS)
    return () => clearTimeout(timer)
  }, [progress, onClose])

  async function submit() {
    if (progress !== 'editing') return
    if (!subject.trim()) return toast.error('Required', 'Please enter a subject')
    if (!message.trim()) return toast.error('Required', 'Please enter a message')
    setProgress('sending')
    try {
      await createFeedbackTicket({
        id,
        organizationId,
        userId: user.id,
        userName: user.name,
        userEmail: email,
        userRole: user.role,
        type,
        subject: subject.trim(),
        message: message.trim(),
        rating: type === 'feedback' ? rating : undefined,
      })
      setProgress('sent')
      toast.success('Thank you!', 'Your feedback has been submitted')
    } catch (error) {
      logger.error('Failed to submit feedback', error)
      setProgress('editing')
      toast.error('Error', 'Failed to submit feedback. Please try again.')
    }
  }

  return {
    email,
    ...{ type, setType, rating, setRating, subject, setSubject, message, setMessage, submit },
    isSending: progress === 'sending',
    isSent: progress === 'sent',
  }
}
