import { Bot } from 'lucide-react'
import { EmptyState } from '../ui/EmptyState'

interface AgentChatProps {
  userId: string
  userName: string
  userAvatar?: string
}

export function AgentChat(_: AgentChatProps) {
  return (
    <EmptyState
      icon={Bot}
      title="AI Agent"
      description="The conversation with the assistant will appear here."
      className="h-full"
    />
  )
}
