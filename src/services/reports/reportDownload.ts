import { Directory, Encoding, Filesystem } from '@capacitor/filesystem'
import { encodeDataUrl } from '../../utils/dataUrl'
import { isNativeApp } from '../../utils/deviceDetection'

/** In the device's Documents directory. */
export const REPORTS_FOLDER = 'VuduvevaDazov/Reports'

export interface SavedReportFile {
  mode: 'native' | 'browser'
  /** Where the phone shell wrote the file. */
  uri?: string
  /** Where the person finds it. */
  locationLabel: string
}

interface ReportFile {
  filename: string
  mimeType: string
  content: string | BlobPart
  /** Given for texts, which the phone then stores as texts. */
  encoding?: 'utf8'
}

/** Writes the file to the phone's documents, or hands it to the browser as a download. */
export function saveReportFile({ filename, content, ...kind }: ReportFile): Promise<SavedReportFile> {
  // Without this mark spreadsheets take the text for an older encoding and spoil accents and other scripts.
  const mark = kind.mimeType.startsWith('text/csv') ? '\uFEFF' : ''
  const file = { ...kind, filename: dropUnsafeSigns(filename), content: mark ? `${mark}${content}` : content }
  return isNativeApp() ? writeToDocuments(file) : Promise.resolve(downloadInBrowser(file))
}

/** "ShiftReport_Marcus_Reed_2026-03-05.pdf"; the date is that of the UTC calendar. */
export function buildReportFileName(
  prefix: string,
  name: string | null | undefined,
  date: Date | number | null | undefined,
  extension: string,
): string {
  const safeName = dropUnsafeSigns((name ?? '').trim())
  const day = new Date(date ?? Date.now())
  const validDay = Number.isNaN(day.getTime()) ? new Date() : day
  return `${prefix}_${safeName.replace(/\s+/g, '_') || 'Guard'}_${validDay.toISOString().slice(0, 10)}.${extension}`
}

function dropUnsafeSigns(name: string): string {
  // biome-ignore lint/suspicious/noControlCharactersInRegex: file systems refuse them.
  return name.replace(/[<>:"/\\|?*\u0000-\u001f]/g, '')
}

async function writeToDocuments({ filename, mimeType, content, encoding }: ReportFile): Promise<SavedReportFile> {
  await ensureStoragePermission()
  const target = { path: `${REPORTS_FOLDER}/${filename}`, directory: Directory.Documents, recursive: true }
  const isText = typeof content === 'string' && encoding === 'utf8'
  const { uri } = await Filesystem.writeFile(
    isText
      ? { ...target, data: content, encoding: Encoding.UTF8 }
      : { ...target, data: await readAsBase64(toBlob(content, mimeType)) },
  )
  return { mode: 'native', uri, locationLabel: `Documents/${REPORTS_FOLDER}` }
}

async function ensureStoragePermission(): Promise<void> {
  let { publicStorage } = await Filesystem.checkPermissions()
  if (publicStorage !== 'granted') publicStorage = (await Filesystem.requestPermissions()).publicStorage
  if (publicStorage !== 'granted') throw new Error('Storage permission is required to save reports on this device.')
}

function downloadInBrowser({ filename, mimeType, content }: ReportFile): SavedReportFile {
  const url = URL.createObjectURL(toBlob(content, mimeType))
  const link = document.createElement('a')
  link.href = url
  link.download = filename
  link.hidden = true
  document.body.append(link)
  link.click()
  link.remove()
  // Some browsers read the address only a moment after the press.
  setTimeout(() => URL.revokeObjectURL(url), 60_000)
  return { mode: 'browser', locationLabel: filename }
}

function toBlob(content: string | BlobPart, mimeType: string): Blob {
  return content instanceof Blob && content.type ? content : new Blob([content], { type: mimeType })
}

async function readAsBase64(blob: Blob): Promise<string> {
  const url = await encodeDataUrl(blob).catch(() => {
    throw new Error('Failed to encode file.')
  })
  const [, data] = url.split('base64,')
  if (data === undefined) throw new Error('Failed to parse encoded file.')
  return data
}
