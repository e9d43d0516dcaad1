import { createLogger } from '../config/logger'

const logger = createLogger('ScannerModal')

interface PlatformDetector {
  detect(picture: CanvasImageSource): Promise<{ rawValue: string }[]>
}
interface PlatformDetectorClass {
  new (options: { formats: string[] }): PlatformDetector
  getSupportedFormats(): Promise<string[]>
}

/** Finds QR codes in a camera's pictures, by the platform's own decoder or in a worker: the page stays free. */
export class QrReader {
  private worker: Worker | null = null
  private detector = findPlatformDetector()
  private hasEnded = false

  constructor() {
    // Our decoder loads while the camera opens.
    void this.detector.then((detector) => detector ?? this.openWorker())
  }

  /** The text of a code in the present picture; null without one. One call at a time. */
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
    return this.askWorker(await takePicture(video))
  }

  end(): void {
    this.hasEnded = true
    this.closeWorker()
  }

  private openWorker(): Worker | null {
    if (this.hasEnded) return null
    this.worker ??= new Worker(new URL('./qrWorker.ts', import.meta.url), { type: 'module' })
    return this.worker
  }

  private closeWorker(): void {
    this.worker?.terminate()
    this.worker = null
  }

  private askWorker(picture: VideoFrame | ImageBitmap): Promise<string | null> {
    const worker = this.openWorker()
    if (!worker) {
      // The scanner was closed meanwhile, and a camera has few frames to lend.
      picture.close()
      return Promise.resolve(null)
    }
    return new Promise((found, fail) => {
      worker.onmessage = ({ data }: MessageEvent<{ text: string | null; failure?: string }>) => {
        if (data.failure) fail(new Error(data.failure))
        else found(data.text)
      }
      worker.onerror = () => {
        this.closeWorker()
        fail(new Error('The code reader could not be started'))
      }
      worker.postMessage(picture, [picture])
    })
  }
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
