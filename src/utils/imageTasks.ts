/** The heavy work on pictures. It runs in a worker; on a device without canvas in workers, on the page itself. */
import { decodeDataUrl, encodeDataUrl } from './dataUrl'

export const DECODE_FAILURE = 'Failed to load image for compression'
/**
 * Blur is measured at no more than this length of the longer side, so that large photos cost
 * little and their scores compare.
 */
const BLUR_RASTER_PX = 500

/**
 * Looked up by name, because a message to a worker can carry a name and parameters but no
 * function.
 */
const tasks = { measureImage, shrinkImage, shrinkDataUrl, turnUpright, computeBlurScore }
export type ImageTasks = typeof tasks

export interface ImageTaskCall {
  name: keyof ImageTasks
  parameters: unknown[]
}

export function runTask({ name, parameters }: ImageTaskCall): Promise<unknown> {
  // The cast drops the tie between a name and its parameters, so the caller must pass those that
  // the task expects, in order.
  return (tasks[name] as (...values: unknown[]) => Promise<unknown>)(...parameters)
}

function measureImage(image: Blob): Promise<{ width: number; height: number }> {
  return withPicture(image, 'Failed to read image', ({ width, height }) => ({ width, height }))
}

/** Null when the picture fits already. */
function shrinkImage(image: Blob, maxDimension: number, quality: number): Promise<Blob | null> {
  return withPicture(image, DECODE_FAILURE, (picture) => {
    // The smaller ratio makes both sides fit: 4000 x 3000 with a limit of 1000 gives 0.25, so 1000
    // x 750.
    const scale = Math.min(maxDimension / picture.width, maxDimension / picture.height)
    if (scale >= 1) return null
    const canvas = draw(picture, Math.round(picture.width * scale), Math.round(picture.height * scale))
    return encode(canvas, 'image/jpeg', quality)
  })
}

async function shrinkDataUrl(dataUrl: string, maxDimension: number, quality: number): Promise<string | null> {
  // Stays empty when the URL cannot be decoded. An empty blob fails in createImageBitmap, so the
  // caller gets DECODE_FAILURE in either case.
  let image = new Blob()
  try {
    image = decodeDataUrl(dataUrl) ?? image
  } catch {
    // Fails to decode below, like any other broken picture.
  }
  const small = await shrinkImage(image, maxDimension, quality)
  return small && encodeDataUrl(small)
}

/** Decoding turns the picture as its orientation says, so that drawing it is enough. */
function turnUpright(image: Blob, isUpright: boolean): Promise<string> {
  return withPicture(image, 'Failed to load image for orientation correction', async (picture) => {
    // The original bytes are returned without another encoding, though a picture that cannot be
    // decoded has failed by now.
    if (isUpright) return encodeDataUrl(image)
    // PNG stays PNG and keeps its transparency; other types become JPEG. The quality of 0.9 has no
    // effect on PNG.
    const type = image.type === 'image/png' ? 'image/png' : 'image/jpeg'
    return encodeDataUrl(await encode(draw(picture, picture.width, picture.height), type, 0.9))
  })
}

function computeBlurScore(image: Blob): Promise<number> {
  return withPicture(image, 'Failed to load image for blur detection', (picture) => {
    const scale = Math.min(1, BLUR_RASTER_PX / Math.max(picture.width, picture.height))
    const width = Math.floor(picture.width * scale)
    const height = Math.floor(picture.height * scale)
    // Each measured pixel needs a neighbour on all four sides. A side of 2 would leave none and
    // divide by zero; 2000 x 8, for one, shrinks to 500 x 2 and scores 0.
    if (width < 3 || height < 3) return 0
    const surface = draw(picture, width, height).getContext('2d') as Surface
    return measureEdges(surface.getImageData(0, 0, width, height).data, width, height)
  })
}

/** The variance of the Laplacian: sharp edges scatter it, a blurred picture has next to none. */
export function measureEdges(pixels: ArrayLike<number>, width: number, height: number): number {
  // Floating point, as a byte array would round the weighted sums.
  const luma = new Float64Array(width * height)
  for (let i = 0; i < luma.length; i++) {
    // Four values per pixel: red, green, blue and an alpha that is ignored.
    const [red = 0, green = 0, blue = 0] = [pixels[4 * i], pixels[4 * i + 1], pixels[4 * i + 2]]
    luma[i] = 0.299 * red + 0.587 * green + 0.114 * blue
  }
  const at = (index: number) => luma[index] as number
  let sum = 0
  let sumOfSquares = 0
  for (let y = 1; y < height - 1; y++) {
    for (let x = 1; x < width - 1; x++) {
      const i = y * width + x
      // Zero on an even surface; a pixel of 100 among four of 50 gives 200 - 400 = -200.
      const edge = at(i - width) + at(i + width) + at(i - 1) + at(i + 1) - 4 * at(i)
      sum += edge
      sumOfSquares += edge * edge
    }
  }
  // Only inner pixels were summed. The variance is the mean of the squares less the square of the
  // mean.
  const count = (width - 2) * (height - 2)
  return sumOfSquares / count - (sum / count) ** 2
}

async function withPicture<Result>(
  image: Blob,
  failure: string,
  use: (picture: ImageBitmap) => Result | Promise<Result>,
): Promise<Result> {
  // Replaces the browser's own error with the text of the task that failed.
  const picture = await createImageBitmap(image).catch(() => {
    throw new Error(failure)
  })
  try {
    // The await matters: without it the picture would be closed while an asynchronous use still
    // draws or encodes it.
    return await use(picture)
  } finally {
    // Tens of megabytes, which would otherwise wait for the garbage collector.
    picture.close()
  }
}

type Canvas = OffscreenCanvas | HTMLCanvasElement
type Surface = OffscreenCanvasRenderingContext2D | CanvasRenderingContext2D

function draw(picture: ImageBitmap, width: number, height: number): Canvas {
  const canvas = createCanvas(width, height)
  const surface = canvas.getContext('2d') as Surface | null
  if (!surface) throw new Error('Canvas context not available')
  surface.imageSmoothingQuality = 'high'
  surface.drawImage(picture, 0, 0, width, height)
  return canvas
}

function createCanvas(width: number, height: number): Canvas {
  // The fallback needs a document, so it works on the page but not in a worker.
  if (typeof OffscreenCanvas !== 'undefined') return new OffscreenCanvas(width, height)
  return Object.assign(document.createElement('canvas'), { width, height })
}

async function encode(canvas: Canvas, type: string, quality: number): Promise<Blob> {
  // An OffscreenCanvas has no toBlob and returns a promise instead.
  if (!('toBlob' in canvas)) return canvas.convertToBlob({ type, quality })
  // toBlob reports failure by passing null to its callback, which becomes an error below.
  const blob = await new Promise<Blob | null>((done) => canvas.toBlob(done, type, quality))
  if (!blob) throw new Error('The picture could not be encoded')
  return blob
}
