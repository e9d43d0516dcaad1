import { CircleCheck, CircleX } from 'lucide-react'
import type { GuardCardExtractionResult } from '../../../services/people/guardCardReader'
import { classNames } from '../../../utils/classNames'
import { formatExpiryDay } from '../../../utils/expiryDay'
import { Badge } from '../../ui/Badge'

const CONFIDENCE_VARIANTS: Record<string, 'success' | 'warning'> = { HIGH: 'success', MEDIUM: 'warning' }

/** What was read on the card, and whether it counts. */
export function CardVerdict({ result }: { result: GuardCardExtractionResult }) {
  const { valid, confidence, reason, issues = [] } = result
  const Mark = valid ? CircleCheck : CircleX
  const fields = [
    { label: 'License #', value: result.number || '—' },
    { label: 'Type', value: result.type, isNotable: result.type === 'ARMED' },
    { label: 'Expires', value: result.expiration ? formatExpiryDay(result.expiration) : '—' },
  ]
  return (
    <>
      <section
        role="status"
        className={classNames(
          'rounded-xl border p-4',
          valid ? 'border-success/30 bg-success/10' : 'border-destructive/30 bg-destructive/10',
        )}
      >
        <h3 className="flex items-center gap-2 font-semibold">
          <Mark className={classNames('size-5 shrink-0', valid ? 'text-success' : 'text-destructive')} />
          <span className="flex-1">{valid ? 'Credential Verified' : 'Verification Failed'}</span>
          {confidence && <Badge variant={CONFIDENCE_VARIANTS[confidence] ?? 'danger'}>{confidence}</Badge>}
        </h3>
        {reason && <p className="mt-2 text-sm">{reason}</p>}
        {!valid && issues.length > 0 && (
          <details className="mt-2 text-sm">
            <summary className="flex min-h-11 cursor-pointer items-center font-semibold">Technical Details</summary>
            <ul className="text-muted-foreground">
              {issues.map((issue) => (
                <li key={issue} className="wrap-anywhere">
                  • {issue}
                </li>
              ))}
            </ul>
          </details>
        )}
      </section>
      <dl className="divide-y rounded-xl border bg-card">
        {fields.map(({ label, value, isNotable }) => (
          <div key={label} className="flex items-baseline justify-between gap-4 px-4 py-3">
            <dt className="text-sm text-muted-foreground">{label}</dt>
            <dd className={classNames('min-w-0 font-mono font-semibold wrap-anywhere', isNotable && 'text-warning')}>
              {value}
            </dd>
          </div>
        ))}
      </dl>
    </>
  )
}
