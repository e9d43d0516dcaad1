import { FileText } from 'lucide-react'
import { nameSitesApart } from '../../utils/siteNames'
import { EmptyState } from '../ui/EmptyState'
import { ReportTimeZone } from '../ui/reportTimeZone'
import { SplitScreen } from '../ui/SplitScreen'
import { useBackToClose } from '../ui/useBackToClose'
import { ReportDetailPane } from './detail/ReportDetailPane'
import { ReportListPanel } from './list/ReportListPanel'
import { SiteReportModal } from './site/SiteReportModal'
import { type ReportsViewProps, useReportsView } from './useReportsView'

/** The reports with which officers close their shifts, for the administrators who answer for them. */
export function ReportsView(props: ReportsViewProps) {
  const { user, organizationName } = props
  const sites = nameSitesApart(props.sites)
  const view = useReportsView({ ...props, sites })
  const { selected } = view
  useBackToClose(selected !== null, () => view.select(null))

  return (
    <>
      <SplitScreen
        hasSelection={selected !== null}
        list={<ReportListPanel view={view} hasSites={sites.length > 0} />}
        details={
          selected ? (
            <ReportTimeZone value={selected.timezone}>
              <ReportDetailPane
                // Its dialogs belong to the one report.
                key={selected.id}
                report={selected}
                user={user}
                tab={view.tab}
                onChangeTab={view.setTab}
                onBack={() => view.select(null)}
                onReplace={view.replaceReport}
              />
            </ReportTimeZone>
          ) : (
            <EmptyState
              variant={view.list.status === 'loaded' && view.foundCount === 0 ? 'quiet' : 'default'}
              icon={FileText}
              title="Select a Report"
              description="Choose a shift report from the list to view full details, export as PDF, or email to stakeholders."
              className="h-full"
            />
          )
        }
      />
      <SiteReportModal
        isOpen={view.isSiteReportOpen}
        onClose={() => view.setIsSiteReportOpen(false)}
        // A contract that has ended still has a last report.
        sites={[...sites, ...view.formerSites]}
        organizationName={organizationName ?? undefined}
        organizationId={user.organizationId}
      />
    </>
  )
}
