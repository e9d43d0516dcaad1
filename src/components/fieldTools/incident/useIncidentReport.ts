import { useState } from 'react'
import { DEFAULT_GEOFENCE_RADIUS_M } from '../../../config/constants'
import { createLogger } from '../../../config/logger'
import { readRestoredSheet } from '../../../services/media/evidenceCamera'
import { IncidentCategory, IncidentSeverity } from '../../../types/log'
import type { IncidentSubmission } from '../../../types/patrolEntry'
import type { GeoPoint } from '../../../types/site'
import { verifyOnSite } from '../../../utils/siteVerification'
import { useFreshFix } from '../useFreshFix'
import { useKeptEntry } from '../useKeptEntry'
import { useDictation } from './useDictation'
import { type IncidentEvidence, useIncidentEvidence } from './useIncidentEvidence'

const logger = createLogger('IncidentModal')

export interface IncidentModalProps {
  isOpen: boolean
  onClose: () => void
  /** Closes the panel itself; rejects, after the officer was told, when the report could not be kept. */
  onSubmit: (incident: IncidentSubmission, position: GeoPoint | null) => Promise<void>
  /** The owner of the evidence. */
  userId: string
  /** The report is being recorded. */
  isLoading?: boolean
  siteLocation?: { lat: number; lng: number }
  siteRadiusMeters?: number
  siteName?: string
}

type IncidentText = Pick<IncidentSubmission, 'category' | 'severity' | 'description' | 'actionTaken'>

const EMPTY_REPORT: IncidentText = {
  category: IncidentCategory.SECURITY,
  severity: IncidentSeverity.LOW,
  description: '',
  actionTaken: '',
}

export function useIncidentReport({ onSubmit, userId, ...site }: Omit<IncidentModalProps, 'isOpen'>) {
  const [restored] = useState(() => readRestoredSheet<IncidentText & { evidence: IncidentEvidence[] }>('incident'))
  const [report, setReport, forgetSoon] = useKeptEntry(
    'incident',
    EMPTY_REPORT,
    restored ? pickText(restored.content) : undefined,
  )
  const [isSubmitted, setIsSubmitted] = useState(false)
  const items = useIncidentEvidence(userId, restored, () => report)
  const dictation = useDictation((text) =>
    setReport((current) => ({ ...current, description: appendWords(current.description, text) })),
  )
  const place = useIncidentPlace(site)

  const { evidence } = items
  const hasUnsavedIncidentChanges =
    report.description.trim() !== '' || report.actionTaken.trim() !== '' || evidence.length > 0

  async function submit(): Promise<void> {
    setIsSubmitted(true)
    // Words that are still being heard stand on the screen, too.
    const description = appendWords(report.description, dictation.interimText.trim()).trimEnd()
    const given = await items.handOver()
    const listPaths = (wanted: IncidentEvidence['type']) =>
      given.flatMap(({ type, path }) => (type === wanted && path ? [path] : []))
    const waitingFiles = given.flatMap(({ path, file }) => (path ? [] : (file ?? [])))
    try {
      forgetSoon()
      const incident = { ...report, description, photos: listPaths('photo'), videos: listPaths('video') }
      await onSubmit({ ...incident, ...(waitingFiles.length > 0 && { waitingFiles }) }, place.position)
    } catch (error) {
      logger.error('The report was not recorded:', error)
      setIsSubmitted(false)
    }
  }

  return {
    report,
    change: (changes: Partial<IncidentText>) => setReport((current) => ({ ...current, ...changes })),
    items,
    dictation,
    ...place,
    hasUnsavedIncidentChanges,
    isSubmitted,
    submit,
  }
}

/** Where the officer reports from, and how far that lies from the site. */
function useIncidentPlace({
  siteLocation,
  siteRadiusMeters,
}: Pick<IncidentModalProps, 'siteLocation' | 'siteRadiusMeters'>) {
  const { fix: position, isAcquiring } = useFreshFix()
  const verification =
    siteLocation &&
    verifyOnSite(position, {
      location: siteLocation,
      geofenceRadius: siteRadiusMeters ?? DEFAULT_GEOFENCE_RADIUS_M,
    })
  return {
    position,
    isAcquiring,
    /** Metres from the site; null where the fix does not prove it. */
    offSiteDistance: verification?.alertEligible ? verification.distanceMeters : null,
  }
}

function pickText({ category, severity, description, actionTaken }: IncidentText): IncidentText {
  return { category, severity, description, actionTaken }
}

function appendWords(text: string, words: string): string {
  return text && !/\s$/.test(text) ? `${text} ${words}` : text + words
}
