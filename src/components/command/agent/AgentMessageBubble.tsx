/*
 * Draws the messages of the chat, the user's on the right and the assistant's on the left, and the
 * bubble shown while an answer is awaited. Both kinds of bubble share Side for their layout. The
 * caller marks where a run of messages begins and ends: the name stands on its first message, the
 * picture and the time on its last.
 */
import type { ReactNode } from 'react'
import { LOGO_PATH } from '../../../config/constants'
import { classNames } from '../../../utils/classNames'
import { CLOCK } from '../../../utils/timeOfDay'
import { Avatar } from '../../ui/Avatar'
import { Badge } from '../../ui/Badge'
import { Logo } from '../../ui/Logo'
import { AgentMarkdown } from './AgentMarkdown'
import type { AgentChatMessage } from './useAgentChat'

/**
 * Keyed by the mode of a message. Only 'primary' gets the info colour, the others the warning one;
 * a message without a mode has no badge.
 */
const MODE_TAGS = { primary: 'RAG', fallback: 'Backup', local: 'Local' }

interface AgentMessageBubbleProps {
  message: AgentChatMessage
  /** Whether it begins and ends a run of messages from the same side. */
  isFirst: boolean
  isLast: boolean
  userName: string
  userAvatar?: string
}

export function AgentMessageBubble({ message, isFirst, isLast, userName, userAvatar }: AgentMessageBubbleProps) {
  const { role, content, timestamp, mode } = message
  // Any other role is drawn as the assistant. The user's text appears as typed, line breaks
  // included, while an answer goes through AgentMarkdown.
  const isUser = role === 'user'
  // Corners on the sender's side are tightened where a bubble meets its neighbour in the run. Of
  // three user messages in a row, the first has a small lower right corner, the second both right
  // corners, the third the upper right; a single message keeps them all round.
  return (
    <Side
      isUser={isUser}
      picture={isLast && (isUser ? <Avatar name={userName} src={userAvatar} size={32} /> : <AgentPicture />)}
    >
      {isFirst && (
        <p className={classNames('flex items-center gap-2 text-sm font-semibold', isUser && 'justify-end')}>
          {isUser ? userName : 'Tarvoxen AI'}
          {!isUser && mode && (
            <Badge size="sm" variant={mode === 'primary' ? 'info' : 'warning'}>
              {MODE_TAGS[mode]}
            </Badge>
          )}
        </p>
      )}
      <div
        className={classNames(
          'rounded-2xl px-4 py-2.5 text-sm wrap-anywhere',
          isUser ? 'bg-primary/15 whitespace-pre-wrap' : 'border bg-card',
          isUser && !isFirst && 'rounded-tr-md',
          isUser && !isLast && 'rounded-br-md',
          !isUser && !isFirst && 'rounded-tl-md',
          !isUser && !isLast && 'rounded-bl-md',
        )}
      >
        {isUser ? content : <AgentMarkdown content={content} />}
      </div>
      {isLast && (
        <time className={classNames('font-mono text-xs text-muted-foreground', isUser && 'text-right')}>
          {CLOCK.format(timestamp)}
        </time>
      )}
    </Side>
  )
}

/**
 * The status role lets screen readers announce the phrase without moving focus, and the dots are
 * hidden from them. The staggered delays make the dots bounce one after another.
 */
export function ThinkingBubble({ phrase }: { phrase: string }) {
  return (
    <Side isUser={false} picture={<AgentPicture />}>
      <div
        role="status"
        className="flex items-center gap-3 rounded-2xl border bg-card px-4 py-3 text-sm text-muted-foreground"
      >
        <span aria-hidden className="flex gap-1">
          {['0ms', '150ms', '300ms'].map((animationDelay) => (
            <span
              key={animationDelay}
              style={{ animationDelay }}
              className="size-1.5 animate-bounce rounded-full bg-primary"
            />
          ))}
        </span>
        {phrase}
      </div>
    </Side>
  )
}

/**
 * The picture column keeps its width even when picture is false, so the bubbles of a run stay
 * aligned although only the last one has a picture.
 */
function Side({ isUser, picture, children }: { isUser: boolean; picture: ReactNode; children: ReactNode }) {
  return (
    <div className={classNames('flex animate-fade-in gap-3', isUser && 'flex-row-reverse')}>
      <div className="flex w-8 shrink-0 items-end pb-5">{picture}</div>
      <div className="flex max-w-[min(42rem,85%)] min-w-0 flex-col gap-1">{children}</div>
    </div>
  )
}

/**
 * As large as the user's avatar, 32 pixels at the usual root font size, and as wide as the picture
 * column in Side.
 */
function AgentPicture() {
  return (
    <span className="grid size-8 place-items-center rounded-full border bg-card text-primary">
      <Logo imageUrl={LOGO_PATH} className="size-5" />
    </span>
  )
}
