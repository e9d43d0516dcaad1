import { useEffect, useEffectEvent, useState } from 'react'
import { HOUR_MS } from '../../config/constants'
import { createLogger } from '../../config/logger'
import { useToast } from '../../providers/ToastProvider'
import { UNHEARD_CALL_EVENT } from '../../services/adminAlertService'
import { tellUnsentCall } from '../../services/device/unsentCallNotice'
import { sendLocalNotification } from '../../services/localNotificationService'
import type { MediaFile } from '../../services/media/waitingMediaStore'
import { holdLog } from '../../services/offlineLogService'
import { recordByQueue, recordEntry } from '../../services/patrolEntryService'
import { findPlaceSoon } from '../../services/positionService'
import { GuardStatus } from '../../types/guard'
import { IncidentSeverity, LogAudience, type LogEntry, LogEntryType } from '../../types/log'
import type { EntryFate, IncidentSubmission } from '../../types/patrolEntry'
import { ShiftEventType } from '../../types/shift'
import type { GeoPoint } from '../../types/site'
import { isMediaUrl } from '../../utils/storedPictures'
import { wait } from '../../utils/wait'
import { alertOffSite } from './alertOffSite'
import { describePlace } from './describePlace'
import type { PatrolWork } from './patrolWork'
import { askForComment, createEntry, useEntryRecorder } from './useEntryRecorder'

const logger = createLogger('GuardView')

/** Long enough for the form to show that it is done. */
const CLOSING_DELAY_MS = 800
const URGENT_SEVERITIES: IncidentSeverity[] = [IncidentSeverity.HIGH, IncidentSeverity.CRITICAL]

export function useIncidentAction(work: PatrolWork) {
  const { user, site, sheets, setStatus } = work
  const toast = useToast()
  const { patrol, keep, recordChat } = useEntryRecorder(work)
  const [isIncidentLoading, setIsIncidentLoading] = useState(false)

  const tellUnheard = useEffectEvent(() => {
    const [title, text] = [
      'Nobody Could Be Told',
      'No administrator can be reached. Call emergency services or your office.',
    ]
    // Whoever needs help does not look at the phone all the time.
    toast.addToast({ type: 'error', title, message: text, duration: HOUR_MS })
    void sendLocalNotification(title, text)
  })
  useEffect(() => {
    const tell = () => tellUnheard()
    window.addEventListener(UNHEARD_CALL_EVENT, tell)
    return () => window.removeEventListener(UNHEARD_CALL_EVENT, tell)
  }, [])

  /**
   * Resolves to where the incident went. Rejects, after the officer was told, when it could be kept nowhere; the form then
   * stays open.
   */
  async function handleIncidentSubmit(
    { waitingFiles = [], ...incident }: IncidentSubmission,
    position: GeoPoint | null = null,
  ): Promise<EntryFate> {
    const { photos, videos } = incident
    setIsIncidentLoading(true)
    setStatus(GuardStatus.INCIDENT)
    const storedPaths = [...photos, ...videos].filter((path) => !isMediaUrl(path))
    if (storedPaths.length > 0) void prefetchEvidence(storedPaths)
    const entry = describeIncident(incident, position, waitingFiles.length > 0)
    const waitingPhotos = waitingFiles.filter((file) => typeof file === 'string')
    const shown = { ...entry, metadata: { ...entry.metadata, photos: [...photos, ...waitingPhotos] } }
    try {
      const fate = await keep(shown, () => store(entry, incident, waitingFiles))
      void comment(incident)
      void (position ? Promise.resolve(position) : findPlaceSoon()).then(
        (place) => alertOffSite('INCIDENT', work, patrol, place, { ...incident, source: 'incident_report' }),
        (error) => logger.warn('Nobody knows where the incident was reported:', error),
      )
      if (fate === 'stored') {
        // The form says so for a moment.
        setIsIncidentLoading(false)
        await wait(CLOSING_DELAY_MS)
      } else if (incident.severity === IncidentSeverity.CRITICAL) {
        void tellUnsentCall()
      }
      sheets.setShowIncidentModal(false)
      return fate
    } finally {
      setIsIncidentLoading(false)
    }
  }

  function describeIncident(incident: IncidentSubmission, position: GeoPoint | null, isUploadPending: boolean) {
    const draft = createEntry(LogEntryType.INCIDENT, `[${incident.category}] ${incident.description}`)
    return {
      ...draft,
      location: position ?? undefined,
      audience: LogAudience.BOTH,
      metadata: {
        incidentId: draft.id,
        ...incident,
        guardName: user.name,
        siteName: site.name,
        ...describePlace(position, site),
        ...(isUploadPending && { isUploadPending }),
      },
    }
  }

  async function store(
    entry: LogEntry,
    { category, severity, photos, videos }: IncidentSubmission,
    waitingFiles: MediaFile[],
  ): Promise<EntryFate> {
    const { id, timestamp } = entry
    const { userId, siteId, shiftId } = patrol
    const hasFiles = waitingFiles.length > 0
    const isUrgent = URGENT_SEVERITIES.includes(severity)
    let told = entry
    // They are megabytes, and the app may end while they are written: the words are on disk first.
    const release = hasFiles && holdLog({ ...entry, metadata: { ...entry.metadata, userId, siteId, shiftId } })
    try {
      if (hasFiles) {
        const { keepOnDevice } = await import('../../services/patrolMediaService')
        const media = { id, timestamp, userId, folder: '', bucket: 'incidents', files: waitingFiles } as const
        await keepOnDevice(media).catch((error) => {
          if (!isUrgent) throw error
          // Help must not wait until a full phone has room for pictures.
          toast.error(
            'Photos Not Saved',
            'Your report goes without them. Free some space, then add them by a new photo.',
          )
          told = { ...entry, metadata: { ...entry.metadata, isUploadPending: undefined } }
        })
      }
      const place = describePlace(entry.location ?? null, site)
      const event = {
        type: ShiftEventType.INCIDENT,
        content: entry.content,
        metadata: { category, severity, guardName: user.name, photos, videos, ...place },
      }
      const record = isUrgent ? recordByQueue : recordEntry
      return await record(patrol, told, event)
    } finally {
      if (release) release()
    }
  }

  async function comment({ category, severity, description }: IncidentSubmission): Promise<void> {
    const question = `[SYSTEM EVENT: INCIDENT REPORT] Officer: ${user.name} Category: ${category} Severity: ${severity} Details: "${description}"`
    try {
      const answer = await askForComment(work.askPatrolAgent, question)
      if (answer) await recordChat(`AI: ${answer}`)
    } catch (error) {
      logger.error('The assistant did not comment on an incident:', error)
    }
  }

  return { handleIncidentSubmit, isIncidentLoading }
}

async function prefetchEvidence(paths: string[]): Promise<void> {
  try {
    const { prefetchSecureImages } = await import('../../services/media/secureImageUrls')
    prefetchSecureImages('incidents', paths)
  } catch (error) {
    logger.warn('The timeline will load the evidence itself:', error)
  }
}
