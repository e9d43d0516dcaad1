import { Camera, Check, FileVideo, Images, MessageSquareText, ScanEye, Send, Trash2, Upload, Video } from 'lucide-react'
import { useRef, useState } from 'react'
import { classNames } from '../../utils/classNames'
import { countOf } from '../../utils/countOf'
import { isNativeApp } from '../../utils/deviceDetection'
import { Badge } from '../ui/Badge'
import { Button } from '../ui/Button'
import { FullScreenPanel } from '../ui/Dialog'
import { Field } from '../ui/Field'
import type { Icon } from '../ui/icon'
import { AddMediaTile, MediaStrip, MediaTile } from '../ui/MediaStrip'
import { Textarea } from '../ui/Textarea'
import {
  type CameraMediaItem,
  type CameraModalProps,
  type CameraStage,
  MAX_CAMERA_ITEMS,
  useCameraEvidence,
} from './camera/useCameraEvidence'
import { MediaSourceSheet } from './MediaSourceSheet'
import { useDiscardQuestion } from './useDiscardQuestion'

const CAMERA_PLACEHOLDER_SLOTS = 6
const STAGES: Record<Exclude<CameraStage, 'idle'>, { label: string; icon: Icon }> = {
  uploading: { label: 'UPLOADING...', icon: Upload },
  analyzing: { label: 'AI ANALYZING...', icon: ScanEye },
  responding: { label: 'GENERATING RESPONSE...', icon: MessageSquareText },
  complete: { label: 'COMPLETE!', icon: Check },
}

/** Photos and videos for the timeline, which the assistant looks at. */
export function CameraModal({ isOpen, ...camera }: CameraModalProps) {
  return isOpen && <OpenCamera {...camera} />
}

function OpenCamera(props: Omit<CameraModalProps, 'isOpen'>) {
  const { onClose, isCheckInFallback = false } = props
  const view = useCameraEvidence(props)
  const { items, note, stage } = view
  const [isSourceOpen, setIsSourceOpen] = useState(false)
  const openSources = () => setIsSourceOpen(true)
  const photoCount = items.filter(({ type }) => type === 'image').length
  const videoCount = items.length - photoCount
  const isSubmitting = stage !== 'idle'
  const hasMedia = items.length > 0
  const hasWords = !isCheckInFallback && note.trim() !== ''
  // Once they are sent, nothing is lost with the sheet.
  const discarding = useDiscardQuestion((hasMedia || hasWords) && !isSubmitting, onClose, {
    title: hasMedia ? 'Discard Media?' : 'Discard Observation?',
    text: hasMedia ? `${countOf(items.length, 'file')} will be lost.` : 'It has not been saved.',
    isLocked: stage === 'uploading',
  })

  return (
    <FullScreenPanel
      title={isCheckInFallback ? 'Location Verification Required' : 'Image Intelligence'}
      description={items.length > 0 && <span className="font-mono">{`${items.length}/${MAX_CAMERA_ITEMS}`}</span>}
      icon={<Camera className={isCheckInFallback ? 'mt-3 size-5 text-warning' : 'mt-3 size-5 text-primary'} />}
      // From the next stage on everything is stored.
      isLocked={stage === 'uploading'}
      onClose={discarding.close}
      footer={
        <Button
          variant={isCheckInFallback ? 'warning' : 'primary'}
          size="lg"
          icon={isSubmitting ? STAGES[stage].icon : Send}
          isBusy={isSubmitting && stage !== 'complete'}
          disabled={items.length === 0 || !note}
          onClick={() => void view.submitCameraEvidence()}
          className={classNames('mx-auto w-full max-w-2xl', stage === 'complete' && 'bg-success-strong! text-white!')}
        >
          {isSubmitting ? STAGES[stage].label : describeSubmit(photoCount, videoCount)}
        </Button>
      }
    >
      <fieldset disabled={isSubmitting} className="mx-auto max-w-2xl space-y-5">
        {items.length === 0 ? (
          <EmptySlots onAdd={openSources} />
        ) : (
          <section>
            <div className="mb-2 flex min-h-11 items-center gap-2">
              <h3 className="text-sm font-medium">Media</h3>
              {photoCount > 0 && <Badge variant="info">{countOf(photoCount, 'photo')}</Badge>}
              {videoCount > 0 && <Badge>{countOf(videoCount, 'video')}</Badge>}
              <Button variant="ghost" size="sm" icon={Trash2} onClick={view.clear} className="ml-auto">
                Clear all
              </Button>
            </div>
            <MediaStrip label="Media" layout="grid">
              {items.map((item, index) => (
                <MediumTile key={item.id} item={item} number={index + 1} onRemove={() => view.remove(item.id)} />
              ))}
              {items.length < MAX_CAMERA_ITEMS && <AddMediaTile label="Add More" onClick={openSources} />}
            </MediaStrip>
          </section>
        )}
        {videoCount > 0 && (
          <p className="text-sm text-muted-foreground">
            Videos are saved for documentation. Only images are analyzed by AI.
          </p>
        )}
        {!isCheckInFallback && (
          <Field
            label="Officer's Observation"
            labelAction={<span className="text-label text-muted-foreground">REQUIRED</span>}
          >
            <Textarea
              value={note}
              onChange={({ target }) => view.setNote(target.value)}
              placeholder="Describe what you're documenting..."
            />
          </Field>
        )}
      </fieldset>
      <MediaSources {...view} isOpen={isSourceOpen} onClose={() => setIsSourceOpen(false)} />
      {discarding.question}
    </FullScreenPanel>
  )
}

