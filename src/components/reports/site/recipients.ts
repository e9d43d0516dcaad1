import { isRecipientEmail } from '../ReportEmailModal'

/** Addresses are separated by commas or semicolons. */
export function splitRecipientList(text: string): string[] {
  return text.split(/[,;]/).flatMap((part) => part.trim() || [])
}

/** The text with the address at its end, unless it is there already. */
export function addRecipientToList(text: string, address: string): string {
  const added = address.trim()
  const known = splitRecipientList(text)
  const isKnown = known.some((one) => one.toLowerCase() === added.toLowerCase())
  return !added || isKnown ? text : [...known, added].join(', ')
}

/** Opens a draft in the system's mail program. */
export function buildMailtoUrl(recipients: string[], subject: string, body: string): string {
  return `mailto:${recipients.join(',')}?subject=${encodeURIComponent(subject)}&body=${encodeURIComponent(body)}`
}

export function findInvalidRecipient(recipients: string[]): string | undefined {
  return recipients.find((address) => !isRecipientEmail(address))
}
