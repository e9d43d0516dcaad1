const SIZE = 100
const CYCLE_MS = 1000
/** Smooth enough for a slow ring; every further frame would cost the page a whole redrawing of the map. */
const FRAME_MS = 80
const COLOUR = '16, 185, 129'

/** An officer's dot, with a ring that grows and fades once a second. */
export class PulsingDotImage {
  readonly width = SIZE
  readonly height = SIZE
  data = new Uint8ClampedArray(SIZE * SIZE * 4)
  private readonly surface = createSurface()
  private readonly isStill = matchMedia('(prefers-reduced-motion: reduce)').matches
  private map: { triggerRepaint(): void } | null = null
  private timer: ReturnType<typeof setTimeout> | undefined
  private drawnAt = Number.NEGATIVE_INFINITY

  onAdd(map: { triggerRepaint(): void }): void {
    this.map = map
  }

  onRemove(): void {
    clearTimeout(this.timer)
    this.map = null
  }

  /** Called for each frame of the map; true when the picture has changed. */
  render(): boolean {
    const { surface } = this
    const now = performance.now()
    if (!surface || now - this.drawnAt < FRAME_MS) return false
    if (this.isStill && this.drawnAt > 0) return false
    this.drawnAt = now
    if (!this.isStill) {
      clearTimeout(this.timer)
      this.timer = setTimeout(() => this.map?.triggerRepaint(), FRAME_MS)
    }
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
