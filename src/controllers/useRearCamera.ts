import { useEffect, useEffectEvent, useState } from 'react'
import { createLogger } from '../config/logger'
import { useToast } from '../providers/ToastProvider'
import { closeCamera, hasTorch, openRearCamera, switchTorch } from '../services/media/cameraStream'

const logger = createLogger('Camera')

/**
 * Runs the rear camera for as long as the video that shows it is on the page.
 *
 *   const [video, setVideo] = useState<HTMLVideoElement | null>(null)
 *   const camera = useRearCamera(video, onClose)
 *   <video ref={setVideo} muted playsInline />
 */
export function useRearCamera(video: HTMLVideoElement | null, onFailure: (error: unknown) => void) {
  const toast = useToast()
  /** There once its picture is. */
  const [stream, setStream] = useState<MediaStream | null>(null)
  /** Null: the camera has none. */
  const [isTorchOn, setIsTorchOn] = useState<boolean | null>(null)
  const fail = useEffectEvent(onFailure)

  useEffect(() => {
    if (!video) return
    let opened: MediaStream | null = null
    let hasEnded = false
    const close = () => {
      if (opened) closeCamera(opened)
      video.pause()
      video.srcObject = null
    }
    const open = async () => {
      opened = await openRearCamera()
      if (hasEnded) return closeCamera(opened)
      video.srcObject = opened
      await video.play()
      if (hasEnded) return
      const canLight = hasTorch(opened)
      if (canLight) logger.info('Torch capability detected')
      setIsTorchOn(canLight ? false : null)
      setStream(opened)
    }
    open().catch((error) => {
      if (hasEnded) return
      close()
      fail(error)
    })
    return () => {
      hasEnded = true
      close()
      setStream(null)
      setIsTorchOn(null)
    }
  }, [video])

  async function toggleTorch() {
    if (!stream) return
    try {
      await switchTorch(stream, !isTorchOn)
      setIsTorchOn(!isTorchOn)
      logger.info(`Torch ${isTorchOn ? 'disabled' : 'enabled'}`)
    } catch (error) {
      logger.error('Failed to toggle torch', error)
      setIsTorchOn(null)
      toast.error('Flashlight Error', 'Unable to control flashlight on this device.')
    }
  }

  return { isReady: stream !== null, isTorchOn, toggleTorch }
}
