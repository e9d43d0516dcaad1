import { CircleCheck, CircleX, TriangleAlert } from 'lucide-react'
import type { ScheduledReportLog } from '../../../types/scheduledReport'

const FAILED = { icon: CircleX, look: 'text-destructive', word: 'Failed' }
const MARKS: Record<string, typeof FAILED> = {
  success: { icon: CircleCheck, look: 'text-success', word: 'Sent' },
  partial: { icon: TriangleAlert, look: 'text-warning', word: 'Sent to some' },
}

export function DeliveryHistory({ entries }: { entries: ScheduledReportLog[] }) {
  if (entries.length === 0) return <p className="text-center text-muted-foreground">No reports sent yet</p>
  return (
    <ul className="divide-y border-t">
      {entries.map(({ id, status, sentAt, recipientsSent, recipientsFailed }) => {
        const { icon: MarkIcon, look, word } = MARKS[status] ?? FAILED
        return (
          <li key={id} className="flex flex-wrap items-center gap-x-3 py-2">
            <MarkIcon aria-label={word} className={`size-4 shrink-0 ${look}`} />
            <time dateTime={sentAt} className="font-mono">
              {new Date(sentAt).toLocaleString(undefined, {
                month: 'short',
                day: 'numeric',
                hour: '2-digit',
                minute: '2-digit',
              })}
            </time>
            <span className="ml-auto text-muted-foreground">
              {recipientsSent.length} sent
              {recipientsFailed.length > 0 && `, ${recipientsFailed.length} failed`}
            </span>
            {/* Of a mail that went to the wrong client, the office has to know which. */}
            {recipientsSent.length > 0 && (
              <p className="w-full pl-7 text-xs wrap-anywhere text-muted-foreground">{recipientsSent.join(', ')}</p>
            )}
            {recipientsFailed.length > 0 && (
              <p className="w-full pl-7 text-xs wrap-anywhere text-destructive">
                Not delivered: {recipientsFailed.join(', ')}
              </p>
            )}
          </li>
        )
      })}
    </ul>
  )
}
