import { createLogger } from '../config/logger'
import { TimeoutError, withTimeout } from './withTimeout'

const logger = createLogger('ScannerModal')

/** For one picture, and for the decoder's files before the first: with a copy on the phone they take a moment. */
const FIRST_PATIENCE_MS = 8000

interface PlatformDetector {
  detect(picture: CanvasImageSource): Promise<{ rawValue: string }[]>
}
interface PlatformDetectorClass {
  new (options: { formats: string[] }): PlatformDetector
  getSupportedFormats(): Promise<string[]>
}

/** Stays for the next scan: on a phone's first night, its files may be out of reach by then. */
let worker: Worker | null = null
/** The scanner may be opened again while a picture is still being read. */
let lastReading: Promise<unknown> = Promise.resolve()

/** Finds QR codes in a camera's pictures, by the platform's own decoder or in a worker: the page stays free. */
export class QrReader {
  private detector = findPlatformDetector()
  private patienceMs = FIRST_PATIENCE_MS

  constructor() {
    // Our decoder loads while the camera opens.
    void this.detector.then((detector) => detector ?? openWorker())
  }

  /** The text of a code in the present picture; null without one. */
  async read(video: HTMLVideoElement): Promise<string | null> {
    const detector = await this.detector
    if (detector) {
      try {
        const [code] = await detector.detect(video)
        return code?.rawValue || null
      } catch (error) {
        logger.warn('The code reader of this device failed; using our own:', error)
        this.detector = Promise.resolve(null)
      }
    }
    const picture = await takePicture(video)
    const reading = lastReading.then(() => withTimeout(askWorker(picture), this.patienceMs))
    lastReading = reading.catch(() => {})
    try {
      return await reading
    } catch (error) {
      // While a new release takes over, a browser may let the decoder's files hang for good. Another worker gets them,
      // and on a weak line more time.
      if (error instanceof TimeoutError) {
        closeWorker()
        this.patienceMs *= 2
      }
      throw error
    }
  }
}

function openWorker(): Worker {
  if (!worker) {
    worker = new Worker(new URL('./qrWorker.ts', import.meta.url), { type: 'module' })
    worker.onerror = closeWorker
  }
  return worker
}

function closeWorker(): void {
  worker?.terminate()
  worker = null
}

function askWorker(picture: VideoFrame | ImageBitmap): Promise<string | null> {
  return new Promise((found, fail) => {
    const asked = openWorker()
    const giveUp = (reason: string) => {
      closeWorker()
      fail(new Error(reason))
    }
    asked.onmessage = ({ data }: MessageEvent<{ text: string | null; failure?: string }>) =>
      data.failure ? giveUp(data.failure) : found(data.text)
    asked.onerror = () => giveUp('The code reader could not be started')
    asked.postMessage(picture, [picture])
  })
}

/** A frame is handed over as it is; a bitmap is first converted on the page's own thread. */
async function takePicture(video: HTMLVideoElement): Promise<VideoFrame | ImageBitmap> {
  return typeof VideoFrame === 'undefined' ? createImageBitmap(video) : new VideoFrame(video)
}

async function findPlatformDetector(): Promise<PlatformDetector | null> {
  const { BarcodeDetector } = globalThis as { BarcodeDetector?: PlatformDetectorClass }
  try {
    const formats = (await BarcodeDetector?.getSupportedFormats()) ?? []
    return BarcodeDetector && formats.includes('qr_code') ? new BarcodeDetector({ formats: ['qr_code'] }) : null
  } catch {
    return null
  }
}
