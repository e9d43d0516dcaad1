import { ArrowLeft, Download, Share2 } from 'lucide-react'
import { useState } from 'react'
import type { ReportMediaItem } from '../../../types/reportMedia'
import type { SiteReportSummary } from '../../../types/siteReport'
import { formatScore } from '../../../utils/reports/compliance'
import { formatReportDate, formatReportDay, toLocalDateKey } from '../../../utils/reports/reportDateTime'
import { Button } from '../../ui/Button'
import { Metric, MetricStrip } from '../../ui/MetricStrip'
import { Notice } from '../../ui/Notice'
import { ReportDay } from '../../ui/reportTimeZone'
import { Toggle } from '../../ui/Toggle'
import { LightboxModal } from '../ReportMediaViewer'
import { SiteCoverage } from './SiteCoverage'
import { SiteDayCard } from './SiteDayCard'
import { SiteOfficerTables } from './SiteOfficerTables'
import { SiteReportSharePanel } from './SiteReportSharePanel'
import type { SiteReport } from './useSiteReport'
import type { SiteReportDelivery } from './useSiteReportDelivery'

interface SiteReportContentProps {
  report: SiteReport
  summary: SiteReportSummary
  delivery: SiteReportDelivery
}

export interface OpenedMedia {
  items: ReportMediaItem[]
  index: number
}

export function SiteReportContent({ report, summary, delivery }: SiteReportContentProps) {
  const { hasGapWarnings, isLoadingMedia, openDays, setOpenDays } = report
  const { isSaving, isSharing } = delivery
  const [opened, setOpened] = useState<OpenedMedia | null>(null)
  const compliance = summary.averageComplianceScore

  return (
    <div className="flex flex-col gap-5 text-sm">
      <div>
        <h3 className="text-lg font-bold tracking-tight">{summary.siteName}</h3>
        {summary.siteAddress && <p className="text-muted-foreground">{summary.siteAddress}</p>}
        {summary.clientName && <p className="text-muted-foreground">Client: {summary.clientName}</p>}
      </div>
      {summary.otherClients.length > 0 && (
        <Notice>
          <p>
            On some of these days the site was guarded for {summary.otherClients.join(' and ')}. Those shifts have a
            report of their own.
          </p>
          <div className="mt-2 flex flex-wrap gap-2">
            {summary.otherClients.map((client) => (
              <Button key={client} size="sm" onClick={() => void report.generate(client)}>
                Report for {client}
              </Button>
            ))}
          </div>
        </Notice>
      )}
      <div className="flex flex-wrap gap-2">
        <Button variant="ghost" icon={ArrowLeft} onClick={report.dropSummary} className="-ml-4 max-sm:mr-[50%]">
          Back
        </Button>
        <Button
          icon={Share2}
          isBusy={isSharing}
          disabled={isLoadingMedia || isSaving}
          aria-expanded={delivery.isPanelOpen}
          onClick={delivery.togglePanel}
          className="max-sm:flex-1 sm:ml-auto"
        >
          {isSharing ? 'Preparing Share...' : 'Share'}
        </Button>
        <Button
          variant="primary"
          icon={Download}
          isBusy={isSaving || isLoadingMedia}
          disabled={isSharing}
          onClick={() => void delivery.exportSiteReport()}
          className="max-sm:flex-1"
        >
          {isSaving ? 'Saving Report...' : isLoadingMedia ? 'Preparing Media...' : 'Export PDF'}
        </Button>
      </div>
      {delivery.isPanelOpen && <SiteReportSharePanel delivery={delivery} isLoadingMedia={isLoadingMedia} />}
      <div className="flex flex-wrap items-center gap-x-4 gap-y-2">
        <p className="font-mono font-semibold">
          {formatReportDate(toLocalDateKey(summary.startDate))} — {formatReportDate(toLocalDateKey(summary.endDate))}
        </p>
        <div className="ml-auto flex items-center gap-3 max-sm:ml-0">
          <p>
            Coverage Gap Warnings{' '}
            <span className="block text-xs text-muted-foreground">
              {hasGapWarnings ? 'Shown in this report' : 'Hidden in this report'}
            </span>
          </p>
          <Toggle
            size="sm"
            checked={hasGapWarnings}
            onChange={report.setHasGapWarnings}
            ariaLabel="Toggle coverage gap warnings in this report"
          />
        </div>
      </div>
      <MetricStrip>
        <Metric label="Shifts" value={summary.totalShifts} />
        <Metric label="Hours" value={summary.totalHours} />
        <Metric
          label="Compliance"
          value={<span className={complianceText(compliance)}>{formatScore(compliance)}</span>}
        />
        <Metric
          label="Incidents"
          value={<span className={summary.totalIncidents > 0 ? 'text-destructive' : ''}>{summary.totalIncidents}</span>}
        />
      </MetricStrip>
      {summary.fieldEvents.length > 0 && (
        <section>
          <h3 className="mb-2 flex justify-between font-semibold">
            Field Activity
            <span className="font-normal text-muted-foreground">{summary.fieldEvents.length} total</span>
          </h3>
          <MetricStrip>
            <Metric label="Scans" value={summary.totalScans} />
            <Metric label="Observations" value={summary.totalObservations} />
            <Metric label="Photos" value={summary.totalImages} />
            {summary.totalAlerts > 0 && (
              <Metric label="Alerts" value={<span className="text-warning">{summary.totalAlerts}</span>} />
            )}
          </MetricStrip>
        </section>
      )}
      <SiteOfficerTables summary={summary} />
      <SiteCoverage coverage={summary.coverageAnalysis} hasGapWarnings={hasGapWarnings} />
      {summary.incompleteShiftWarnings.length > 0 && (
        <section>
          <h3 className="mb-2 font-semibold">Warnings ({summary.incompleteShiftWarnings.length})</h3>
          <ul className="list-inside list-disc space-y-1 rounded-xl border border-warning/25 bg-warning/10 px-4 py-3">
            {summary.incompleteShiftWarnings.map((warning) => (
              <li key={warning}>{warning}</li>
            ))}
          </ul>
        </section>
      )}
      <section>
        <h3 className="mb-2 font-semibold">Daily Breakdown</h3>
        <div className="divide-y rounded-xl border bg-card">
          {summary.dailyBreakdown.map((day) => (
            <ReportDay key={day.date} value={formatReportDay(day.date)}>
              <SiteDayCard
                day={day}
                reports={summary.reports}
                hasGapWarnings={hasGapWarnings}
                mediaByEvent={report.mediaByEvent}
                isOpen={openDays.includes(day.date)}
                onToggle={(isOpen) =>
                  setOpenDays(isOpen ? [...openDays, day.date] : openDays.filter((date) => date !== day.date))
                }
                onOpenMedia={setOpened}
              />
            </ReportDay>
          ))}
        </div>
      </section>
      <LightboxModal
        media={opened?.items}
        selectedIndex={opened?.index ?? null}
        onClose={() => setOpened(null)}
        onNavigate={(index) => opened && setOpened({ ...opened, index })}
      />
    </div>
  )
}

function complianceText(score: number | null): string {
  if (score === null) return ''
  if (score >= 90) return 'text-success'
  return score >= 70 ? 'text-warning' : 'text-destructive'
}
