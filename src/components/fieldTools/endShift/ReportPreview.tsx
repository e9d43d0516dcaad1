import { splitBoldRuns } from '../../../utils/reports/reportParser'
import { LoadingState } from '../../ui/LoadingState'

const HEADINGS = [
  { mark: '# ', look: 'text-lg font-semibold' },
  { mark: '## ', look: 'pt-3 text-base font-semibold text-primary' },
  { mark: '### ', look: 'pt-1 text-sm font-semibold' },
]

/** The report's text while it can still be read before the shift ends. */
export function ReportPreview({ text }: { text: string | null }) {
  if (text === null) return <LoadingState label="Generating report..." />
  return (
    <div className="space-y-1.5 rounded-2xl border bg-card p-4 text-sm leading-relaxed wrap-anywhere">
      {text.split('\n').map((line, index) => (
        // biome-ignore lint/suspicious/noArrayIndexKey: lines repeat, and never move.
        <ReportLine key={index} line={line} />
      ))}
    </div>
  )
}

function ReportLine({ line }: { line: string }) {
  const heading = HEADINGS.find(({ mark }) => line.startsWith(mark))
  if (heading) return <p className={heading.look}>{line.slice(heading.mark.length)}</p>
  const [, item] = /^\s*-\s+(.*)$/.exec(line) ?? []
  if (item === undefined) return <p>{readPlain(line)}</p>
  return (
    <p className="flex gap-2">
      <span aria-hidden className="text-primary">
        –
      </span>
      <span className="min-w-0">{readPlain(item)}</span>
    </p>
  )
}

function readPlain(line: string): string {
  return splitBoldRuns(line)
    .map(({ text }) => text)
    .join('')
}
