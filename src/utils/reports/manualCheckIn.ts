/** How the entry of a check-in without a code begins. */
const MANUAL_CHECK_IN = 'Manual Location Check-In'

/** Where a label is torn, whoever stood there can only write it. */
export function isCheckedInByHand(entries: { content: string }[], checkpointName: string): boolean {
  const name = checkpointName.toLowerCase()
  return entries.some(({ content }) => content.startsWith(MANUAL_CHECK_IN) && content.toLowerCase().includes(name))
}
