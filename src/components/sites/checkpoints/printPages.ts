import type { Checkpoint } from '../../../types/site'
import { escapeHtml } from '../../../utils/escapeHtml'

export const QR_PRINT_SIZES = {
  small: { label: 'Small (1.5")', edgeInches: 1.5, widthPx: 450, scanDistance: '15 inches' },
  medium: { label: 'Medium (2")', edgeInches: 2, widthPx: 600, scanDistance: '20 inches' },
  large: { label: 'Large (3")', edgeInches: 3, widthPx: 900, scanDistance: '30 inches' },
}
export type QrPrintSize = keyof typeof QR_PRINT_SIZES

/** Asks the window that opened a label page for the same label in another size. */
export interface QrResizeMessage {
  type: 'qr-resize'
  size: QrPrintSize
  cpId: string
}

interface LabelContent {
  checkpoint: Checkpoint
  siteName: string
  image: string
  size: QrPrintSize
}

/** A label to cut out, with a choice of its size that only the screen shows. */
export function buildLabelPage({ checkpoint, siteName, image, size }: LabelContent): string {
  const { label, edgeInches, scanDistance } = QR_PRINT_SIZES[size]
  const name = escapeHtml(checkpoint.name)
  const options = Object.entries(QR_PRINT_SIZES).map(
    ([key, option]) =>
      `<option value="${key}"${key === size ? ' selected' : ''}>${escapeHtml(option.label)} - Scan from ~${parseInt(option.scanDistance, 10)}&quot;</option>`,
  )
  return buildPage(
    `QR Code - ${name}`,
    `@page { size: letter; margin: 0.5in }
    body { background: #f1f5f9; padding: 0.5in }
    .label { background: #fff; border: 2px dashed #94a3b8; border-radius: 8px; padding: 0.25in; break-inside: avoid }
    .label img { width: ${edgeInches}in; height: ${edgeInches}in; margin: 0 auto }
    .label p { max-width: ${edgeInches + 0.5}in; overflow-wrap: anywhere }
    .name { font-size: 14pt; font-weight: 700; margin-top: 0.15in }
    .site { font-size: 10pt; color: #64748b; margin-top: 0.05in }
    .hint { font-size: 8pt; color: #94a3b8; margin-top: 0.1in }
    .size { font-size: 9pt; color: #64748b; margin-top: 0.3in }
    .choice { margin-bottom: 0.3in }
    select { font: inherit; padding: 8px }
    @media print { .screen { display: none } body { background: #fff; padding: 0 } }`,
    `<label class="screen choice">Select print size: <select>${options.join('')}</select></label>
    <div class="label">
      <img src="${image}" alt="QR Code for ${name}">
      <p class="name">${name}</p>
      <p class="site">${escapeHtml(siteName) || 'Security Checkpoint'}</p>
      <p class="hint">Scan to verify patrol</p>
    </div>
    <p class="screen size">Print size: ${escapeHtml(label)} | Optimal scan distance: ${scanDistance}</p>`,
  )
}

/** The code alone on a plain page. */
export function buildPlainPage(checkpoint: Checkpoint, image: string): string {
  const name = escapeHtml(checkpoint.name)
  return buildPage(
    `${name} - QR Code`,
    `body { padding: 40px }
    img { width: 256px; height: 256px; margin: 16px }
    h1 { font-size: 24px; margin-bottom: 4px; overflow-wrap: anywhere }
    footer { font-size: 12px; color: #64748b }`,
    `<h1>${name}</h1><p>Scan checkpoint to verify patrol</p>
    <img src="${image}" alt="QR Code for ${name}">
    <footer>Tarvoxen Quarn</footer>`,
  )
}

/** Opens a page of its own and prints it. A page of the same name takes the place of the earlier one; in the phone shell, that of the app. */
export function openPrintPage(html: string, name = '', delayMs = 0): Window {
  const page = window.open('', name)
  if (!page) throw new Error('The browser blocked the window with the code. Allow pop-ups for this page and try again.')
  page.document.open()
  page.document.write(html)
  page.document.close()
  setTimeout(() => page.print(), delayMs)
  return page
}

/** The colour scheme keeps browsers from turning the page dark. */
function buildPage(title: string, styles: string, body: string): string {
  return `<!doctype html>
<html lang="en">
  <head>
    <meta charset="utf-8">
    <meta name="color-scheme" content="only light">
    <title>${title}</title>
    <style>
    * { box-sizing: border-box; margin: 0; -webkit-print-color-adjust: exact; print-color-adjust: exact }
    body { display: flex; flex-direction: column; align-items: center; gap: 0; background: #fff; color: #0f172a;
      font-family: system-ui, sans-serif; text-align: center }
    img { display: block }
    ${styles}
    </style>
  </head>
  <body>${body}</body>
</html>`
}
