import { Camera, CheckCircle2, RefreshCw, Save, ScanLine, ShieldCheck, UserCheck } from 'lucide-react'
import { useTextsInTurn } from '../../../controllers/useTextsInTurn'
import { classNames } from '../../../utils/classNames'
import { useDiscardQuestion } from '../../fieldTools/useDiscardQuestion'
import { CardPicture } from '../../media/CardPicture'
import { Badge } from '../../ui/Badge'
import { Button } from '../../ui/Button'
import { ConfirmDialog } from '../../ui/ConfirmDialog'
import { LoadingState } from '../../ui/LoadingState'
import { Notice } from '../../ui/Notice'
import { Sheet } from '../../ui/Sheet'
import { Steps } from '../../ui/Steps'
import { CardCamera } from './CardCamera'
import { CardVerdict } from './CardVerdict'
import { CompletionOverlay } from './CompletionOverlay'
import {
  type CardSide,
  type GuardCardWizardProps,
  type GuardCardWizardState,
  useGuardCardWizard,
} from './useGuardCardWizard'

const STEPS = ['capture', 'processing', 'review'] as const

/** Takes the officer's licence in: two pictures, read by the AI or, where that fails, by an administrator. */
export function GuardCardWizard({ isOpen, ...props }: GuardCardWizardProps) {
  return isOpen ? <OpenWizard {...props} /> : null
}

function OpenWizard(props: Omit<GuardCardWizardProps, 'isOpen'>) {
  const wizard = useGuardCardWizard(props)
  const { step, result, cameraSide, error } = wizard
  const discarding = useDiscardQuestion(wizard.hasNewPictures, props.onClose, {
    title: 'Discard Pictures?',
    text: 'Your card is not saved yet.',
    isLocked: wizard.isSaving,
  })
  return (
    <Sheet
      hasEntries
      isLocked={wizard.isSaving}
      title="Credential Scanner"
      description="/// GUARD CARD VERIFICATION"
      onClose={discarding.close}
      footer={step === 'processing' ? undefined : <Buttons wizard={wizard} />}
    >
      <div className="flex flex-col gap-4">
        <Steps steps={['Capture', 'Analyze', 'Verify']} current={STEPS.indexOf(step)} />
        {error && <Notice tone="destructive">{error}</Notice>}
        {step === 'capture' && (
          <>
            <div className="grid gap-4 sm:grid-cols-2">
              <SideTile wizard={wizard} side="front" />
              <SideTile wizard={wizard} side="back" />
            </div>
            <Notice icon={ScanLine} title="AI-Powered Analysis">
              System will auto-extract license # and expiration from captured images.
            </Notice>
          </>
        )}
        {step === 'processing' && <Processing />}
        {step === 'review' && result && <CardVerdict result={result} expiryOnFile={wizard.expiryOnFile} />}
      </div>
      {cameraSide && (
        <CardCamera
          side={cameraSide}
          onCapture={(dataUrl) => wizard.takePicture(cameraSide, dataUrl)}
          onCancel={wizard.closeCamera}
          onFailure={wizard.failCamera}
        />
      )}
      <ConfirmDialog
        isOpen={wizard.isAskingToReplace}
        title="Replace Your Valid Card?"
        confirmLabel="Save for Review"
        cancelLabel="Keep Valid Card"
        onConfirm={wizard.saveForReview}
        onClose={wizard.keepValidCard}
      >
        An administrator has to approve the new card first. Until then you cannot start a patrol, while your present
        card still allows it.
      </ConfirmDialog>
      <CompletionOverlay
        trigger={wizard.isCelebrating}
        variant="checkmark"
        headline="Verified"
        subtext="Guard card credentials confirmed"
        onComplete={wizard.endCelebration}
      />
      {discarding.question}
    </Sheet>
  )
}

