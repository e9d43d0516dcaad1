import { CoarsePositionError, type DeviceFix, getBestPosition } from '../../services/positionService'
import type { PositionError, PositionListener, PositionSource } from './locationControl'

const INTERVAL_MS = 10_000

/** The device's position without a map to ask for it. */
export class DeviceLocation implements PositionSource {
  /** Each start has a number of its own; answers to an earlier one count no longer. */
  private run = 0
  private timer: ReturnType<typeof setTimeout> | undefined

  constructor(
    private readonly isRepeated: boolean,
    private readonly listener: PositionListener,
  ) {}

  start(): void {
    this.end()
    this.listener.onStart()
    void this.ask(this.run)
  }

  end(): void {
    this.run++
    clearTimeout(this.timer)
  }

  private async ask(run: number): Promise<void> {
    const answer = await getBestPosition().catch((error: PositionError) => error)
    if (run !== this.run) return
    // A computer without GPS knows its place only roughly. That is for the person to confirm, not to be refused here.
    const fix = answer instanceof CoarsePositionError ? answer.fix : answer
    if (isFix(fix)) this.listener.onFix({ ...toPlace(fix), takenAt: Date.now() })
    else this.listener.onError(fix)
    if (this.isRepeated && run === this.run) this.timer = setTimeout(() => void this.ask(run), INTERVAL_MS)
  }
}

function isFix(answer: DeviceFix | PositionError): answer is DeviceFix {
  return 'latitude' in answer
}

function toPlace({ latitude, longitude, accuracy }: DeviceFix) {
  return { lat: latitude, lng: longitude, accuracy }
}
