/** How the entry of a check-in without a code begins. */
const MANUAL_CHECK_IN = 'Manual Location Check-In'

/** Where a label is torn, whoever stood there can only write it. */
export function isCheckedInByHand(entries: { content: string }[], checkpointName: string): boolean {
  const name = readWords(checkpointName)
  return entries.some(({ content }) => content.startsWith(MANUAL_CHECK_IN) && readWords(content).includes(name))
}

/** Whole ones: "Gate 12" is not about "Gate 1". Each phone has its own apostrophe. */
function readWords(text: string): string {
  const words =
    text
      .normalize()
      .toLowerCase()
      .replace(/['‘’]/g, '')
      .match(/[\p{L}\p{N}]+/gu) ?? []
  return ` ${words.join(' ')} `
}
