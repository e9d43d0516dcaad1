import { useEffect, useMemo, useRef, useState } from 'react'
import { DAY_MS } from '../../../config/constants'
import { createLogger } from '../../../config/logger'
import { useLoad } from '../../../controllers/useLoad'
import { groupMediaByLogId, resolveMediaFromLogs } from '../../../services/media/mediaResolver'
import { generateSiteReportSummary } from '../../../services/siteReportService'
import type { ReportMediaItem } from '../../../types/reportMedia'
import type { SiteFieldEvent, SiteReportSummary } from '../../../types/siteReport'
import { hasFieldMedia, listEvidence } from '../../../utils/reports/fieldEvents'
import { parseDateKey, toLocalDateKey } from '../../../utils/reports/reportDateTime'
import type { SiteReportModalProps } from './SiteReportModal'

const logger = createLogger('SiteReportModal')
const NO_REPORTS =
  'No reports found for the selected site and date range. A night is told under the day on which it began, once it has ended.'
const NO_MEDIA = new Map<string, ReportMediaItem[]>()

interface Answer {
  siteId: string
  range: { from: string; to: string }
  summary?: SiteReportSummary
  error?: string
}

/** What was chosen stays while the screen is there, the days until midnight; each opening begins with the form. */
export function useSiteReport({ isOpen, sites, organizationId }: SiteReportModalProps) {
  const [chosenSiteId, setSiteId] = useState('')
  const siteId = chosenSiteId || sites[0]?.id || ''
  const [range, setRange] = useState(readLastWeek)
  const openedOn = useRef(range.to)
  const [hasGapWarnings, setHasGapWarnings] = useState(true)
  const [openDays, setOpenDays] = useState<string[]>([])
  const [answer, setAnswer] = useState<Answer | null>(null)
  const [isGenerating, setIsGenerating] = useState(false)
  // Another choice made meanwhile must not get this report, nor its client's addresses.
  const isCurrent = answer?.siteId === siteId && answer.range === range
  const { summary = null, error = null } = isCurrent ? answer : {}
  const { mediaByEvent, isLoadingMedia } = useFieldMedia(summary)

  useEffect(() => {
    if (!isOpen) return
    setAnswer(null)
    // A page that has stood open since Friday would leave the weekend out.
    const lastWeek = readLastWeek()
    if (lastWeek.to !== openedOn.current) setRange(lastWeek)
    openedOn.current = lastWeek.to
  }, [isOpen])

  async function generate(clientName?: string) {
    if (!siteId || isGenerating) return
    setIsGenerating(true)
    setAnswer(null)
    // The first site stays the chosen one when another comes before it.
    setSiteId(siteId)
    setAnswer({ siteId, range, ...(await gather(clientName)) })
    setIsGenerating(false)
  }

  async function gather(clientName?: string): Promise<Pick<Answer, 'summary' | 'error'>> {
    if (!range.from || !range.to) return { error: `Choose ${range.from ? 'an end' : 'a start'} date.` }
    try {
      const [start, end] = [parseDateKey(range.from, 'start'), parseDateKey(range.to, 'end')]
      const summary = await generateSiteReportSummary(siteId, start, end, organizationId, clientName)
      return summary ? { summary } : { error: NO_REPORTS }
    } catch (failure) {
      logger.error('Error generating site report:', failure)
      return { error: 'Failed to generate report. Please try again.' }
    }
  }

  const evidence = useMemo(
    () => (summary ? listEvidence(summary.fieldEvents, mediaByEvent) : []),
    [summary, mediaByEvent],
  )
  return {
    siteId,
    setSiteId,
    range,
    setRange,
    showLastDays: (days: number) => setRange({ from: dayBefore(days), to: dayBefore(0) }),
    showThisMonth: () => setRange({ from: `${dayBefore(0).slice(0, 8)}01`, to: dayBefore(0) }),
    hasGapWarnings,
    setHasGapWarnings,
    openDays,
    setOpenDays,
    summary,
    dropSummary: () => setAnswer(null),
    error,
    isGenerating,
    generate,
    mediaByEvent,
    isLoadingMedia,
    evidence,
    timeZone: sites.find(({ id }) => id === siteId)?.timezone || summary?.reports.at(-1)?.timezone || undefined,
  }
}

export type SiteReport = ReturnType<typeof useSiteReport>

function useFieldMedia(summary: SiteReportSummary | null) {
  const media = useLoad(async () => {
    const entries = summary?.fieldEvents.filter(hasFieldMedia).map(toEntry) ?? []
    if (entries.length === 0) return NO_MEDIA
    try {
      return groupMediaByLogId(await resolveMediaFromLogs(entries))
    } catch (error) {
      logger.error('Failed to resolve site report media:', error)
      return NO_MEDIA
    }
  }, [summary])
  return { mediaByEvent: media.data ?? NO_MEDIA, isLoadingMedia: summary !== null && media.status === 'loading' }
}

function toEntry({ id, guardId, type, content, timestamp, metadata }: SiteFieldEvent) {
  return { id, userId: guardId, type, content, timestamp, metadata: metadata ?? undefined }
}

const readLastWeek = () => ({ from: dayBefore(7), to: dayBefore(0) })

/** The date key of the day so many days ago; noon keeps clear of the changes of clocks. */
function dayBefore(days: number): string {
  return toLocalDateKey(new Date().setHours(12) - days * DAY_MS)
}
