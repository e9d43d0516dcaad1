/** Films for Chromium's made camera: a printed code on a wall, as a phone sees it. */
import { writeFileSync } from 'node:fs'
import { encode } from 'uqr'

const WIDTH = 1920
const HEIGHT = 1080
const FRAMES = 3
const QUIET_ZONE = 4

const PAPER = 235
const INK = 25
const WALL = 120

interface Scene {
  /** What the code says; without it the camera sees the wall alone. */
  text?: string
  /** The edge of the code as a share of the picture's width. */
  share?: number
  /** Degrees: how far the label is turned in its plane, and how far out of it. */
  turned?: number
  tilted?: number
  /** 1 is daylight. Little light also brings noise. */
  light?: number
}

/** The browser opens the file anew for each camera start: a later film replaces the one before. */
export function writeFilm(path: string, scene: Scene): void {
  const chroma = Buffer.alloc((WIDTH * HEIGHT) / 2, 128)
  const parts: Buffer[] = [Buffer.from(`YUV4MPEG2 W${WIDTH} H${HEIGHT} F10:1 Ip A1:1 C420jpeg\n`)]
  for (let frame = 0; frame < FRAMES; frame++) parts.push(Buffer.from('FRAME\n'), draw(scene, frame + 1), chroma)
  writeFileSync(path, Buffer.concat(parts))
}

function draw({ text, share = 0.08, turned = 0, tilted = 0, light = 1 }: Scene, seed: number): Buffer {
  const code = text === undefined ? null : encode(text, { ecc: 'M', border: QUIET_ZONE })
  const edgePx = share * WIDTH
  const [turn, tilt] = [(turned * Math.PI) / 180, (tilted * Math.PI) / 180]
  const noise = (1 - light) * 40
  const random = makeRandom(seed)

  /** The light from one point of the picture, counted from its middle. */
  const look = (x: number, y: number): number => {
    if (!code) return WALL
    // The label turns about its upright axis: one side is nearer than the other.
    const depth = 1 / (Math.cos(tilt) - (x / WIDTH) * Math.sin(tilt))
    const [acrossPx, downPx] = [x * depth, y * depth * Math.cos(tilt)]
    const column = ((acrossPx * Math.cos(turn) + downPx * Math.sin(turn)) / edgePx + 0.5) * code.size
    const row = ((downPx * Math.cos(turn) - acrossPx * Math.sin(turn)) / edgePx + 0.5) * code.size
    if (Math.min(column, row) < 0 || Math.max(column, row) >= code.size) return WALL
    return code.data[Math.floor(row)]?.[Math.floor(column)] ? INK : PAPER
  }

  const picture = Buffer.alloc(WIDTH * HEIGHT)
  const reach = edgePx
  for (let y = 0; y < HEIGHT; y++) {
    for (let x = 0; x < WIDTH; x++) {
      const [fromMiddle, below] = [x - WIDTH / 2, y - HEIGHT / 2]
      const isNearCode = Math.abs(fromMiddle) < reach && Math.abs(below) < reach
      // Four looks a pixel: a sensor blurs edges.
      const seen = isNearCode
        ? (look(fromMiddle + 0.25, below + 0.25) +
            look(fromMiddle + 0.75, below + 0.25) +
            look(fromMiddle + 0.25, below + 0.75) +
            look(fromMiddle + 0.75, below + 0.75)) /
          4
        : WALL
      picture[y * WIDTH + x] = Math.max(0, Math.min(255, seen * light + (random() - 0.5) * noise))
    }
  }
  return picture
}

function makeRandom(seed: number): () => number {
  let state = seed * 2_654_435_761
  return () => {
    state = (Math.imul(state, 1_664_525) + 1_013_904_223) >>> 0
    return state / 2 ** 32
  }
}
