import type { RendererMap } from './renderer'

const SIZE = 100
const CYCLE_MS = 1000
/** Smooth enough for a slow ring. */
const MIN_FRAME_MS = 80
/** One slow frame, as while the map loads, must not stop the ring. */
const MAX_FRAME_MS = 1000
/** Each step redraws the whole map: standing still may take a twelfth of the page's time, however many officers. */
const REST_PER_WORK = 12
const COLOUR = '16, 185, 129'

/** An officer's dot, with a ring that grows and fades once a second. */
export class PulsingDotImage {
  readonly width = SIZE
  readonly height = SIZE
  data = new Uint8ClampedArray(SIZE * SIZE * 4)
  private readonly surface = createSurface()
  private readonly isStill = matchMedia('(prefers-reduced-motion: reduce)').matches
  private isDue = true
  private askedAt: number | null = null
  private timer: ReturnType<typeof setTimeout> | undefined

  constructor(private readonly map: RendererMap) {
    map.on('render', () => this.planNext())
  }

  end(): void {
    clearTimeout(this.timer)
  }

  /** Called at the beginning of each frame that shows the dot; true when the picture has changed. */
  render(): boolean {
    const { surface } = this
    const now = performance.now()
    this.askedAt = now
    if (!surface || !this.isDue) return false
    this.isDue = false
    const phase = this.isStill ? 0 : (now % CYCLE_MS) / CYCLE_MS
    const innerRadius = (SIZE / 2) * 0.3
    const outerRadius = (SIZE / 2) * 0.7 * phase + innerRadius
    surface.clearRect(0, 0, SIZE, SIZE)
    fillCircle(surface, outerRadius, `rgba(${COLOUR}, ${1 - phase})`)
    fillCircle(surface, innerRadius, `rgb(${COLOUR})`)
    surface.strokeStyle = 'white'
    surface.lineWidth = 2 + 4 * (1 - phase)
    surface.stroke()
    this.data = surface.getImageData(0, 0, SIZE, SIZE).data as Uint8ClampedArray<ArrayBuffer>
    return true
  }

  private planNext(): void {
    if (this.askedAt === null || this.isStill || this.isDue) return
    const workMs = performance.now() - this.askedAt
    this.askedAt = null
    this.timer ??= setTimeout(
      () => {
        this.timer = undefined
        this.isDue = true
        this.map.triggerRepaint()
      },
      Math.min(MAX_FRAME_MS, Math.max(MIN_FRAME_MS, workMs * REST_PER_WORK)),
    )
  }
}

function createSurface(): CanvasRenderingContext2D | null {
  const canvas = document.createElement('canvas')
  canvas.width = SIZE
  canvas.height = SIZE
  // Read back at every frame: a surface in main memory is quicker for that.
  return canvas.getContext('2d', { willReadFrequently: true })
}

function fillCircle(surface: CanvasRenderingContext2D, radius: number, colour: string): void {
  surface.beginPath()
  surface.arc(SIZE / 2, SIZE / 2, radius, 0, Math.PI * 2)
  surface.fillStyle = colour
  surface.fill()
}
