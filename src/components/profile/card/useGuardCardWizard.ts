import { useState } from 'react'
import { createLogger } from '../../../config/logger'
import { extractGuardCardData, type GuardCardExtractionResult } from '../../../services/people/guardCardReader'
import { downloadFile, uploadBase64ImageWithProgress } from '../../../services/storageService'
import { type GuardCard, GuardCardValidationStatus, type UpdateUser, type User } from '../../../types/user'
import { encodeDataUrl } from '../../../utils/dataUrl'
import { checkGuardCardEligibility, getExpiryState, normalizeGuardCardValidationStatus } from '../../../utils/guardCard'
import { isStoragePath } from '../../../utils/storedPictures'

const logger = createLogger('GuardCardWizard')

const BUCKET = 'guard_cards'
const CELEBRATE_AFTER_MS = 300

export type CardSide = 'front' | 'back'

interface CardImage {
  /** As the card's record names it. */
  reference: string
  /** The picture itself, where it was taken here: it need not be fetched to be shown or read. */
  dataUrl?: string
}

export interface GuardCardWizardProps {
  isOpen: boolean
  onClose: () => void
  user: User
  onUpdateUser: UpdateUser
}

/** What the wizard knows between the first picture and the saved card. */
export function useGuardCardWizard({ user, onClose, onUpdateUser }: Omit<GuardCardWizardProps, 'isOpen'>) {
  // Read once: a card that arrives in the background takes no picture away.
  const [start] = useState(() => readCardOnFile(user.guardCard))
  const [step, setStep] = useState<'capture' | 'processing' | 'review'>(start ? 'review' : 'capture')
  const [images, setImages] = useState<Partial<Record<CardSide, CardImage>>>(start?.images ?? {})
  const [result, setResult] = useState<GuardCardExtractionResult | null>(start?.result ?? null)
  const [cameraSide, setCameraSide] = useState<CardSide | null>(null)
  const [uploadingSide, setUploadingSide] = useState<CardSide | null>(null)
  const [error, setError] = useState<string | null>(null)
  const [isReviewOffered, setIsReviewOffered] = useState(false)
  const [isSaving, setIsSaving] = useState(false)
  const [isCelebrating, setIsCelebrating] = useState(false)
  const [isAskingToReplace, setIsAskingToReplace] = useState(false)
  const { front, back } = images

  async function upload(side: CardSide, dataUrl: string) {
    setCameraSide(null)
    setUploadingSide(side)
    setError(null)
    try {
      const path = `${user.id}/${side}_${Date.now()}.jpg`
      const stored = await uploadBase64ImageWithProgress(BUCKET, path, dataUrl)
      if (stored.error) throw stored.error
      setImages((known) => ({ ...known, [side]: { reference: stored.path, dataUrl } }))
    } catch (failure) {
      logger.error(`Upload failed for ${side}`, failure)
      setError('Failed to upload image. Please try again.')
    } finally {
      setUploadingSide(null)
    }
  }

  async function verify() {
    if (!front || !back) return
    setStep('processing')
    setError(null)
    try {
      const [frontUrl, backUrl] = await Promise.all([readImage(front), readImage(back)])
      const reading = await extractGuardCardData(frontUrl, backUrl, user.name)
      setResult(reading)
      setIsReviewOffered(false)
      setStep('review')
      if (reading.valid) setTimeout(() => setIsCelebrating(true), CELEBRATE_AFTER_MS)
    } catch (failure) {
      logger.error('Extraction failed', failure)
      setError('AI Analysis failed. You can retry or save for admin review.')
      setIsReviewOffered(true)
      setStep('capture')
    }
  }

  async function save(card: Omit<GuardCard, 'frontImage' | 'backImage'>, failureText: string) {
    setIsSaving(true)
    setError(null)
    try {
      const pictures = { frontImage: front?.reference ?? '', backImage: back?.reference ?? '' }
      await onUpdateUser({ ...user, guardCard: { ...card, ...pictures } }, user)
      onClose()
    } catch (failure) {
      logger.error('Failed to save the card', failure)
      setError(failureText)
    } finally {
      setIsSaving(false)
    }
  }

  function saveForReview() {
    // Whoever decides has to know what was found wrong, and whose name the card bears.
    const { nameOnCard, reason } = result?.nameOnCard ? result : {}
    const card = {
      number: '',
      type: 'UNARMED',
      expiration: 0,
      validationStatus: GuardCardValidationStatus.PENDING_REVIEW,
      validationReason: reason,
      nameOnCard,
    } as const
    return save(card, 'Failed to save. Please try again.')
  }

  return {
    step,
    images,
    result,
    cameraSide,
    uploadingSide,
    error,
    isSaving,
    isCelebrating,
    /** Closing the wizard would lose them. */
    hasNewPictures: uploadingSide !== null || Boolean(front?.dataUrl || back?.dataUrl),
    /** The AI could not tell: a person has to look. */
    canSaveForReview: Boolean(front && back) && (isReviewOffered || (step === 'review' && !result?.valid)),
    canVerify: Boolean(front && back) && !uploadingSide && !isSaving,
    openCamera(side: CardSide) {
      setError(null)
      setCameraSide(side)
    },
    closeCamera: () => setCameraSide(null),
    failCamera() {
      setCameraSide(null)
      setError('Camera access denied. Please enable camera permissions in your device settings.')
    },
    takePicture: (side: CardSide, dataUrl: string) => void upload(side, dataUrl),
    verify: () => void verify(),
    rescan() {
      setImages({})
      setResult(null)
      setError(null)
      setIsReviewOffered(false)
      setStep('capture')
    },
    endCelebration: () => setIsCelebrating(false),
    confirm() {
      if (!result?.valid) return
      const { number, type, expiration, reason, nameOnCard } = result
      const verdict = { validationStatus: GuardCardValidationStatus.VALIDATED, validationReason: reason }
      void save({ number, type, expiration, nameOnCard, ...verdict }, 'Failed to save changes.')
    },
    /** How long the card on file still counts, while it is what the review shows. */
    expiryOnFile: result && result === start?.result ? getExpiryState(result.expiration) : null,
    /** A card under review opens no patrol, so a valid one is not replaced by it unasked. */
    askForReview() {
      if (checkGuardCardEligibility(user.guardCard).canStartPatrol) setIsAskingToReplace(true)
      else void saveForReview()
    },
    isAskingToReplace,
    keepValidCard: () => setIsAskingToReplace(false),
    saveForReview,
  }
}

export type GuardCardWizardState = ReturnType<typeof useGuardCardWizard>

/** A valid card with both pictures opens with what is known of it; one without a date opens no patrol. */
function readCardOnFile(card: GuardCard | undefined) {
  const isValid = normalizeGuardCardValidationStatus(card?.validationStatus) === GuardCardValidationStatus.VALIDATED
  if (!card?.frontImage || !card.backImage || !card.expiration || !isValid) return null
  const { number = '', type = 'UNARMED', expiration, nameOnCard = '' } = card
  return {
    images: { front: { reference: card.frontImage }, back: { reference: card.backImage } },
    result: { valid: true, number, type, expiration, nameOnCard },
  }
}

async function readImage({ reference, dataUrl }: CardImage): Promise<string> {
  if (dataUrl) return dataUrl
  if (!isStoragePath(reference)) return reference
  const { data, error } = await downloadFile(BUCKET, reference)
  if (!data) throw error ?? new Error('The picture could not be fetched')
  return encodeDataUrl(data)
}
