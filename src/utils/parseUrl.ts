/** Null for a text that is no address. `URL.parse` and `URL.canParse` are missing on phones that stay at iOS 16. */
export function parseUrl(text: string, base?: string): URL | null {
  try {
    return new URL(text, base)
  } catch {
    return null
  }
}
