import type { MediaStage } from '../../types/patrolEntry'
import { FullScreenPanel } from '../ui/Dialog'

type StageListener = (stage: MediaStage) => void

interface CameraModalProps {
  isOpen: boolean
  onClose: () => void
  /** Takes exactly one photo. Closes the sheet itself; rejects, after the officer was told, when it could not be kept. */
  onAnalysis: (photo: string, note: string, onStage: StageListener) => Promise<void>
  /** Takes several photos, or any videos. */
  onMultiImageAnalysis?: (
    photos: string[],
    note: string,
    onStage: StageListener,
    videoUrls?: string[],
    videoFiles?: File[],
  ) => Promise<void>
  /** A photo proves a check-in whose position is too vague. */
  isCheckInFallback?: boolean
}

export function CameraModal({ isOpen, onClose, isCheckInFallback = false }: CameraModalProps) {
  return (
    <FullScreenPanel
      isOpen={isOpen}
      title={isCheckInFallback ? 'Location Verification Required' : 'Image Intelligence'}
      onClose={onClose}
    />
  )
}
