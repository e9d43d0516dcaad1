import { LogAudience, type LogEntry, LogEntryType } from '../types/log'

const INSTRUCTION = `[SYSTEM: PATROL WALK SUMMARY REQUEST — DO NOT call create_shift_check_out, list_allowed_sites, or any other tools. The officer's shift is still active. This is only a patrol walk ending, not a shift ending. Simply summarize the events below.]

Summarize the following patrol walk events strictly into an OBSERVATION log format. Be concise. This is a patrol route summary only — the officer is NOT ending their shift. Events:`

/** Clients read the answer: talk, and what the phone warns its officer of, are none of their business. */
function isForReaders({ type, audience }: LogEntry): boolean {
  return type !== LogEntryType.CHAT && !(type === LogEntryType.SYSTEM && audience === LogAudience.OFFICER)
}

export function buildWalkQuestion(entries: LogEntry[]): string {
  const lines = entries
    .filter(isForReaders)
    .map(({ timestamp, type, content }) => `${new Date(timestamp).toLocaleTimeString()}: [${type}] ${content}`)
  return [INSTRUCTION, ...lines].join('\n')
}
