import { CircleAlert, LockKeyhole, Printer } from 'lucide-react'
import { useLayoutEffect, useRef } from 'react'
import { useParams } from 'react-router'
import { MINUTE_MS } from '../../config/constants'
import { useAction } from '../../controllers/useAction'
import { useLoad } from '../../controllers/useLoad'
import { useRenewal } from '../../controllers/useRenewal'
import { useTheme } from '../../providers/ThemeProvider'
import { fetchPublicShiftReport, type PublicShiftReportPayload } from '../../services/reportShareService'
import { classNames } from '../../utils/classNames'
import { loadPictures } from '../../utils/loadPictures'
import { isPassingFailure } from '../../utils/networkErrors'
import { formatReportDate, formatReportDateTime } from '../../utils/reports/reportDateTime'
import { isReviewed } from '../../utils/reports/reportState'
import { PathPreviewMap } from '../maps/PathPreviewMap'
import { Badge } from '../ui/Badge'
import { Button } from '../ui/Button'
import { Card } from '../ui/Card'
import { FailedState } from '../ui/FailedState'
import { LoadingState } from '../ui/LoadingState'
import { ReportTimeZone } from '../ui/reportTimeZone'
import { StateFrame } from '../ui/StateFrame'
import { METRIC_FRAME, MetricCard, MetricRow } from './ShiftMetricsGrid'
import { StyledReportRenderer } from './StyledReportRenderer'

const PATH_COLOR = '#22d3ee'
/** Phones send entries late, and the page may stay open for days. */
const RENEWAL_MS = 15 * MINUTE_MS

/** A shift report for people without an account, by a link that expires. */
export function PublicShiftReportPage() {
  useDeviceTheme()
  return (
    <>
      {/* Whoever has the address reads the report: neither search engines nor other sites may learn it. */}
      <meta name="robots" content="noindex" />
      <meta name="referrer" content="no-referrer" />
      <ReportByLink />
    </>
  )
}

/** Readers have never chosen a theme in the app; those who have get it back when they leave. */
function useDeviceTheme(): void {
  const { theme } = useTheme()
  useLayoutEffect(() => {
    const isDark = window.matchMedia('(prefers-color-scheme: dark)')
    const show = (isShownDark: boolean) => document.documentElement.classList.toggle('dark', isShownDark)
    const follow = () => show(isDark.matches)
    follow()
    isDark.addEventListener('change', follow)
    return () => {
      isDark.removeEventListener('change', follow)
      show(theme === 'dark')
    }
  }, [theme])
}

function ReportByLink() {
  const { token } = useParams()
  const readAt = useRef(0)
  const answer = useLoad(async () => {
    if (!token) throw new Error('Missing report token.')
    readAt.current = Date.now()
    return fetchPublicShiftReport(token)
  }, [token])
  useRenewal(() => Date.now() - readAt.current > RENEWAL_MS && answer.reload(), answer.status === 'loaded')

  if (answer.status === 'loading') {
    return (
      <main className="grid min-h-dvh place-items-center">
        <LoadingState label="Loading shared report…" />
      </main>
    )
  }
  if (answer.status === 'failed' && isPassingFailure(answer.error)) {
    return (
      <main className="grid min-h-dvh place-items-center">
        <FailedState error={answer.error} title="Report Not Loaded" onRetry={answer.reload} />
      </main>
    )
  }
  if (answer.status === 'failed' || !answer.data) {
    return (
      <main className="grid min-h-dvh place-items-center">
        <StateFrame
          tone="destructive"
          icon={CircleAlert}
          title="Report Unavailable"
          description={<span role="alert">{explainFailure(answer.error)}</span>}
        />
      </main>
    )
  }
  return <SharedReport payload={answer.data} />
}

