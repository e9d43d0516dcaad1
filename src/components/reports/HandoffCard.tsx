import { ArrowRightLeft, CircleCheck } from 'lucide-react'
import { Badge } from '../ui/Badge'
import { useReportTime } from '../ui/reportTimeZone'

interface HandoffCardProps {
  notes: string
  recipient?: string
  acknowledgedAt?: number
  /** Of a note for everybody, where the reader may know them. */
  readers?: { id: string; name: string; readAt: number }[]
}

/** What the next officer must know. */
export function HandoffCard({ notes, recipient, acknowledgedAt, readers }: HandoffCardProps) {
  const formatTime = useReportTime()
  return (
    <section className="break-inside-avoid overflow-hidden rounded-2xl border border-warning/30 bg-card">
      <div className="bg-warning/5 p-4 sm:p-5">
        <div className="flex flex-wrap items-center gap-3">
          <ArrowRightLeft className="size-5 shrink-0 text-warning" />
          <div className="min-w-0 flex-1">
            <h3 className="font-semibold">Shift Handoff</h3>
            <p className="text-label text-warning uppercase">Critical Notes</p>
          </div>
          {acknowledgedAt !== undefined && (
            <Badge variant="success" icon={CircleCheck}>
              Acknowledged
            </Badge>
          )}
        </div>
        <blockquote className="mt-4 max-w-3xl text-lg leading-8 whitespace-pre-line wrap-anywhere">
          “{notes}”
        </blockquote>
        <p className="mt-3 text-sm text-muted-foreground">
          Recipient: <span className="font-medium text-foreground">{recipient || 'All Incoming Personnel'}</span>
          {acknowledgedAt !== undefined && <span className="font-mono"> @ {formatTime(acknowledgedAt)}</span>}
        </p>
        {readers?.map(({ id, name, readAt }) => (
          <p key={id} className="mt-1 text-sm text-muted-foreground">
            {`Acknowledged by ${name} @ ${formatTime(readAt)}`}
          </p>
        ))}
        {readers?.length === 0 && <p className="mt-1 text-sm text-muted-foreground">Nobody has acknowledged it yet.</p>}
      </div>
    </section>
  )
}
