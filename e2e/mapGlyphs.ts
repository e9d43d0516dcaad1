import type { BrowserContext } from '@playwright/test'

/** The provider's letters as distance fields, drawn here from a font of the browser; 0 to 255, all that names need. */
export async function drawGlyphs(context: BrowserContext): Promise<Buffer> {
  const page = await context.newPage()
  const glyphs = await page.evaluate(drawDistanceFields)
  await page.close()
  const fields = glyphs.map(({ id, width, height, left, top, advance, bitmap }) =>
    Buffer.concat([
      ...[number(1, id), bytes(2, Buffer.from(bitmap)), number(3, width), number(4, height)],
      ...[number(5, zigzag(left)), number(6, zigzag(top)), number(7, advance)],
    ]),
  )
  const stack = [
    bytes(1, Buffer.from('Test Bold')),
    bytes(2, Buffer.from('0-255')),
    ...fields.map((one) => bytes(3, one)),
  ]
  return bytes(1, Buffer.concat(stack))
}

/** Runs in the page. The format's letters are 24 px high, with a border of 3 px and a distance of at most 8 px. */
function drawDistanceFields() {
  const [sizePx, borderPx, ascenderPx, reachPx] = [24, 3, 26, 8]
  const surface = new OffscreenCanvas(64, 64).getContext('2d', { willReadFrequently: true })
  if (!surface) throw new Error('No drawing surface')
  surface.font = `bold ${sizePx}px sans-serif`
  const baseline = 40
  return Array.from({ length: 95 }, (_, index) => {
    const id = index + 32
    const letter = String.fromCharCode(id)
    const { width: advance, actualBoundingBoxAscent, actualBoundingBoxDescent } = surface.measureText(letter)
    const [width, rise] = [Math.ceil(advance), Math.ceil(actualBoundingBoxAscent)]
    const height = rise + Math.max(0, Math.ceil(actualBoundingBoxDescent))
    surface.clearRect(0, 0, 64, 64)
    surface.fillText(letter, 10, baseline)
    const { data } = surface.getImageData(0, 0, 64, 64)
    const ink = Array.from({ length: 64 * 64 }, (_none, pixel) => (data[pixel * 4 + 3] ?? 0) > 127)
    const bitmap: number[] = []
    for (let y = baseline - rise - borderPx; y < baseline - rise + height + borderPx; y++) {
      for (let x = 10 - borderPx; x < 10 + width + borderPx; x++) {
        let distance = reachPx
        for (let dy = -reachPx; dy <= reachPx; dy++) {
          for (let dx = -reachPx; dx <= reachPx; dx++) {
            if (ink[(y + dy) * 64 + x + dx] !== ink[y * 64 + x]) distance = Math.min(distance, Math.hypot(dx, dy) - 0.5)
          }
        }
        const outwards = ink[y * 64 + x] ? -distance : distance
        bitmap.push(Math.max(0, Math.min(255, Math.round(255 * (0.75 - outwards / reachPx)))))
      }
    }
    return { id, width, height, left: 0, top: rise - ascenderPx, advance: Math.round(advance), bitmap }
  })
}

function bytes(field: number, content: Buffer): Buffer {
  return Buffer.concat([varint((field << 3) | 2), varint(content.length), content])
}

function number(field: number, value: number): Buffer {
  return Buffer.concat([varint(field << 3), varint(value)])
}

function zigzag(value: number): number {
  return value < 0 ? -2 * value - 1 : 2 * value
}

function varint(value: number): Buffer {
  const parts: number[] = []
  for (let rest = value; parts.length === 0 || rest > 0; rest >>>= 7) parts.push((rest & 127) | (rest > 127 ? 128 : 0))
  return Buffer.from(parts)
}
