import { useEffect, useRef, useState } from 'react'
import { SCAN_SUCCESS_DISPLAY_MS } from '../../config/constants'
import { watchRestoredPhotos } from '../../services/media/evidenceCamera'
import type { PendingCheckInLocation } from '../../types/patrolEntry'

/** Which sheets of the patrol screen are open, and what was just recorded. */
export function usePatrolSheets(userId: string) {
  const [showScanner, setShowScanner] = useState(false)
  const [showIncidentModal, setShowIncidentModal] = useState(false)
  const [showCameraModal, setShowCameraModal] = useState(false)
  const [showMapModal, setShowMapModal] = useState(false)
  const [showChatModal, setShowChatModal] = useState(false)
  const [showCheckInModal, setShowCheckInModal] = useState(false)
  const [showTextNoteModal, setShowTextNoteModal] = useState(false)
  const [showEndShiftSummary, setShowEndShiftSummary] = useState(false)
  const [viewSelectedGuardId, setViewSelectedGuardId] = useState<string | null>(userId)
  const [pendingCheckInLocation, setPendingCheckInLocation] = useState<PendingCheckInLocation | null>(null)
  const [isCheckInPhotoFallback, setIsCheckInPhotoFallback] = useState(false)
  const [showScanSuccess, setShowScanSuccess] = useState(false)
  const [scannedCheckpointName, setScannedCheckpointName] = useState<string | null>(null)
  const [scanDoubt, setScanDoubt] = useState<string>()
  const hiding = useRef<ReturnType<typeof setTimeout>>(undefined)

  useEffect(() => () => clearTimeout(hiding.current), [])
  useEffect(
    () =>
      watchRestoredPhotos(userId, (sheet) =>
        sheet === 'incident' ? setShowIncidentModal(true) : setShowCameraModal(true),
      ),
    [userId],
  )

  /** Shows for three seconds what was recorded, and what the office will doubt about it. */
  function confirmRecorded(name: string, doubt?: string) {
    setScannedCheckpointName(name)
    setScanDoubt(doubt)
    setShowScanSuccess(true)
    clearTimeout(hiding.current)
    hiding.current = setTimeout(() => setShowScanSuccess(false), SCAN_SUCCESS_DISPLAY_MS)
  }

  return {
    showScanner,
    setShowScanner,
    showIncidentModal,
    setShowIncidentModal,
    showCameraModal,
    setShowCameraModal,
    showMapModal,
    setShowMapModal,
    showChatModal,
    setShowChatModal,
    showCheckInModal,
    setShowCheckInModal,
    showTextNoteModal,
    setShowTextNoteModal,
    showEndShiftSummary,
    setShowEndShiftSummary,
    viewSelectedGuardId,
    setViewSelectedGuardId,
    pendingCheckInLocation,
    setPendingCheckInLocation,
    isCheckInPhotoFallback,
    setIsCheckInPhotoFallback,
    showScanSuccess,
    setShowScanSuccess,
    scannedCheckpointName,
    setScannedCheckpointName,
    scanDoubt,
    confirmRecorded,
  }
}
