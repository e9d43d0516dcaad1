/*
 * Shows the details of one audit entry: its changed fields with old and new values, its metadata
 * as JSON and its IP address. Each block appears only when it has content, and a single sentence
 * replaces them when all three are missing. Old and new values pass through toText, which picks a
 * readable form by the value's type and, for numbers, by the field's name.
 */
import type { AuditLog } from '../../../types/audit'
import { DAY_OF_WEEK_LABELS } from '../../../types/scheduledReport'
import { formatSendHour } from '../emailReports/scheduleTexts'
import { formatAuditTime } from './auditTexts'

/**
 * Anchored at the start only, so seconds and a zone may follow. '2024-05-01T08:30:00Z' matches;
 * the bare date '2024-05-01' does not and is shown as stored.
 */
const TIME_PATTERN = /^\d{4}-\d\d-\d\dT\d\d:\d\d/

/** Stored numbers that nobody would read right: a mail's day, and its hour in UTC. */
const NUMBER_TEXTS: Record<string, (value: number) => string | undefined> = {
  // The keys are field names as they stand in the entry's changes. A number without a label gives
  // undefined, and toText then shows the number itself.
  day_of_week: (day) => DAY_OF_WEEK_LABELS[day],
  hour_of_day: (hour) => formatSendHour(hour),
}

/** What an entry changed, and where from. */
export function AuditLogDetails({ entry }: { entry: AuditLog }) {
  // A missing changes object becomes an empty list, so the checks below need only look at the
  // length.
  const changes = Object.entries(entry.changes ?? {})
  // An empty metadata object counts as none; otherwise a heading would stand over a bare {}.
  const hasMetadata = Object.keys(entry.metadata ?? {}).length > 0
  return (
    <div className="flex flex-col gap-3 text-sm">
      {/* A phone's row has room for the age alone. */}
      <p className="font-mono sm:hidden">{formatAuditTime(entry.createdAt)}</p>
      {changes.length > 0 && (
        <section>
          <h4 className="text-label text-muted-foreground uppercase">Changes</h4>
          <ul>
            {changes.map(([field, { old: before, new: after }]) => (
              <li key={field} className="wrap-anywhere">
                {field}: <s className="text-muted-foreground">{toText(field, before)}</s>
                {/* What was deleted has become nothing else. */}
                {after !== undefined && ` → ${toText(field, after)}`}
              </li>
            ))}
          </ul>
        </section>
      )}
      {hasMetadata && (
        <section>
          <h4 className="text-label text-muted-foreground uppercase">Metadata</h4>
          <pre className="font-mono text-xs wrap-anywhere whitespace-pre-wrap">
            {JSON.stringify(entry.metadata, null, 2)}
          </pre>
        </section>
      )}
      {entry.ipAddress && <p className="text-muted-foreground">IP: {entry.ipAddress}</p>}
      {changes.length === 0 && !hasMetadata && !entry.ipAddress && (
        <p className="text-muted-foreground">No details were recorded.</p>
      )}
    </div>
  )
}

/**
 * Always returns a string, whatever was stored. Numbers are handled first, then all else that is
 * not text, and last text, which may be a time.
 */
function toText(field: string, value: unknown): string {
  // A field without an entry in the table keeps its plain number: 5 under another name gives '5'.
  if (typeof value === 'number') return NUMBER_TEXTS[field]?.(value) ?? String(value)
  // JSON.stringify(undefined) yields undefined and not a string, so a missing value is turned into
  // null first and reads 'null'. Thus true gives 'true', and an object gives its JSON.
  if (typeof value !== 'string') return JSON.stringify(value ?? null)
  return TIME_PATTERN.test(value) ? formatAuditTime(value) : value
}
