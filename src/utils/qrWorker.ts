import { prepareZXingModule, readBarcodes } from 'zxing-wasm/reader'
import decoderUrl from 'zxing-wasm/reader/zxing_reader.wasm?url'
import { getErrorMessage } from './errors'

// From the app's own files: officers scan without a network.
void prepareZXingModule({ overrides: { locateFile: () => decoderUrl }, fireImmediately: true })

let isMagnified = false
const canvas = new OffscreenCanvas(1, 1)
const context = canvas.getContext('2d', { willReadFrequently: true })

self.onmessage = async ({ data: picture }: MessageEvent<VideoFrame | ImageBitmap>) => {
  try {
    self.postMessage({ text: await readCode(picture) })
  } catch (error) {
    self.postMessage({ text: null, failure: getErrorMessage(error) })
  }
}

async function readCode(picture: VideoFrame | ImageBitmap): Promise<string | null> {
  const [width, height] =
    picture instanceof ImageBitmap ? [picture.width, picture.height] : [picture.displayWidth, picture.displayHeight]
  if (canvas.width !== width || canvas.height !== height) Object.assign(canvas, { width, height })
  // Every other picture enlarges its middle: a label read from afar has hardly two pixels for a module.
  isMagnified = !isMagnified
  if (isMagnified) context?.drawImage(picture, width / 4, height / 4, width / 2, height / 2, 0, 0, width, height)
  else context?.drawImage(picture, 0, 0)
  picture.close()
  const pixels = context?.getImageData(0, 0, width, height)
  if (!pixels) return null
  const [code] = await readBarcodes(pixels, {
    formats: ['QRCode'],
    tryHarder: true,
    // Labels are dark on light.
    tryInvert: false,
    maxNumberOfSymbols: 1,
  })
  return code?.text || null
}
