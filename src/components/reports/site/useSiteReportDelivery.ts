import { useEffect, useState } from 'react'
import { createLogger } from '../../../config/logger'
import { useAction } from '../../../controllers/useAction'
import { useLoad } from '../../../controllers/useLoad'
import { useToast } from '../../../providers/ToastProvider'
import { fetchClientEmailsForSite } from '../../../services/clientService'
import { saveReportFile } from '../../../services/reports/reportDownload'
import { buildSiteReportFile } from '../../../services/sites/siteReportExport'
import type { SiteReportSummary } from '../../../types/siteReport'
import { isNativeApp } from '../../../utils/deviceDetection'
import { toErrorObject } from '../../../utils/failureKind'
import { toLocalDateKey } from '../../../utils/reports/reportDateTime'
import { formatPeriodDay } from '../../../utils/reports/siteReportHtml'
import { printPage } from './printPage'
import { buildMailtoUrl, findInvalidRecipient, splitRecipientList } from './recipients'
import type { SiteReport } from './useSiteReport'

const logger = createLogger('SiteReportModal')
/** Mail servers refuse larger attachments. */
const MAX_ATTACHMENT_BYTES = 15_000_000
const PHONE = '(width <= 40rem)'

/** Takes the shown site report out of the app: on paper, as a file, by mail. */
export function useSiteReportDelivery(report: SiteReport, organizationName: string) {
  const { summary, siteId, isLoadingMedia, timeZone, hasGapWarnings, evidence } = report
  const toast = useToast()
  const panel = useSharePanel(summary, siteId)

  const describe = (of: SiteReportSummary) => ({ summary: of, timeZone, organizationName, hasGapWarnings, evidence })

  function isReady(purpose: string): boolean {
    if (isLoadingMedia) {
      const message = `Wait a moment for photos and videos to finish loading before ${purpose}.`
      toast.error('Media Still Loading', message)
    }
    return !isLoadingMedia
  }

  /** Null after a toast that says what is missing. */
  function readRecipientInput(step: string, purpose: string): string[] | null {
    if (!isReady(step)) return null
    const recipients = splitRecipientList(panel.recipients)
    const invalid = findInvalidRecipient(recipients)
    if (invalid) toast.error('Invalid Email', `"${invalid}" is not a valid email address.`)
    else if (recipients.length === 0) {
      toast.error('Recipient Required', `Enter at least one client email before ${purpose}.`)
    } else return recipients
    return null
  }

  async function printSiteReport(of: SiteReportSummary) {
    // Opened at once: after a wait, browsers take it for a pop-up.
    const printWindow = window.open('', '_blank')
    if (!printWindow) {
      toast.error('Export Failed', 'Please allow pop-ups to print the site report.')
      return
    }
    printWindow.document.body.textContent = 'Preparing the report...'
    // What was only shown has links that end within the hour.
    const page = await buildSiteReportFile(describe(of))
    if (!printWindow.closed) await printPage(printWindow, page)
  }

  async function exportSiteReport() {
    if (!summary || !isReady('exporting')) return
    // The phone shell has no second window: the report would take the app's place.
    await (isNativeApp() || window.matchMedia(PHONE).matches ? saving.run() : printSiteReport(summary))
  }

  const saving = useAction(
    async () => {
      if (!summary) return
      const { mode, locationLabel } = await saveHtml(summary, await buildSiteReportFile(describe(summary)))
      if (mode === 'native') toast.success('Report Saved', `Site report saved to ${locationLabel}.`)
      else toast.success('Report Downloaded', 'Site report downloaded. Open it and print to PDF if needed.')
    },
    { title: 'Export Failed', message: 'Unable to save the site report on this device.' },
  )

  const sharing = useAction(
    async () => {
      const to = summary && readRecipientInput('sharing', 'sending the report')
      if (!to) return
      const htmlContent = await buildSiteReportFile(describe(summary), MAX_ATTACHMENT_BYTES)
      const { sendSiteReportEmail } = await import('../../../services/resendService')
      const { siteName } = summary
      const periodLabel = formatPeriod(summary)
      const subject = buildSiteReportSubject(summary)
      await sendSiteReportEmail({ to, subject, filename: nameFile(summary), htmlContent, siteName, periodLabel })
      toast.success('Report Sent', `Site report emailed to ${to.join(', ')}`)
    },
    { title: 'Share Failed', fallback: 'Unable to send the site report.' },
  )

  const drafting = useAction(
    async () => {
      const to = summary && readRecipientInput('emailing', 'opening an email draft')
      if (!to) return
      const html = await buildSiteReportFile(describe(summary), MAX_ATTACHMENT_BYTES)
      const subject = buildSiteReportSubject(summary)
      const file = new File([html], nameFile(summary), { type: 'text/html' })
      if (await shareFile(file, subject, describeSharedFile(to))) {
        toast.info('Choose Email App', 'Pick your mail app from the share sheet to send the attached report.')
      } else {
        const { locationLabel } = await saveHtml(summary, html)
        window.location.href = buildMailtoUrl(to, subject, describeSavedFile(locationLabel))
        toast.info(
          'Email Draft Ready',
          'Your email app should open with recipients filled in. Attach the saved report file before sending.',
        )
      }
    },
    { title: 'Email Draft Failed', message: 'Unable to prepare the site report email draft on this device.' },
  )

  return {
    ...panel,
    isSaving: saving.isBusy,
    isSharing: sharing.isBusy || drafting.isBusy,
    exportSiteReport,
    shareSiteReportByEmail: sharing.run,
    openSiteReportEmailDraft: drafting.run,
  }
}

