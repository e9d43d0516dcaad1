const COOKIE = 'tq_browser_open'

/** A cookie without an end goes when the browser is closed. */
export function markBrowserOpen(): void {
  // biome-ignore lint/suspicious/noDocumentCookie: not every browser of the officers has the newer store.
  document.cookie = `${COOKIE}=1; path=/; SameSite=Lax`
}

export function hasBrowserBeenClosed(): boolean {
  return !document.cookie.includes(`${COOKIE}=`)
}