function Buttons({ wizard }: { wizard: GuardCardWizardState }) {
  const { step, result, isSaving, canSaveForReview } = wizard
  const isReading = step === 'capture'
  const isRenewalDue = wizard.expiryOnFile === 'EXPIRED' || wizard.expiryOnFile === 'EXPIRING'
  return (
    <>
      {!isReading && (
        <Button
          variant={isRenewalDue ? 'primary' : 'secondary'}
          icon={RefreshCw}
          disabled={isSaving}
          onClick={wizard.rescan}
          className="flex-1"
        >
          Rescan Card
        </Button>
      )}
      {canSaveForReview && (
        <Button
          variant={isReading ? 'secondary' : 'primary'}
          icon={UserCheck}
          isBusy={isSaving}
          onClick={wizard.askForReview}
          className="flex-1"
        >
          Save for Admin Review
        </Button>
      )}
      {isReading ? (
        <Button
          variant="primary"
          icon={ShieldCheck}
          disabled={!wizard.canVerify}
          onClick={wizard.verify}
          className="flex-1"
        >
          Verify Card
        </Button>
      ) : isRenewalDue ? null : (
        <Button
          variant={result?.valid ? 'primary' : 'secondary'}
          icon={Save}
          disabled={!result?.valid}
          isBusy={Boolean(result?.valid) && isSaving}
          onClick={wizard.confirm}
          className="flex-1"
        >
          Confirm &amp; Save
        </Button>
      )}
    </>
  )
}

function SideTile({ wizard, side }: { wizard: GuardCardWizardState; side: CardSide }) {
  const image = wizard.images[side]
  const isUploading = wizard.uploadingSide === side
  const frame = 'relative aspect-[1.586] w-full overflow-hidden rounded-xl border'
  return (
    <section>
      <h3 className="mb-1.5 flex items-center gap-2 text-label text-muted-foreground uppercase">
        <span className={classNames('size-2 rounded-full', image ? 'bg-success' : 'bg-muted-foreground')} />
        CARD {side.toUpperCase()}
      </h3>
      {isUploading ? (
        <LoadingState label="Uploading..." className={classNames(frame, 'min-h-0! animate-none! bg-card')} />
      ) : image ? (
        <div className={classNames(frame, 'bg-night')}>
          <CardPicture
            picture={image.dataUrl ?? image.reference}
            alt={`${side} of card`}
            className="size-full object-contain"
          />
          <Badge variant="success" icon={CheckCircle2} className="absolute top-2 left-2 bg-card!">
            Captured
          </Badge>
          <Button
            size="sm"
            icon={RefreshCw}
            disabled={wizard.uploadingSide !== null}
            onClick={() => wizard.openCamera(side)}
            className="absolute right-2 bottom-2"
          >
            Retake
          </Button>
        </div>
      ) : (
        <button
          type="button"
          disabled={wizard.uploadingSide !== null}
          onClick={() => wizard.openCamera(side)}
          className={classNames(
            frame,
            'flex flex-col items-center justify-center gap-2 border-dashed border-border-strong bg-card text-sm font-semibold transition-colors hover:border-primary hover:text-primary disabled:opacity-50',
          )}
        >
          <Camera className="size-7 text-primary" />
          Tap to Scan {side}
        </button>
      )}
    </section>
  )
}

const MESSAGES = [
  'Scanning front image...',
  'Scanning back image...',
  'Extracting license data...',
  'Validating credentials...',
  'Cross-referencing details...',
]
const MESSAGE_MS = 2000

function Processing() {
  const message = useTextsInTurn(MESSAGES, MESSAGE_MS)
  return (
    <div className="flex min-h-75 flex-col items-center justify-center gap-3 text-center">
      <div className="relative aspect-[1.586] w-48 overflow-hidden rounded-xl border border-primary/50 bg-primary/10">
        <ShieldCheck className="absolute inset-0 m-auto size-12 text-primary" />
        <div className="absolute inset-y-0 left-0 w-1/3 animate-sweep bg-linear-to-r from-transparent to-primary/40" />
      </div>
      <h3 className="mt-3 text-lg font-semibold">Processing Scan</h3>
      <p role="status" className="text-sm text-muted-foreground">
        {message}
      </p>
    </div>
  )
}