function SharedReport({ payload }: { payload: PublicShiftReportPayload }) {
  const { agency, report, site, pathPoints, media, structuredData, expiresAt } = payload
  const isDone = isReviewed(structuredData, report.wasReviewed)
  const isInReview = report.status === 'INCIDENT_REVIEW' && !isDone
  const status = (
    <Badge variant={isInReview ? 'danger' : 'success'}>
      {isInReview ? 'Incident Review' : isDone ? 'Reviewed' : 'Completed'}
    </Badge>
  )
  const print = useAction(() => loadPictures(document).then(() => window.print()), { title: 'Print Failed' })
  const day = formatReportDate(
    report.shiftStartTime ?? report.date,
    undefined,
    report.shiftStartTime ? site?.timezone : undefined,
  )
  return (
    <main className="mx-auto max-w-4xl space-y-4 px-page pt-[max(1rem,var(--spacing-safe-top))] pb-10 sm:space-y-5 sm:pt-8 print:max-w-none print:p-0">
      <title>{`${report.siteName || 'Shift Report'}, ${day}`}</title>
      <header className="overflow-hidden rounded-2xl border bg-card">
        <div className="flex items-start gap-3 border-b px-4 py-3 sm:px-5 print:border-0">
          <div className="flex min-w-0 flex-1 gap-3 self-center max-sm:flex-col sm:items-center">
            {agency?.logoUrl && (
              <img
                src={agency.logoUrl}
                alt=""
                className="h-11 max-w-36 self-start object-contain dark:rounded-md dark:bg-white dark:p-1"
              />
            )}
            <p className="text-lg/6 font-semibold wrap-anywhere">
              {agency?.name ?? 'Shift Report'}
              {agency?.phone && (
                <span className="block text-sm/6 font-normal text-muted-foreground">{agency.phone}</span>
              )}
            </p>
          </div>
          <Button variant="outline" icon={Printer} isBusy={print.isBusy} onClick={print.run} className="print:hidden">
            Print
          </Button>
          <div className="hidden print:block">{status}</div>
        </div>
        {/* On paper the report's own head follows at once, and tells the same. */}
        <div className="flex flex-wrap items-center justify-between gap-x-4 gap-y-2 px-4 py-3 sm:px-5 print:hidden">
          <div className="min-w-0">
            <h1 className="text-xl font-semibold wrap-anywhere">{report.guardName}</h1>
            <p className="text-sm text-muted-foreground wrap-anywhere">
              {/* A name written from right to left must not turn the date round. */}
              <bdi>{report.siteName || 'Shift Report'}</bdi>
              {report.shiftStartTime && ` • ${day}`}
            </p>
          </div>
          <div className="flex flex-wrap gap-2">
            <Badge variant="info" icon={LockKeyhole}>
              Secure Share
            </Badge>
            {status}
          </div>
        </div>
        <div className={classNames(METRIC_FRAME, 'border-x-0 print:hidden')}>
          <MetricRow isNarrow>
            <MetricCard
              label="Compliance"
              value={typeof report.complianceScore === 'number' ? `${report.complianceScore}%` : 'N/A'}
            />
            <MetricCard label="GPS Pings" value={pathPoints.length} />
            <MetricCard
              label="Expires"
              value={
                expiresAt && (
                  <span className="block font-sans text-xs sm:text-base/7">{formatReportDateTime(expiresAt)}</span>
                )
              }
            />
          </MetricRow>
        </div>
        <p className="px-4 py-2 text-xs text-muted-foreground sm:px-5 print:hidden">
          This secure link displays media, evidence, and route context that are not fully represented in the PDF export.
        </p>
      </header>
      <ReportTimeZone value={site?.timezone}>
        <StyledReportRenderer {...report} markdown={report.summary} media={media} structuredData={structuredData} />
      </ReportTimeZone>
      {(site?.location || pathPoints.length > 0) && (
        <Card
          title="Route Snapshot"
          description="Captured location history for this shift."
          isFlush
          className={classNames('overflow-hidden break-inside-avoid', pathPoints.length === 0 && 'print:hidden')}
        >
          <div className="h-80 md:h-105">
            <PathPreviewMap
              site={site}
              checkpoints={site?.checkpoints}
              guards={[{ id: report.id, path: pathPoints, currentLocation: pathPoints.at(-1), pathColor: PATH_COLOR }]}
              highlightLocation={report.endLocation}
            />
          </div>
        </Card>
      )}
    </main>
  )
}

function explainFailure(error: unknown): string {
  if (error === undefined) return 'This report link is unavailable.'
  return error instanceof Error ? error.message || 'This report link is unavailable.' : 'Failed to load report'
}
