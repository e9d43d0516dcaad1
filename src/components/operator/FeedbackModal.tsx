import { MessageSquare } from 'lucide-react'
import type { User } from '../../types/user'
import { Dialog } from '../ui/Dialog'
import { EmptyState } from '../ui/EmptyState'

interface FeedbackModalProps {
  isOpen: boolean
  onClose: () => void
  user: User
  /** Empty when the user has none. */
  organizationId: string
}

export function FeedbackModal({ isOpen, onClose }: FeedbackModalProps) {
  return (
    <Dialog isOpen={isOpen} onClose={onClose} title="Send Feedback">
      <EmptyState icon={MessageSquare} title="Feedback" description="The form for the operators will appear here." />
    </Dialog>
  )
}