export type SiteReportDelivery = ReturnType<typeof useSiteReportDelivery>

/** The panel belongs to one report; the client's addresses fill it unless something was typed. */
function useSharePanel(summary: SiteReportSummary | null, siteId: string) {
  const [isPanelOpen, setIsPanelOpen] = useState(false)
  const [recipients, setRecipients] = useState('')
  const suggestions = useLoad(async () => {
    if (!summary) return []
    return fetchClientEmailsForSite(siteId, summary.clientName, summary.reports.at(-1)?.shiftId).catch((error) => {
      logger.error('Failed to load site report share recipients:', error)
      return []
    })
  }, [summary, siteId])

  useEffect(() => {
    if (summary) return
    setIsPanelOpen(false)
    setRecipients('')
  }, [summary])
  const found = suggestions.data
  useEffect(() => {
    if (found?.length) setRecipients((typed) => (typed.trim() ? typed : found.join(', ')))
  }, [found])

  return {
    isPanelOpen,
    togglePanel: () => setIsPanelOpen(!isPanelOpen),
    recipients,
    setRecipients,
    suggestions: found ?? [],
    isLoadingSuggestions: suggestions.status === 'loading',
  }
}

/** False where files cannot be shared, or no longer: preparing the pictures may have outlasted the press. */
async function shareFile(file: File, title: string, text: string): Promise<boolean> {
  if (!('share' in navigator) || navigator.canShare?.({ files: [file] }) === false) return false
  try {
    await navigator.share({ title, files: [file], text })
    return true
  } catch (error) {
    if (toErrorObject(error).name === 'NotAllowedError') return false
    throw error
  }
}

function saveHtml(summary: SiteReportSummary, content: string) {
  return saveReportFile({ filename: nameFile(summary), mimeType: 'text/html', content, encoding: 'utf8' })
}

function formatPeriod({ startDate, endDate }: SiteReportSummary): string {
  return `${formatPeriodDay(startDate)} - ${formatPeriodDay(endDate)}`
}

function buildSiteReportSubject(summary: SiteReportSummary): string {
  return `Site patrol report: ${summary.siteName} (${formatPeriod(summary)})`
}

/** "SiteReport_North_Gate_2026-03-01_to_2026-03-31.html" */
function nameFile({ siteName, startDate, endDate }: SiteReportSummary): string {
  const name = (siteName || 'Site')
    .trim()
    // biome-ignore lint/suspicious/noControlCharactersInRegex: file systems refuse them.
    .replace(/[\u0000-\u001f"<>:/\\|?*]/g, '')
    .replace(/\s+/g, '_')
  return `SiteReport_${name}_${toLocalDateKey(startDate)}_to_${toLocalDateKey(endDate)}.html`
}

function describeSharedFile(recipients: string[]): string {
  return [
    'Tarvoxen Quarn site patrol report attached.',
    `Suggested recipients: ${recipients.join(', ')}`,
    'Choose your email app from the share sheet to send this report.',
  ].join('\n')
}

function describeSavedFile(locationLabel: string): string {
  return [
    'The requested Tarvoxen Quarn site patrol report is ready to send.',
    '',
    `The report was also saved to ${locationLabel}.`,
    'This email draft cannot attach files automatically on this device.',
    'Attach that saved report file before sending.',
  ].join('\n')
}
