import { classNames } from '../../utils/classNames'

const LOOKS = {
  CRITICAL: { dot: 'bg-destructive', text: 'text-destructive', word: 'Critical' },
  HIGH: { dot: 'bg-orange', text: 'text-orange', word: 'High' },
  MEDIUM: { dot: 'bg-warning', text: 'text-warning', word: 'Medium' },
  LOW: { dot: 'bg-muted-foreground', text: 'text-muted-foreground', word: 'Low' },
}
type Severity = keyof typeof LOOKS

interface SeverityMarkProps {
  severity: Severity | Lowercase<Severity>
  /** Another word than the severity's own: "Suspended". */
  word?: string
  className?: string
}

/** How grave something is: a coloured dot with its word. */
export function SeverityMark({ severity, word, className }: SeverityMarkProps) {
  const look = LOOKS[severity.toUpperCase() as Severity] ?? LOOKS.LOW
  return (
    <span
      className={classNames(
        'inline-flex items-center gap-2 text-sm font-medium whitespace-nowrap',
        look.text,
        className,
      )}
    >
      <span aria-hidden className={classNames('size-2 shrink-0 rounded-full', look.dot)} />
      {word ?? look.word}
    </span>
  )
}
