import { buildAlertMail } from '../../../src/utils/alertMail.ts'
import { formatAlertTitle } from '../../../src/utils/alertTitle.ts'
import { cutText } from '../../../src/utils/cutText.ts'
import { formatDuration } from '../../../src/utils/formatDuration.ts'
import { nameClock } from '../../../src/utils/reports/reportDateTime.ts'
import { appUrl } from './appUrl.ts'
import { createServiceClient, unwrap } from './clients.ts'
import { prepareMail, sendPatiently } from './mail.ts'
import { deliverWaiting } from './outbox.ts'
import { preparePush } from './push.ts'
import { createReportClock } from './reportClock.ts'

/** The platform ends functions that run for minutes, and those that compute for two seconds. */
const MAX_SENDING_MS = 60_000
/** All of them must have been tried before the first is due again. */
const BATCH_SIZE = 8
const MAX_PUSH_BODY_LENGTH = 200
/** With what was noted since. Push services take 4,096 bytes, in which the words stand twice. */
const MAX_REPEATED_BODY_LENGTH = 500
/** As the dashboard does, which tells when such an alert came in. */
const MAX_DELAY_MS = 120_000

interface AlertMessage {
  id: number
  kind: 'email' | 'push'
  payload: { to: string[]; tokens: string[]; unansweredMinutes?: number }
  key: string
  alert: {
    id: string
    type: string
    details: string
    officer_id: string | null
    answered_at: string | null
    answered_by_name: string | null
    /** Null for one that is about nobody, or somebody without a name. */
    officer: string | null
    /** The office's. */
    timezone: string | null
    metadata: {
      [key: string]: unknown
      incidentId?: string
      phone?: string
      actionUrl?: string
      siteName?: string
      siteAddress?: string
      severity?: string
    } | null
    occurred_at: string | null
    timestamp: string
  }
}

/** Sends the messages of alerts that are due, calls for help first. Returns how many went out. */
export async function sendAlertMessages(): Promise<number> {
  const client = createServiceClient()
  const deadline = Date.now() + MAX_SENDING_MS
  let sent = 0
  while (Date.now() < deadline) {
    const messages: AlertMessage[] = unwrap(await client.rpc('claim_alert_messages', { p_limit: BATCH_SIZE }))
    if (messages.length === 0) break
    const mails = messages.filter(({ kind }) => kind === 'email')
    const pushes = messages.filter(({ kind }) => kind === 'push')
    const counts = await Promise.all([sendInTurn(mails), ...pushes.map((push) => sendInTurn([push]))])
    sent += counts.reduce((sum, count) => sum + count, 0)
  }
  return sent
}

/** Mail services refuse what comes all at once. What fails is due again in some minutes. */
async function sendInTurn(messages: AlertMessage[]): Promise<number> {
  let sent = 0
  for (const message of messages) {
    try {
      await deliverWaiting(message.id, message.kind === 'push' ? composePush(message) : composeMail(message))
      sent++
    } catch (error) {
      console.error('An alert could not be sent yet', error)
    }
  }
  return sent
}

function composePush({ alert, payload: { tokens, unansweredMinutes } }: AlertMessage) {
  const isAnswered = isAnsweredCall(alert)
  const { id: alertId, type, details, occurred_at, timestamp } = alert
  const delayMs = Date.now() - Date.parse(occurred_at ?? timestamp)
  // Shown as news, what has waited on a phone, or for an answer, would send help to where that was an hour ago.
  const age = delayMs > MAX_DELAY_MS ? `${isSilence(alert) ? 'Last heard ' : ''}${formatDuration(delayMs)} ago: ` : ''
  const answer = isAnswered ? `${alert.answered_by_name ?? 'A colleague'} has answered. ` : ''
  // In the words of the first, it would pass for a late copy.
  const wait = unansweredMinutes ? 'Still unanswered. ' : ''
  const channelId = type === 'EMERGENCY' && !isAnswered ? 'emergency_alerts' : 'incident_alerts'
  const body = cutText(
    answer + wait + age + details,
    unansweredMinutes ? MAX_REPEATED_BODY_LENGTH : MAX_PUSH_BODY_LENGTH,
  )
  return preparePush({
    tokens,
    title: formatAlertTitle(type),
    body,
    // A tap hands the app nothing else.
    data: { alertId, alertType: type, channelId, path: findPath(alert), text: body },
  })
}

function composeMail({ alert, payload, key }: AlertMessage) {
  const { details, officer_id, officer, metadata } = alert
  const { incidentId, siteName, siteAddress, severity, phone } = metadata ?? {}
  // An alert goes out whatever the project lacks.
  const action = Deno.env.get('APP_URL')
    ? { label: incidentId ? 'View Incident' : 'Open Dashboard', url: appUrl(findPath(alert)) }
    : undefined
  const mail = buildAlertMail({
    type: describeState({ alert, payload }),
    details,
    guardName: officer || (officer_id ? 'Unknown Officer' : undefined),
    guardPhone: phone,
    siteName,
    siteAddress,
    severity,
    incidentId,
    time: describeTime(alert),
    action,
  })
  const { deliver, ...prepared } = prepareMail({ to: payload.to, ...mail }, key)
  return { ...prepared, deliver: deliver && (() => sendPatiently(deliver)) }
}

/** It is told when it is noticed: its time is that of the phone's last sign. */
function isSilence({ type }: AlertMessage['alert']): boolean {
  return type === 'GUARD_UNRESPONSIVE'
}

/** Its first message, too, may have failed until then. */
function isAnsweredCall({ type, answered_at }: AlertMessage['alert']): boolean {
  return type === 'EMERGENCY' && answered_at !== null
}

/** Below the first mail a later one would pass for the same again. */
function describeState({ alert, payload }: Pick<AlertMessage, 'alert' | 'payload'>): string {
  const { type, answered_by_name: name } = alert
  if (isAnsweredCall(alert)) return `${type}, answered by ${name ?? 'a colleague'}`
  return payload.unansweredMinutes ? `${type}, unanswered for ${payload.unansweredMinutes} minutes` : type
}

function describeTime(alert: AlertMessage['alert']): string {
  const { metadata, occurred_at, timestamp, timezone } = alert
  const happenedAt = occurred_at ?? timestamp
  if (typeof metadata?.occurredAt !== 'string') {
    return `${isSilence(alert) ? 'last heard ' : ''}${writeTime(happenedAt, timezone)}`
  }
  const delayMs = Date.parse(timestamp) - Date.parse(happenedAt)
  const delay = delayMs > MAX_DELAY_MS ? `, reached the office ${formatDuration(delayMs)} later` : ''
  // As the phone's own clock showed it.
  return metadata.occurredAt + delay
}

/** Names the clock: the office may be elsewhere than its people. */
function writeTime(time: string, timezone: string | null): string {
  const clock = createReportClock(timezone)
  return clock.dateTime(time) + nameClock(Date.parse(time), clock.timeZone)
}

/** The place in the app that the alert is about. */
function findPath({ metadata }: AlertMessage['alert']): string {
  const { incidentId, actionUrl = '' } = metadata ?? {}
  if (incidentId) return `/dashboard?incident=${encodeURIComponent(incidentId)}#/incidents`
  // Whoever raises an alert writes its address, too.
  return /^\/dashboard\/personnel\/[\w-]+$/.test(actionUrl) ? actionUrl : '/dashboard'
}
