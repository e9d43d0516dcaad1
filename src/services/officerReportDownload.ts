import { createLogger } from '../config/logger'
import type { ShiftReport } from '../types/shiftReport'
import { invokeFunction } from './backend/functionCalls'
import { buildReportFileName, type SavedReportFile, saveReportFile } from './reportDownload'

const logger = createLogger('MyReportsView')

const PREFIX = 'MyReport'

/** Saves one of the officer's own reports as the backend's PDF or, where there is none, as a page to print. */
export async function saveOwnReport(report: ShiftReport): Promise<{ kind: 'pdf' | 'html'; file: SavedReportFile }> {
  const nameFile = (extension: string) => buildReportFileName(PREFIX, report.guardName, report.date, extension)
  try {
    const content = await invokeFunction<Blob>('generate-report-pdf', { reportId: report.id })
    const file = await saveReportFile({ filename: nameFile('pdf'), mimeType: 'application/pdf', content })
    return { kind: 'pdf', file }
  } catch (error) {
    logger.warn('PDF generation failed, falling back to HTML export:', error)
  }
  const { generateReportHtml } = await import('./reportHtmlExport')
  const { guardName, siteName, siteAddress, clientName, date, shiftStartTime, shiftEndTime, durationHours } = report
  const { complianceScore, verificationConfidence, vcTier, status, summary, id: reportId } = report
  const content = await generateReportHtml({
    guardName,
    siteName,
    siteAddress,
    clientName,
    date,
    shiftStartTime,
    shiftEndTime,
    durationHours,
    complianceScore,
    verificationConfidence,
    vcTier,
    status,
    summary,
    reportId,
  })
  const page = { filename: nameFile('html'), mimeType: 'text/html', content, encoding: 'utf8' } as const
  return { kind: 'html', file: await saveReportFile(page) }
}
