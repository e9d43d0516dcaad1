import { loadPictures } from '../../../utils/loadPictures'

/** Prints a page in a window opened for it, once its pictures have loaded or failed, and closes the window. */
export async function printPage(printWindow: Window, html: string): Promise<void> {
  const { document } = printWindow
  document.open()
  document.write(html)
  document.close()
  printWindow.focus()
  await loadPictures(document)
  if (printWindow.closed) return
  // Tablets send the event as soon as their preview is drawn, long before anybody has chosen a printer.
  if (!window.matchMedia('(pointer: coarse)').matches) {
    printWindow.addEventListener('afterprint', () => printWindow.close())
  }
  printWindow.print()
}
