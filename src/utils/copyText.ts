/** Puts a text into the clipboard; pages without a secure address have only the document's own copy command. */
export async function copyText(text: string): Promise<void> {
  if (window.isSecureContext && navigator.clipboard) return navigator.clipboard.writeText(text)
  const field = document.createElement('textarea')
  field.value = text
  field.style.cssText = 'position:fixed;left:-999999px;top:-999999px'
  // Beside the focused button: a dialog takes the focus back from everything outside it.
  const parent = document.activeElement?.parentElement ?? document.body
  parent.append(field)
  field.select()
  const isCopied = document.execCommand('copy')
  field.remove()
  if (!isCopied) throw new Error('The browser did not copy the text')
}
