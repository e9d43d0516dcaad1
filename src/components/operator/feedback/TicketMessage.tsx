import { classNames } from '../../../utils/classNames'
import { Avatar } from '../../ui/Avatar'
import { Badge } from '../../ui/Badge'

const ANSWER_LOOKS = { sent: 'border-primary/25 bg-primary/5', internal: 'border-warning/25 bg-warning/5' }

interface TicketMessageProps {
  name: string
  email: string
  /** Milliseconds. */
  time: number
  text: string
  /** An operator's answer, or a note among operators. */
  answer?: keyof typeof ANSWER_LOOKS
}

export function TicketMessage({ name, email, time, text, answer }: TicketMessageProps) {
  return (
    <li className={classNames('rounded-xl border p-3 text-sm', answer && ANSWER_LOOKS[answer])}>
      <div className="flex flex-wrap items-center gap-x-2 gap-y-1">
        <Avatar name={name} size={28} rounded="lg" />
        <div className="min-w-48 flex-1">
          <p className="flex items-center gap-2 font-medium">
            <span className="truncate">{name}</span>
            {answer && (
              <Badge size="sm" variant="info">
                Super Admin
              </Badge>
            )}
          </p>
          <p className="truncate text-muted-foreground">{email}</p>
        </div>
        <time className="font-mono text-xs text-muted-foreground">{new Date(time).toLocaleString()}</time>
      </div>
      <p className="mt-2 whitespace-pre-wrap wrap-anywhere">{text}</p>
    </li>
  )
}
