import { createLogger } from '../config/logger'
import { getErrorMessage } from './errors'
import { readExifOrientation } from './exifOrientation'
import { DECODE_FAILURE } from './imageTasks'
import { runImageTask } from './runImageTask'

const logger = createLogger('ImageValidation')

const MB = 1_048_576
const MAX_DIMENSION_PX = 1600
const JPEG_QUALITY = 0.8
/** Shrinking smaller files saves next to nothing. */
const SMALL_FILE_BYTES = 512_000

export const IMAGE_SIZE_LIMITS = { AVATAR: 5 * MB } as const

export interface ImageValidationOptions {
  maxSizeBytes: number
  allowedMimeTypes: string[]
  minWidth: number
  minHeight: number
  checkBlur: boolean
  /** Scores below it count as blurry. */
  blurThreshold: number
}

export const DEFAULT_IMAGE_VALIDATION_OPTIONS: ImageValidationOptions = {
  maxSizeBytes: 10 * MB,
  allowedMimeTypes: ['image/jpeg', 'image/png', 'image/webp', 'image/heic', 'image/heif'],
  minWidth: 100,
  minHeight: 100,
  checkBlur: false,
  blurThreshold: 100,
}

export interface ImageValidationResult {
  valid: boolean
  /** Why the file is refused, as a text for the person. */
  error?: string
  warnings?: string[]
  dimensions?: { width: number; height: number }
  sizeBytes: number
  mimeType?: string
  blurScore?: number
}

/** Looks at a picked picture before anything is done with it. */
export async function validateImageFile(
  file: File,
  options: Partial<ImageValidationOptions> = {},
): Promise<ImageValidationResult> {
  const limits = { ...DEFAULT_IMAGE_VALIDATION_OPTIONS, ...options }
  const sizeBytes = file.size
  if (sizeBytes > limits.maxSizeBytes) {
    const error = `File too large (${formatMb(sizeBytes)}MB). Maximum size is ${formatMb(limits.maxSizeBytes)}MB.`
    return { valid: false, error, sizeBytes }
  }
  const known = { sizeBytes, mimeType: file.type }
  if (!limits.allowedMimeTypes.includes(file.type)) {
    const error = `Invalid file type "${file.type}". Allowed: ${limits.allowedMimeTypes.join(', ')}`
    return { valid: false, error, ...known }
  }
  if (!(await hasImageMagicBytes(file))) {
    logger.warn(`The content of ${file.name} is not ${file.type}`)
    const error = 'File content does not match its declared type. The file may be corrupted or tampered with.'
    return { valid: false, error, ...known }
  }
  try {
    return { ...known, ...(await inspectPicture(file, limits)) }
  } catch (error) {
    logger.error('Could not read the picture:', error)
    return { valid: false, error: 'Failed to read image. The file may be corrupted.', ...known }
  }
}

/** Fits a picture into a square of `maxDimension` pixels; one that fits comes back as it is. */
export async function compressDataUrl(
  dataUrl: string,
  maxDimension = MAX_DIMENSION_PX,
  quality = JPEG_QUALITY,
): Promise<string> {
  return (await runImageTask('shrinkDataUrl', dataUrl, maxDimension, quality)) ?? dataUrl
}

export async function compressImageFile(
  file: File,
  maxDimension = MAX_DIMENSION_PX,
  quality = JPEG_QUALITY,
): Promise<File> {
  if (!file.type.startsWith('image/') || file.size < SMALL_FILE_BYTES) return file
  try {
    const small = await runImageTask('shrinkImage', file, maxDimension, quality)
    if (!small) return file
    logger.info(`Compressed ${formatBytes(file.size)} → ${formatBytes(small.size)}`)
    return new File([small], file.name, { type: 'image/jpeg' })
  } catch (error) {
    if (getErrorMessage(error) === DECODE_FAILURE) throw error
    // The large picture is worth more than none.
    return file
  }
}

/** The picture as a data URL whose pixels stand upright without the help of their EXIF data. */
export async function fixImageOrientation(file: File): Promise<string> {
  const isUpright = (await readExifOrientation(file)) === 1
  return runImageTask('turnUpright', file, isUpright)
}

async function inspectPicture(
  file: File,
  { minWidth, minHeight, checkBlur, blurThreshold }: ImageValidationOptions,
): Promise<Omit<ImageValidationResult, 'sizeBytes'>> {
  const dimensions = await runImageTask('measureImage', file)
  const { width, height } = dimensions
  if (width < minWidth || height < minHeight) {
    const error = `Image too small (${width}x${height}). Minimum size is ${minWidth}x${minHeight} pixels.`
    return { valid: false, error, dimensions }
  }
  const blurScore = checkBlur ? await scoreBlur(file) : undefined
  if (blurScore === undefined) return { valid: true, dimensions }
  const warnings = blurScore < blurThreshold && ['Image may be blurry. Consider taking a clearer photo.']
  return { valid: true, dimensions, blurScore, ...(warnings && { warnings }) }
}

async function scoreBlur(file: File): Promise<number | undefined> {
  try {
    return await runImageTask('computeBlurScore', file)
  } catch (error) {
    logger.warn('Could not tell how sharp the picture is:', error)
    return undefined
  }
}

/** Whether the file begins like a JPEG, PNG, WebP or HEIC picture, whichever of them it claims to be. */
async function hasImageMagicBytes(file: Blob): Promise<boolean> {
  try {
    const head = String.fromCharCode(...new Uint8Array(await file.slice(0, 12).arrayBuffer()))
    return head.length >= 4 && /^(\xff\xd8\xff|\x89PNG|RIFF[\s\S]{4}WEBP|[\s\S]{4}ftyp)/.test(head)
  } catch {
    return false
  }
}

function formatMb(bytes: number): string {
  return (bytes / MB).toFixed(1)
}

function formatBytes(bytes: number): string {
  if (bytes < 1024) return `${bytes} B`
  return bytes < MB ? `${(bytes / 1024).toFixed(1)} KB` : `${formatMb(bytes)} MB`
}
