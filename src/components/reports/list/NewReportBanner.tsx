import { FileCheck2, X } from 'lucide-react'
import type { ShiftReport } from '../../../types/shiftReport'
import { formatReportTime } from '../../../utils/reports/reportDateTime'
import { Button, IconButton } from '../../ui/Button'
import { Notice } from '../../ui/Notice'

interface NewReportBannerProps {
  report: ShiftReport
  onView: () => void
  onDismiss: () => void
}

export function NewReportBanner({ report, onView, onDismiss }: NewReportBannerProps) {
  return (
    <Notice
      tone={report.status === 'INCIDENT_REVIEW' ? 'destructive' : 'primary'}
      icon={FileCheck2}
      title={`New Report: ${report.siteName || 'Unknown Site'}`}
      isUrgent={false}
      action={
        <span className="flex items-center gap-1">
          <Button size="sm" onClick={onView}>
            View
          </Button>
          <IconButton icon={X} label="Close" size="sm" onClick={onDismiss} />
        </span>
      }
      className="m-3"
    >
      {report.guardName} • {formatReportTime(report.createdAt ?? Date.now())}
    </Notice>
  )
}
