/** What was done about an incident, and what came of it. */
export function addLaterNotes(actionTaken: string | undefined, notes: string | null | undefined): string | undefined {
  return notes ? [actionTaken, `Later notes: ${notes}`].filter(Boolean).join('\n') : actionTaken
}

/** What the relief wrote of an incident is in no text that was written at the end of the watch. */
export function tellLaterNotes(text: string, incidents: { description: string; actionTaken?: string }[] = []): string {
  // Reports have them in one line, with an invisible sign between two asterisks.
  const squeeze = (words: string) => words.replace(/[\s\u200B]/g, '')
  return incidents
    .flatMap(({ description, actionTaken = '' }) => {
      const [notes] = /Later notes: .+$/s.exec(actionTaken) ?? []
      return !notes || squeeze(text).includes(squeeze(notes)) ? [] : `- **${description}** ${notes}`
    })
    .join('\n')
}
