import { countOf } from '../../../src/utils/countOf.ts'
import { endSentence } from '../../../src/utils/endSentence.ts'
import { dropTag, toLine } from '../../../src/utils/toLine.ts'
import type { AssistantClock } from '../_shared/assistant/clock.ts'
import { toWord } from '../_shared/toWord.ts'

/**
 * Without a model: the facts that a task of the app carries, and none of its instructions to the model, since the
 * answer becomes part of the shift's record.
 */
export function answerAppTask(task: string, clock: AssistantClock): string {
  if (task.includes('WALK SUMMARY')) return summarizeWalk(task)
  if (task.includes('INCIDENT REPORT')) return answerIncident(task)
  if (task.includes('VISUAL DATA')) return answerPhotos(task, clock)
  return `Noted at ${clock.time(clock.now)}.`
}

const EVENT_HEAD = /^(\S.{2,20}?): \[([A-Z_]+)\] /m

interface WalkEvent {
  time: string
  type: string
  content: string
}

function summarizeWalk(task: string): string {
  // What people write may have several lines.
  const [, ...parts] = task.split(EVENT_HEAD)
  const events = parts.flatMap((time, i): WalkEvent[] =>
    i % 3 === 0 ? [{ time, type: parts[i + 1] ?? '', content: parts[i + 2] ?? '' }] : [],
  )
  const ofType = (...types: string[]) => events.filter(({ type }) => types.includes(type))
  const scans = ofType('SCAN')
  const places = new Set(scans.map(({ content }) => toLine(content.replace(/^Verified Checkpoint:/i, ''))))
  const photoCount = ofType('IMAGE').length
  const told = [
    ...(scans.length > 0 ? [`${countOf(scans.length, 'checkpoint scan')}: ${[...places].join(', ')}.`] : []),
    ...ofType('INCIDENT', 'ALERT', 'OBSERVATION').map(
      ({ time, type, content }) => `${toWord(type)} at ${time}: ${endSentence(dropTag(content))}`,
    ),
    ...ofType('SYSTEM').flatMap(({ time, content }) => {
      const [, notes] = /^Manual Location Check-In\s+Notes: (.+)/s.exec(content) ?? []
      return notes ? [`Check-in at ${time}: ${endSentence(toLine(notes))}`] : []
    }),
    ...(photoCount > 0 ? [`${countOf(photoCount, 'photo upload')}.`] : []),
  ]
  return ['Patrol walk completed.', ...(told.length > 0 ? told : ['Nothing special to report.'])].join(' ')
}

function answerIncident(task: string): string {
  const [, category = '', severity = ''] = /Category: (.+?) Severity: (\w+)/.exec(task) ?? []
  const noted = category ? `${toWord(category)} incident noted, ${severity.toLowerCase()} severity.` : 'Noted.'
  return /high|critical/i.test(severity)
    ? `${noted} ${EMERGENCY_ADVICE}`
    : `${noted} Add to the record what you do next.`
}

export const EMERGENCY_ADVICE =
  '**If anyone is in danger, call emergency services first.** Keep a safe distance, and record in the app what you see and do.'

function answerPhotos(task: string, clock: AssistantClock): string {
  const [, analysis = ''] = /IMAGE ANALYSIS RESULTS:\s*(.*?)\s*(?:INSTRUCTION:|$)/s.exec(task) ?? []
  return `Received at ${clock.time(clock.now)}. ${analysis}`.trim()
}
