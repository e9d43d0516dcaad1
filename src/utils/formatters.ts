/** Formats a North American number while it is typed: "(555) 123-4567". One of another country stays as it is. */
export function formatPhoneNumber(input: string): string {
  if (!input || /^\s*\+\s*[02-9]/.test(input)) return input
  let digits = input.replace(/\D/g, '')
  const hasCountryCode = digits.startsWith('1') && (digits.length > 10 || input.startsWith('+'))
  if (hasCountryCode) digits = digits.slice(1)
  const [area, exchange, line] = [digits.slice(0, 3), digits.slice(3, 6), digits.slice(6, 10)]
  if (!area) return ''
  if (!exchange) return `(${area}`
  return line ? `(${area}) ${exchange}-${line}` : `(${area}) ${exchange}`
}

const CONTENT_FREE_AI_PATTERNS = [
  /^awaiting\s+(further\s+)?instructions\.?$/i,
  /^standing\s+by\.?$/i,
  /^ready\s+(for|and\s+awaiting)\s+(further\s+)?instructions\.?$/i,
  /^waiting\s+for\s+(further\s+)?instructions\.?$/i,
  /^no\s+(further\s+)?instructions\s+(received|provided|given)\.?$/i,
  /^acknowledged?\.\s*awaiting/i,
  /^copy\.?\s*awaiting/i,
  /^roger\.?\s*awaiting/i,
  /^understood\.?\s*awaiting/i,
  /^shift\s+(check-out|check\s+out|checkout)\s+successful\.?$/i,
  /^shift\s+(ended|completed|checked\s+out)\s*\.?$/i,
  /^(check-out|check\s+out|checkout)\s+successful\.?$/i,
]

/** Whether an AI reply says nothing beyond a stock acknowledgement. */
export function isContentFreeAiMessage(reply: string): boolean {
  const text = reply
    .replace(/^AI:\s*/i, '')
    .replace(/^\[[\d:,\sAPM]+\]\s*/i, '')
    .trim()
  return text === '' || text === '[object Object]' || CONTENT_FREE_AI_PATTERNS.some((pattern) => pattern.test(text))
}

const RANKS = ['Officer', 'Cmdr.']

/** How the timeline calls a person: the first name, without a rank before it. */
export function displayFirstName(name: string): string {
  const [first = '', second] = name.split(' ')
  return second !== undefined && RANKS.includes(first) ? second : first
}
