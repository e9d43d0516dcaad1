import { wait } from '../../../utils/wait'

const PICTURES_LIMIT_MS = 20_000

/** Prints a page in a window opened for it, once its pictures have loaded or failed, and closes the window. */
export async function printPage(printWindow: Window, html: string): Promise<void> {
  const { document } = printWindow
  document.open()
  document.write(html)
  document.close()
  printWindow.focus()
  const pictures = [...document.images].map((image) => image.decode().catch(() => undefined))
  await Promise.race([Promise.all(pictures), wait(PICTURES_LIMIT_MS)])
  if (printWindow.closed) return
  printWindow.addEventListener('afterprint', () => printWindow.close())
  printWindow.print()
}
