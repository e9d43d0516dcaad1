import { toLine } from '../../../src/utils/toLine.ts'
import { type AssistantClock, writeDuration } from '../_shared/assistant/clock.ts'
import { EMERGENCY_ADVICE } from './appTasks.ts'

const EMERGENCY =
  /emergenc|danger|bleed|injur|hurt|unconscious|collaps|heart|weapon|\bgun\b|knife|shoot|\bshot\b|attack|assault|threat|\bfire\b|smoke|\bhelp me\b/i
const REPORTING =
  'Use the app buttons to report an incident, with photos where it is safe. It reaches your administrators and the shift report.'

/** What the officer's phone tells of the running shift; every part may be missing. */
interface ShiftContext {
  available?: boolean
  site?: Partial<Record<'name' | 'address' | 'clientName' | 'instructions' | 'contactName' | 'contactPhone', string>>
  shift?: { startTime?: number; durationMinutes?: number; status?: string }
  checkpoints?: {
    total?: number
    completed?: number
    overdue?: number
    completionPercent?: number
    nextDue?: { name?: string; dueInMinutes?: number } | null
  }
  checkIn?: { minutesUntilDue?: number | null; isOverdue?: boolean }
  recentLogs?: { type?: string; timestamp?: number; content?: string }[]
}

export function describeShift(context: unknown, clock: AssistantClock): string {
  const known = readContext(context)
  if (!known) return 'The officer is not on a shift right now.'
  return [
    writeSite(known),
    writeShift(known, clock),
    writeCheckpoints(known),
    writeCheckIn(known),
    writeLogs(known, clock),
  ]
    .filter(Boolean)
    .join('\n')
}

/** The parts of the shift that the question is about; all of the short ones when it is about none. */
export function answerFromShift(query: string, context: unknown, clock: AssistantClock): string {
  const known = readContext(context)
  if (EMERGENCY.test(query)) return [EMERGENCY_ADVICE, known && writeSite(known)].filter(Boolean).join('\n\n')
  if (!known)
    return 'You are not on a shift right now. Start a patrol, and I can tell you about your site and checkpoints.'
  const parts: [RegExp, string][] = [
    [/where|site|address|contact|phone|call|client|instruction|protocol|order/i, writeSite(known)],
    [/shift|long|time|start|end/i, writeShift(known, clock)],
    [/checkpoint|scan|missed|overdue|patrol/i, writeCheckpoints(known)],
    [/check.?in|due/i, writeCheckIn(known)],
    [/log|happen|earlier|last/i, writeLogs(known, clock)],
    [/incident|report/i, REPORTING],
  ]
  const fitting = parts.filter(([about, text]) => text && about.test(query)).map(([, text]) => text)
  if (fitting.length > 0) return fitting.join('\n\n')
  return ['Here is where your shift stands.', writeShift(known, clock), writeCheckpoints(known), writeCheckIn(known)]
    .filter(Boolean)
    .join('\n\n')
}

function readContext(context: unknown): ShiftContext | null {
  const known = typeof context === 'object' && context !== null ? (context as ShiftContext) : null
  return known?.available ? known : null
}

function writeSite({ site = {} }: ShiftContext): string {
  const { name, address, clientName, instructions, contactName, contactPhone } = site
  const contact = [contactName, contactPhone].filter(Boolean).join(', ')
  return [
    `You are at **${name ?? 'your site'}**${address ? `, ${address}` : ''}.`,
    clientName && `Client: ${clientName}.`,
    contact && `Contact: ${contact}.`,
    instructions && `Instructions: ${instructions}`,
  ]
    .filter(Boolean)
    .join('\n')
}

function writeShift({ shift = {} }: ShiftContext, clock: AssistantClock): string {
  if (!shift.startTime) return ''
  return `Your shift began at ${clock.time(shift.startTime)}, ${writeDuration(clock.now - shift.startTime)} ago.`
}

function writeCheckpoints({ checkpoints = {} }: ShiftContext): string {
  const { total = 0, completed = 0, overdue = 0, nextDue } = checkpoints
  if (total === 0) return 'This site has no checkpoints.'
  return [
    `**${completed} of ${total}** checkpoints are scanned.`,
    overdue > 0 && `**${overdue}** overdue.`,
    nextDue?.name && `Next: ${nextDue.name}${describeDue(nextDue.dueInMinutes)}.`,
  ]
    .filter(Boolean)
    .join(' ')
}

function describeDue(minutes: number | undefined): string {
  if (minutes === undefined) return ''
  return minutes > 0 ? `, due in ${minutes} min` : ', due now'
}

function writeCheckIn({ checkIn = {}, checkpoints }: ShiftContext): string {
  // Nobody has to report from there.
  if (!checkpoints?.total) return ''
  if (checkIn.isOverdue) return '**Your check-in is overdue.** Please check in now.'
  return typeof checkIn.minutesUntilDue === 'number'
    ? `Your next check-in is due in ${checkIn.minutesUntilDue} min.`
    : ''
}

function writeLogs({ recentLogs = [] }: ShiftContext, clock: AssistantClock): string {
  if (recentLogs.length === 0) return ''
  const lines = recentLogs.map(
    ({ timestamp, content = '' }) => `- ${timestamp ? `${clock.time(timestamp)} ` : ''}${toLine(content)}`,
  )
  return `Latest entries:\n${lines.join('\n')}`
}
