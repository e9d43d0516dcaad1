import { Camera, X } from 'lucide-react'
import { useEffect, useRef } from 'react'
import { createLogger } from '../../../config/logger'
import { ensureCameraPermission } from '../../../services/cameraPermissionService'
import { IconButton } from '../../ui/Button'
import { CameraFrame } from '../../ui/CameraFrame'
import { FullScreenPanel } from '../../ui/Dialog'
import { measureCardCut } from './cardFrame'

const logger = createLogger('GuardCardWizard')

const REAR_CAMERA = {
  video: { facingMode: 'environment', width: { ideal: 1920 }, height: { ideal: 1080 } },
} as const

interface CardCameraProps {
  side: 'front' | 'back'
  /** Receives the card as a JPEG data URL. */
  onCapture: (dataUrl: string) => void
  onCancel: () => void
  onFailure: () => void
}

/** The rear camera with a guide of the card's shape; it is on for as long as this is shown. */
export function CardCamera({ side, onCapture, onCancel, onFailure }: CardCameraProps) {
  const video = useRef<HTMLVideoElement>(null)
  const reportFailure = useRef(onFailure)

  useEffect(() => {
    let isGone = false
    const opening = openCamera()
    opening.then(
      (stream) => {
        if (!isGone && video.current) video.current.srcObject = stream
      },
      (error) => {
        logger.error('Camera error', error)
        if (!isGone) reportFailure.current()
      },
    )
    return () => {
      isGone = true
      // Also a camera that is allowed only after the officer has left.
      void opening.then(stopCamera, () => {})
    }
  }, [])

  function capture() {
    const dataUrl = video.current && cutCard(video.current)
    if (dataUrl) onCapture(dataUrl)
  }

  return (
    <FullScreenPanel isFlush isDark title={`Card ${side}`} closeLabel="Cancel scan" onClose={onCancel}>
      <CameraFrame
        viewfinder="card"
        badge={
          <p className="rounded-full bg-night/70 px-4 py-2 text-center text-sm font-semibold">
            Align {side.toUpperCase()} of card within frame
          </p>
        }
        controls={
          <>
            <IconButton
              icon={X}
              label="Cancel"
              size="lg"
              variant="secondary"
              onClick={onCancel}
              className="rounded-full!"
            />
            <IconButton
              icon={Camera}
              label="Take picture"
              variant="primary"
              onClick={capture}
              className="size-18! rounded-full!"
            />
            <span className="size-12" />
          </>
        }
      >
        <video ref={video} autoPlay muted playsInline />
      </CameraFrame>
    </FullScreenPanel>
  )
}

async function openCamera(): Promise<MediaStream> {
  const { granted } = await ensureCameraPermission()
  if (!granted) throw new Error('The phone does not allow the camera')
  return navigator.mediaDevices.getUserMedia(REAR_CAMERA)
}

function stopCamera(stream: MediaStream): void {
  for (const track of stream.getTracks()) track.stop()
}

/** Null before the first frame has come. */
function cutCard(video: HTMLVideoElement): string | null {
  if (!video.videoWidth) return null
  const frame = { width: video.videoWidth, height: video.videoHeight }
  const cut = measureCardCut(frame, { width: video.clientWidth, height: video.clientHeight })
  const canvas = Object.assign(document.createElement('canvas'), cut.picture)
  const surface = canvas.getContext('2d')
  if (!surface) return null
  surface.drawImage(video, cut.left, cut.top, cut.width, cut.height, 0, 0, canvas.width, canvas.height)
  return canvas.toDataURL('image/jpeg', 0.9)
}
