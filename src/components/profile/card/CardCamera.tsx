import { Camera, Flashlight, X } from 'lucide-react'
import { useState } from 'react'
import { createLogger } from '../../../config/logger'
import { useRearCamera } from '../../../controllers/useRearCamera'
import { IconButton } from '../../ui/Button'
import { CameraFrame } from '../../ui/CameraFrame'
import { FullScreenPanel } from '../../ui/Dialog'
import { useBackToClose } from '../../ui/useBackToClose'
import { measureCardCut } from './cardFrame'

const logger = createLogger('GuardCardWizard')

interface CardCameraProps {
  side: 'front' | 'back'
  /** Receives the card as a JPEG data URL. */
  onCapture: (dataUrl: string) => void
  onCancel: () => void
  onFailure: () => void
}

/** The rear camera with a guide of the card's shape; it is on for as long as this is shown. */
export function CardCamera({ side, onCapture, onCancel, onFailure }: CardCameraProps) {
  useBackToClose(true, onCancel)
  const [video, setVideo] = useState<HTMLVideoElement | null>(null)
  const camera = useRearCamera(video, (error) => {
    logger.error('Camera error', error)
    onFailure()
  })

  function capture() {
    const dataUrl = video && cutCard(video)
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
              disabled={!camera.isReady}
              onClick={capture}
              className="size-18! rounded-full!"
            />
            {camera.isTorchOn === null ? (
              <span className="size-12" />
            ) : (
              <IconButton
                icon={Flashlight}
                label={camera.isTorchOn ? 'Turn off flashlight' : 'Turn on flashlight'}
                aria-pressed={camera.isTorchOn}
                size="lg"
                variant="secondary"
                onClick={() => void camera.toggleTorch()}
                className="rounded-full!"
              />
            )}
          </>
        }
      >
        <video ref={setVideo} muted playsInline />
      </CameraFrame>
    </FullScreenPanel>
  )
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
