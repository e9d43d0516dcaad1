import { useState } from 'react'
import { useAction } from '../../../controllers/useAction'
import { useToast } from '../../../providers/ToastProvider'
import { saveReport } from '../../../services/reports/reportFiles'
import type { ReportHtmlInput } from '../../../services/reports/reportHtmlExport'
import { generateShiftReport } from '../../../services/reports/shiftReportWriter'
import type { LogEntry, LogEntryType } from '../../../types/log'
import { selectDocumentText } from '../../../utils/reports/documentText'
import { appendStructuredSectionsToMarkdown } from '../../../utils/reports/reportText'
import { isForReaders } from '../../../utils/reports/shiftFacts'
import { announceSavedReport } from '../announceSavedReport'
import type { ShiftDetailProps } from './ShiftDetail'
import type { ShiftFacts } from './useShiftFigures'

/** Sends or saves the shown shift, with the text of its report. */
export function useShiftDelivery(props: ShiftDetailProps, facts: ShiftFacts) {
  const { guard, shiftId, siteId = '', siteName, siteAddress, clientName, recipient } = props
  const { logs, checkpoints, pings, start, end, figures, timeZone } = facts
  // Entries that could not be read, or were cleaned up, prove no quiet night.
  const structuredData = logs.some(({ type }) => type !== 'CHAT') ? facts.structuredData : undefined
  const toast = useToast()
  const [isEmailOpen, setIsEmailOpen] = useState(false)

  const writeText = async (id: string) =>
    props.summary ?? generateShiftReport(logs, guard.name, guard.id, id, siteId, checkpoints, pings, start, end)

  function describe(summary: string) {
    return {
      guardName: guard.name,
      siteName,
      siteAddress,
      clientName,
      date: start,
      shiftStartTime: start,
      shiftEndTime: end,
      durationHours: Number(facts.hours),
      complianceScore: figures.complianceScore,
      verificationConfidence: figures.verification.finalScore,
      vcTier: figures.verification.tier,
      status: figures.incidents.length > 0 ? 'INCIDENT_REVIEW' : 'COMPLETED',
      summary,
      timezone: timeZone,
      correctedAt: props.correctedAt,
      originalShiftStartTime: props.originalShiftStartTime,
      originalShiftEndTime: props.originalShiftEndTime,
    } as const satisfies Partial<ReportHtmlInput>
  }

  async function emailReport() {
    const id = shiftId ?? `shift-${Date.now()}`
    const { sendReportEmail } = await import('../../../services/resendService')
    const ownText = selectDocumentText(await writeText(id), structuredData !== undefined, false)
    const text = appendStructuredSectionsToMarkdown(ownText, structuredData, timeZone)
    await sendReportEmail(text, guard.name, shiftId ?? 'N/A', recipient, { id, ...describe(text) })
    toast.success('Report Sent', `Report emailed to ${recipient}`)
    setIsEmailOpen(false)
  }

  async function downloadReport() {
    const id = shiftId ?? `shift-${Date.now()}`
    const saved = await saveReport({
      reportId: shiftId,
      prefix: 'ShiftReport',
      guardName: guard.name,
      // The name's day is that of UTC, where an evening's watch begins on the next one.
      date: new Date(start).setHours(12),
      describe: async () => ({
        ...describe(await writeText(id)),
        reportId: id,
        structuredData,
        eventSummary: countEvents(logs.filter(isForReaders), facts.structuredData.imageCount),
        media: facts.media,
      }),
    })
    announceSavedReport(toast, saved)
  }

  return {
    email: {
      ...useAction(emailReport, {
        title: 'Email Failed',
        message: 'Failed to send email. Please check the address and try again.',
      }),
      isOpen: isEmailOpen,
      toggle: () => setIsEmailOpen(!isEmailOpen),
    },
    download: useAction(downloadReport, { title: 'Export Failed', message: 'Could not generate PDF.' }),
  }
}

const COUNTED_EVENTS: [label: string, type: LogEntryType][] = [
  ['Checkpoint Scans', 'SCAN'],
  ['Incidents', 'INCIDENT'],
  ['Observations', 'OBSERVATION'],
  ['Photos', 'IMAGE'],
  ['AI Interactions', 'CHAT'],
  ['System Events', 'SYSTEM'],
]

function countEvents(logs: LogEntry[], photoCount: number) {
  return COUNTED_EVENTS.map(([label, type]) => ({
    label,
    count: type === 'IMAGE' ? photoCount : logs.filter((entry) => entry.type === type).length,
  })).filter(({ count }) => count > 0)
}