function EmptySlots({ onAdd }: { onAdd: () => void }) {
  return (
    <section className="text-center">
      <Camera className="mx-auto size-8 text-primary" />
      <p className="mt-2 font-semibold">Capture Evidence</p>
      <p className="mt-0.5 mb-4 text-sm text-muted-foreground">Tap any slot to add photos or videos</p>
      <MediaStrip label="Media" layout="grid">
        {Array.from({ length: CAMERA_PLACEHOLDER_SLOTS }, (_, slot) => (
          // biome-ignore lint/suspicious/noArrayIndexKey: the slots are all alike.
          <AddMediaTile key={slot} isQuiet={slot > 0} onClick={onAdd} />
        ))}
      </MediaStrip>
    </section>
  )
}

function MediumTile({ item, number, onRemove }: { item: CameraMediaItem; number: number; onRemove: () => void }) {
  const { type, dataUrl } = item
  const isVideo = type === 'video'
  return (
    <MediaTile
      isVideo={isVideo}
      label={`Capture ${number}`}
      badge={isVideo ? 'VID' : number}
      removeLabel={`Remove ${type} ${number}`}
      onRemove={onRemove}
    >
      {isVideo ? (
        <video src={dataUrl} muted playsInline preload="metadata" className="size-full object-cover" />
      ) : (
        <img src={dataUrl} alt={`Capture ${number}`} />
      )}
    </MediaTile>
  )
}

type MediaSourcesProps = Pick<ReturnType<typeof useCameraEvidence>, 'takePhoto' | 'addFiles'> & {
  isOpen: boolean
  onClose: () => void
}

/** Browsers open the camera through a file input; in the phone shell only videos come that way. */
function MediaSources({ isOpen, onClose, takePhoto, addFiles }: MediaSourcesProps) {
  const photoInput = useRef<HTMLInputElement>(null)
  const videoInput = useRef<HTMLInputElement>(null)
  const galleryInput = useRef<HTMLInputElement>(null)
  const inputs = [
    { ref: photoInput, label: 'Photo', accept: 'image/*', capture: 'environment' },
    { ref: videoInput, label: 'Video', accept: 'video/*', capture: 'environment' },
    { ref: galleryInput, label: 'Gallery', accept: 'image/*,video/*', multiple: true },
  ] as const
  const isNative = isNativeApp()
  return (
    <>
      {inputs.map(({ label, ...input }) => (
        <input
          key={label}
          {...input}
          hidden
          type="file"
          aria-label={label}
          onChange={({ target }) => {
            const files = [...(target.files ?? [])]
            // So that the same file can be chosen again.
            target.value = ''
            void addFiles(files)
          }}
        />
      ))}
      {isOpen && (
        <MediaSourceSheet
          title="Add Media"
          description="Choose capture method"
          onClose={onClose}
          sources={[
            {
              icon: Camera,
              label: 'Take Photo',
              description: 'Open device camera',
              onChoose: () => (isNative ? void takePhoto('camera') : photoInput.current?.click()),
            },
            {
              icon: Video,
              label: 'Record Video',
              description: 'Open device video recorder',
              onChoose: () => videoInput.current?.click(),
            },
            {
              icon: Images,
              label: 'Choose from Gallery',
              description: 'Select existing photos or videos',
              onChoose: () => (isNative ? void takePhoto('gallery') : galleryInput.current?.click()),
            },
            // The phone's own gallery gives photos alone.
            ...(isNative
              ? [
                  {
                    icon: FileVideo,
                    label: 'Upload Video',
                    description: 'Select video from files',
                    onChoose: () => galleryInput.current?.click(),
                  },
                ]
              : []),
          ]}
        />
      )}
    </>
  )
}

function describeSubmit(photoCount: number, videoCount: number): string {
  if (photoCount > 0) return `ANALYZE ${photoCount} IMAGE${photoCount === 1 ? '' : 'S'}`
  return videoCount > 0 ? 'SUBMIT OBSERVATION' : 'ADD MEDIA TO SUBMIT'
}
