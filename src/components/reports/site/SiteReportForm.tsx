import { FileChartColumn } from 'lucide-react'
import { Button } from '../../ui/Button'
import { DateField } from '../../ui/DateField'
import { Field } from '../../ui/Field'
import { Notice } from '../../ui/Notice'
import { Select } from '../../ui/Select'
import { Toggle } from '../../ui/Toggle'
import type { SiteReportModalProps } from './SiteReportModal'
import type { SiteReport } from './useSiteReport'

export function SiteReportForm({ report, sites }: { report: SiteReport; sites: SiteReportModalProps['sites'] }) {
  const { siteId, range, setRange, hasGapWarnings, isGenerating, error } = report
  return (
    <div className="flex flex-col gap-4">
      <Field label="Select Site">
        <Select
          fullWidth
          placeholder="Select a site..."
          value={siteId}
          options={sites.map(({ id, name }) => ({ value: id, label: name }))}
          onChange={({ target }) => report.setSiteId(target.value)}
        />
      </Field>
      <div className="grid gap-4 sm:grid-cols-2">
        <Field label="Start Date">
          <DateField value={range.from} onChange={(from) => setRange({ ...range, from })} />
        </Field>
        <Field label="End Date">
          <DateField value={range.to} onChange={(to) => setRange({ ...range, to })} />
        </Field>
      </div>
      <div className="flex gap-2 *:flex-1 *:px-1! *:tracking-normal! *:whitespace-nowrap">
        <Button size="sm" onClick={() => report.showLastDays(7)}>
          Last 7 Days
        </Button>
        <Button size="sm" onClick={() => report.showLastDays(30)}>
          Last 30 Days
        </Button>
        <Button size="sm" onClick={report.showThisMonth}>
          This Month
        </Button>
      </div>
      <div className="flex items-center gap-4 rounded-xl border px-4 py-3 text-sm">
        <div className="flex-1">
          <p className="font-semibold">Coverage Gap Warnings</p>
          <p className="text-muted-foreground">
            {hasGapWarnings
              ? 'Include uncovered-time warnings in the generated report and export.'
              : 'Hide uncovered-time warnings for sites that do not require continuous coverage.'}
          </p>
        </div>
        <Toggle checked={hasGapWarnings} onChange={report.setHasGapWarnings} ariaLabel="Toggle coverage gap warnings" />
      </div>
      {error && <Notice tone="destructive">{error}</Notice>}
      <Button
        variant="primary"
        icon={FileChartColumn}
        isBusy={isGenerating}
        disabled={!siteId}
        onClick={() => void report.generate()}
        className="min-h-12"
      >
        {isGenerating ? 'Generating Report...' : 'Generate Site Report'}
      </Button>
    </div>
  )
}
