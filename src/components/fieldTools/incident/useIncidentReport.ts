import { useState } from 'react'
import { DEFAULT_GEOFENCE_RADIUS_M } from '../../../config/constants'
import { createLogger } from '../../../config/logger'
import { useLoad } from '../../../controllers/useLoad'
import { readRestoredSheet } from '../../../services/evidenceCamera'
import { getBestPosition } from '../../../services/positionService'
import { IncidentCategory, IncidentSeverity } from '../../../types/log'
import type { IncidentSubmission } from '../../../types/patrolEntry'
import type { GeoPoint } from '../../../types/site'
import { verifyOnSite } from '../../../utils/siteVerification'
import { useKeptEntry } from '../useKeptEntry'
import { useDictation } from './useDictation'
import { type IncidentEvidence, useIncidentEvidence } from './useIncidentEvidence'

const logger = createLogger('IncidentModal')

export interface IncidentModalProps {
  isOpen: boolean
  onClose: () => void
  /** Closes the panel itself; rejects, after the officer was told, when the report could not be kept. */
  onSubmit: (incident: IncidentSubmission) => Promise<void>
  /** The owner of the evidence. */
  userId: string
  /** The report is being recorded. */
  isLoading?: boolean
  currentLocation?: GeoPoint | null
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

export function useIncidentReport({ onSubmit, userId, ...place }: Omit<IncidentModalProps, 'isOpen'>) {
  const [restored] = useState(() => readRestoredSheet<IncidentText & { evidence: IncidentEvidence[] }>('incident'))
  const [report, setReport] = useKeptEntry('incident', EMPTY_REPORT, restored ? pickText(restored.content) : undefined)
  const [isSubmitted, setIsSubmitted] = useState(false)
  const items = useIncidentEvidence(userId, restored, () => report)
  const dictation = useDictation((text) =>
    setReport((current) => ({ ...current, description: appendWords(current.description, text) })),
  )
  const position = useIncidentPosition(place)

  const { evidence } = items
  const hasUnsavedIncidentChanges =
    report.description.trim() !== '' || report.actionTaken.trim() !== '' || evidence.length > 0

  async function submit(): Promise<void> {
    setIsSubmitted(true)
    const listPaths = (wanted: IncidentEvidence['type']) =>
      evidence.flatMap(({ type, path }) => (type === wanted && path ? [path] : []))
    const waitingFiles = evidence.flatMap(({ file }) => file ?? [])
    try {
      await onSubmit({
        ...report,
        photos: listPaths('photo'),
        videos: listPaths('video'),
        ...(waitingFiles.length > 0 && { waitingFiles }),
      })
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
    ...position,
    hasUnsavedIncidentChanges,
    isSubmitted,
    submit,
  }
}

/** The patrol's position, or a fix of the panel's own; and how far it lies from the site. */
function useIncidentPosition({
  currentLocation,
  siteLocation,
  siteRadiusMeters,
}: Pick<IncidentModalProps, 'currentLocation' | 'siteLocation' | 'siteRadiusMeters'>) {
  const isKnown = Number.isFinite(currentLocation?.lat)
  const ownFix = useLoad(async (): Promise<GeoPoint | null> => {
    if (isKnown) return null
    try {
      const { latitude: lat, longitude: lng, accuracy, timestamp } = await getBestPosition()
      return { lat, lng, accuracy, timestamp }
    } catch (error) {
      logger.warn('Failed to acquire GPS for incident modal:', error)
      return null
    }
  }, [isKnown])
  const position = isKnown ? currentLocation : ownFix.data
  const verification =
    siteLocation &&
    verifyOnSite(position, {
      location: siteLocation,
      geofenceRadius: siteRadiusMeters ?? DEFAULT_GEOFENCE_RADIUS_M,
    })
  return {
    position,
    isAcquiring: !isKnown && ownFix.status === 'loading',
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
