import { useState } from 'react'
import { createLogger } from '../../../config/logger'
import { useAction } from '../../../controllers/useAction'
import { useLoad } from '../../../controllers/useLoad'
import { useToast } from '../../../providers/ToastProvider'
import { fetchClientEmailsForSite } from '../../../services/clientService'
import {
  createReportShareLink,
  isReportShared,
  type ReportShareLink,
  stopSharingReport,
} from '../../../services/reportShareService'
import { describeStoredReport, saveReport } from '../../../services/reports/reportFiles'
import type { ShiftReport } from '../../../types/shiftReport'
import type { StructuredReportData } from '../../../types/structuredReport'
import { copyText } from '../../../utils/copyText'
import { tellColleagueIncidents } from '../../../utils/reports/compliance'
import { PENDING_FILES } from '../../../utils/reports/incidentMedia'
import { tellLaterNotes } from '../../../utils/reports/laterNotes'
import { formatReportDateTime } from '../../../utils/reports/reportDateTime'
import { tellLateRounds } from '../../../utils/reports/reportLines'
import { describeLateEntries, LATE_ENTRIES_TITLE } from '../../../utils/reports/reportState'
import { announceSavedReport } from '../announceSavedReport'
import type { ReportDetails } from './useReportDetails'

const logger = createLogger('ReportsView')

/** The ways in which a report leaves the app: as a file, by mail, by link. */
export function useReportDelivery(report: ShiftReport, details: ReportDetails, timeZone: string | undefined) {
  const { id, siteId, shiftId, clientName, guardName } = report
  const toast = useToast()
  const [isEmailOpen, setIsEmailOpen] = useState(false)
  const [recipient, setRecipient] = useState('')
  const [uncopiedLink, setUncopiedLink] = useState<ReportShareLink | null>(null)
  const sharing = useLoad(() => isReportShared(id), [id])
  const contacts = useLoad(
    () =>
      fetchClientEmailsForSite(siteId, clientName, shiftId).catch((error) => {
        logger.error('Failed to load site client emails:', error)
        return []
      }),
    [siteId, clientName, shiftId],
  )

  function closeEmail() {
    setIsEmailOpen(false)
    setRecipient('')
  }

  async function downloadShiftReportFile() {
    const { structuredData, media } = details
    const describe = () => ({ ...describeStoredReport(report), timezone: timeZone, structuredData, media })
    const saved = await saveReport({ reportId: id, prefix: 'ShiftReport', guardName, date: report.date, describe })
    announceSavedReport(toast, saved)
    // Where pictures don't fit into it, the file carries a link.
    void sharing.reload()
  }

  async function emailShiftReport() {
    const { sendReportEmail } = await import('../../../services/resendService')
    const address = recipient.trim()
    const lateEntries = describeLateEntries(details.structuredData?.lateEntries, timeZone).map((line) => `- ${line}`)
    // First, since the text may still say that nothing happened.
    const addition = lateEntries.length > 0 ? [`## ${LATE_ENTRIES_TITLE}`, ...lateEntries, '', ''].join('\n') : ''
    const lateness = details.structuredData && tellLateRounds(details.structuredData)
    const notes = tellLaterNotes(report.summary, details.structuredData?.incidents)
    const others = tellColleagueIncidents(details.structuredData?.colleagueIncidentCount)
    const text = [
      report.summary.includes(others) ? '' : others,
      addition + report.summary,
      notes,
      lateness,
      describeFiles(details.structuredData),
    ]
      .filter(Boolean)
      .join('\n\n')
    await sendReportEmail(text, guardName, id, address, describeForMail(report))
    toast.success('Report Sent', `Report emailed to ${address}`)
    closeEmail()
  }

  async function copyReportShareLink() {
    const link = await createReportShareLink(id)
    void sharing.reload()
    try {
      await copyText(link.shareUrl)
    } catch {
      setUncopiedLink(link)
      return
    }
    const expiry = formatReportDateTime(link.expiresAt)
    toast.success('Secure Link Copied', `Shared report link copied. Expires ${expiry}.`)
  }

  async function stopSharing() {
    await stopSharingReport(id)
    sharing.updateData(() => false)
    toast.success('Sharing Stopped', 'No link to this report opens any more.')
  }

  return {
    download: useAction(downloadShiftReportFile, { title: 'Download Failed' }),
    share: {
      ...useAction(copyReportShareLink, { title: 'Share Link Failed' }),
      uncopiedLink,
      closeLink: () => setUncopiedLink(null),
      isShared: sharing.data === true,
      stop: stopSharing,
    },
    email: {
      ...useAction(emailShiftReport, { title: 'Email Failed' }),
      isOpen: isEmailOpen,
      toggle: () => (isEmailOpen ? closeEmail() : setIsEmailOpen(true)),
      close: closeEmail,
      recipient,
      setRecipient,
      contacts: contacts.data ?? [],
      isLoadingContacts: contacts.status === 'loading',
    },
  }
}

/** A mail shows none of them. */
function describeFiles({ imageCount, isUploadPending }: Partial<StructuredReportData> = {}): string {
  const count = imageCount ? `**Photos and videos:** ${imageCount}. Ask for the report's link to see them.` : ''
  return [count, isUploadPending && PENDING_FILES].filter(Boolean).join(' ')
}

/** The backend takes the sender's right to write to strangers from the report's id. */
function describeForMail(report: ShiftReport): Partial<ShiftReport> {
  const { id, guardName, date, summary, status, complianceScore, durationHours } = report
  const { siteName, siteAddress, clientName, shiftStartTime, shiftEndTime, verificationConfidence, vcTier } = report
  const { timezone, correctedAt, originalShiftStartTime, originalShiftEndTime } = report
  return {
    id,
    guardName: guardName || 'Unknown Officer',
    date: date ?? Date.now(),
    summary: summary || '',
    status: status || 'COMPLETED',
    complianceScore,
    durationHours: durationHours ?? 0,
    siteName,
    siteAddress,
    clientName,
    shiftStartTime,
    shiftEndTime,
    verificationConfidence,
    vcTier,
    timezone,
    correctedAt,
    originalShiftStartTime,
    originalShiftEndTime,
  }
}
