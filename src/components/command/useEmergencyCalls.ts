import { useEffect, useEffectEvent, useRef } from 'react'
import { HOUR_MS } from '../../config/constants'
import { createLogger } from '../../config/logger'
import { useEmergencyAudio } from '../../controllers/useEmergencyAudio'
import { useToast } from '../../providers/ToastProvider'
import { answerAdminAlert, receiveAdminAlerts } from '../../services/alerts/adminAlertInbox'
import { readStoredAlerts } from '../../services/alerts/adminAlertList'
import { stayAwake } from '../../services/device/stayAwake'
import { type AdminAlert, AdminAlertType } from '../../types/alert'
import type { User } from '../../types/user'
import { isActiveEmergency, listPopUps, readArrival, readSender } from '../../utils/adminAlerts'
import { readTime } from '../../utils/clock'
import { formatMoment } from '../../utils/timeOfDay'
import { useAgencyAlerts } from './useAgencyAlerts'

const logger = createLogger('AdminDashboard')

/** Whoever was out of the room for the first siren hears the next. */
const SIREN_INTERVAL_MS = 15_000
const MOST_EARLIER_ANSWERS = 3
/** As long as somebody may patrol. */
const WATCH_MS = 12 * HOUR_MS

/** Whoever patrols and has called for help may be hiding. Where nobody is left to answer, the call stays open for days. */
const isCalling = (userId: string) =>
  readStoredAlerts().some(
    (alert) => isActiveEmergency(alert) && alert.officer_id === userId && readArrival(alert) > readTime() - HOUR_MS,
  )

/** Receives the agency's alerts, and sounds the siren for open calls for help until one administrator answers. */
export function useEmergencyCalls(
  user: Pick<User, 'id' | 'organizationId'>,
  isOnPatrol: boolean,
  /** Whether the patrol's screen is open: the office's have cards of their own. */
  isInField: boolean,
) {
  const toast = useToast()
  const { playSiren, stopSiren, isMuted } = useEmergencyAudio()
  const heard = useRef<AdminAlert[]>([])
  const answerNote = useRef<{ id: string; lines: { at: number; text: string }[] }>({ id: '', lines: [] })
  const answeredHere = useRef(new Set<string>())
  const waitingNote = useRef({ id: '', message: '' })
  const { alerts, reload } = useAgencyAlerts({ user, isOnPatrol, onNews: hearNews })

  /** It stays a while for whoever was away from the desk: a call's own card goes with its answer. One note holds them all. */
  function tellAnswer(colleague: string, time: string, details: string) {
    const { id, lines } = answerNote.current
    const at = readTime()
    const isOpen = toast.toasts.some((note) => note.id === id)
    const earlier = isOpen ? lines.filter((line) => line.at > at - HOUR_MS) : []
    toast.removeToast(id)
    const message = [`Acknowledged at ${time}: ${details}`, ...earlier.map(({ text }) => text)].join('\n')
    answerNote.current = {
      id: toast.addToast({ type: 'info', title: `${colleague} is on it`, message, duration: HOUR_MS }),
      lines: [{ at, text: `${colleague}, ${time}: ${details}` }, ...earlier].slice(0, MOST_EARLIER_ANSWERS),
    }
  }

  /**
   * On patrol the office's cards are out of sight, and nobody else may be on duty. One note holds them all, until they are over.
   * Closed, it comes back as a reminder, for it covers much of a phone.
   */
  function tellWaiting(news: AdminAlert[], isReminder = false) {
    const now = readTime()
    const { silences, incidents } = listPopUps(news, now, now)
    const recent = incidents.filter((alert) => readArrival(alert) > now - WATCH_MS)
    const message = isInField ? [...silences, ...recent].map(({ details }) => details).join('\n') : ''
    const isClosed = !toast.toasts.some((note) => note.id === waitingNote.current.id)
    if (message === waitingNote.current.message && !(isReminder && isClosed)) return
    toast.removeToast(waitingNote.current.id)
    const id = message && toast.addToast({ type: 'warning', title: 'Open Alerts', message, duration: 0 })
    waitingNote.current = { id, message }
  }

  function hearNews(news: AdminAlert[]) {
    const before = new Map(heard.current.map((alert) => [alert.id, alert]))
    heard.current = news
    const calls = news.filter(isActiveEmergency)
    // Whatever else comes in meanwhile, such as an answer to another call, must not howl like a new one.
    if (calls.length === 0) stopSiren()
    else if (calls.some(({ id }) => !before.has(id)) && !(isOnPatrol && isCalling(user.id))) playSiren()
    tellWaiting(news)
    for (const call of news) {
      const { answer } = call
      const earlier = before.get(call.id)
      if (!answer || !earlier || earlier.answer) continue
      // The same person's other screens do not know yet.
      if (answer.userId === user.id && answeredHere.current.has(call.id)) continue
      const time = formatMoment(answer.time)
      const colleague = answer.name || 'A colleague'
      // Which call: the same officer may have another one open.
      if (isActiveEmergency(earlier)) tellAnswer(colleague, time, call.details)
      else if (call.metadata?.incidentId && answer.userId !== user.id)
        toast.info(`${colleague} has reviewed it`, call.details)
      // Somebody may be out looking, and has to know whose word it is. It says nothing of a phone that has fallen silent since.
      const isSilentAgain = news.some(
        (other) => other.type === call.type && other.officer_id === call.officer_id && readArrival(other) > answer.time,
      )
      if (call.type === AdminAlertType.GUARD_UNRESPONSIVE && !isSilentAgain) {
        toast.info(`${readSender(call)} is safe`, `${colleague} said so at ${time}.`)
      }
    }
  }

  const remind = useEffectEvent(() => tellWaiting(heard.current, true))
  useEffect(() => {
    remind()
    if (!isInField) return
    const timer = setInterval(() => remind(), HOUR_MS)
    return () => clearInterval(timer)
  }, [isInField])

  const calls = alerts.filter(isActiveEmergency)
  // On patrol the phone may give away somebody who hides: there each call sounds once.
  const isCalled = calls.length > 0 && !isOnPatrol
  useEffect(() => {
    if (!isCalled) return
    const timer = setInterval(playSiren, SIREN_INTERVAL_MS)
    return () => clearInterval(timer)
  }, [isCalled, playSiren])

  const { organizationId } = user
  useEffect(() => (organizationId ? receiveAdminAlerts(organizationId) : undefined), [organizationId])
  useEffect(stayAwake, [])

  return {
    calls,
    isMuted,
    playSiren,

    async acknowledge(id: string) {
      // The second press of an impatient hand may still meet the card that is leaving.
      if (answeredHere.current.has(id)) return
      answeredHere.current.add(id)
      const alert = await answerAdminAlert(id).catch((error: unknown) => {
        answeredHere.current.delete(id)
        throw error
      })
      reload()
      logger.info('Alert acknowledged:', id)
      // Whoever was first has been named already.
      if (!alert?.answer || alert.answer.userId === user.id) toast.success('Alert Acknowledged')
    },
  }
}
