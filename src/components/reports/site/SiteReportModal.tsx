import type { ListedSite } from '../../../types/site'
import { ReportTimeZone } from '../../ui/reportTimeZone'
import { Sheet } from '../../ui/Sheet'
import { SiteReportContent } from './SiteReportContent'
import { SiteReportForm } from './SiteReportForm'
import { useSiteReport } from './useSiteReport'
import { useSiteReportDelivery } from './useSiteReportDelivery'

export interface SiteReportModalProps {
  isOpen: boolean
  onClose: () => void
  sites: Pick<ListedSite, 'id' | 'name' | 'timezone'>[]
  organizationName?: string
  organizationId?: string
}

/** All that happened at one site during a range of days, to read and to hand to its client. */
export function SiteReportModal(props: SiteReportModalProps) {
  const { isOpen, onClose, sites, organizationName = 'Security Operations' } = props
  const report = useSiteReport(props)
  const delivery = useSiteReportDelivery(report, organizationName)
  return (
    <Sheet
      isOpen={isOpen}
      onClose={onClose}
      centredFrom="sm"
      title="Aggregate Patrol Data"
      description={`Site Report • ${organizationName}`}
      className={report.summary ? 'max-w-4xl! sm:max-h-[90dvh]!' : 'sm:max-h-[90dvh]!'}
    >
      <ReportTimeZone value={report.timeZone}>
        {report.summary ? (
          <SiteReportContent report={report} summary={report.summary} delivery={delivery} />
        ) : (
          <SiteReportForm report={report} sites={sites} />
        )}
      </ReportTimeZone>
    </Sheet>
  )
}
