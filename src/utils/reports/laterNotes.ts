/** What was done about an incident, and what came of it. */
export function addLaterNotes(actionTaken: string | undefined, notes: string | null | undefined): string | undefined {
  return notes ? [actionTaken, `Later notes: ${notes}`].filter(Boolean).join('\n') : actionTaken
}
