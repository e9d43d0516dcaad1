import { Camera, FileVideo, Images } from 'lucide-react'
import { useRef, useState } from 'react'
import { useLoad } from '../../../controllers/useLoad'
import { getVideoPreview } from '../../../services/storageService'
import { isNativeApp } from '../../../utils/deviceDetection'
import { SecureImage } from '../../media/SecureImage'
import { AddMediaTile, MediaStrip, MediaTile } from '../../ui/MediaStrip'
import { MediaSourceSheet } from '../MediaSourceSheet'
import { type IncidentEvidence, MAX_INCIDENT_EVIDENCE, type useIncidentEvidence } from './useIncidentEvidence'

const FILE_TYPES = 'image/*,video/mp4,video/quicktime,video/webm,video/3gpp'

/** The photos of the report, then its videos. */
export function EvidenceStrip({ items }: { items: ReturnType<typeof useIncidentEvidence> }) {
  const { evidence, isPreparing, removeEvidence } = items
  const [isSourceOpen, setIsSourceOpen] = useState(false)
  const picker = useRef<HTMLInputElement>(null)
  const pickFiles = () => picker.current?.click()
  const photos = evidence.filter(({ type }) => type === 'photo')
  const videos = evidence.filter(({ type }) => type === 'video')

  return (
    <section>
      <h3 className="mb-1.5 flex justify-between text-sm font-medium">
        Evidence
        <span className="font-mono text-muted-foreground">
          {evidence.length}/{MAX_INCIDENT_EVIDENCE}
        </span>
      </h3>
      <MediaStrip label="Evidence">
        {evidence.length < MAX_INCIDENT_EVIDENCE && (
          <AddMediaTile
            icon={Camera}
            isBusy={isPreparing}
            onClick={() => (isNativeApp() ? setIsSourceOpen(true) : pickFiles())}
          />
        )}
        {photos.map((photo, index) => (
          <MediaTile
            key={photo.id}
            label={`Photo ${index + 1}`}
            badge={index + 1}
            removeLabel="Remove photo"
            onRemove={() => removeEvidence(photo)}
          >
            <SecureImage
              bucket="incidents"
              storagePath={photo.path}
              src={typeof photo.file === 'string' ? photo.file : undefined}
              alt={`Evidence ${index + 1}`}
            />
          </MediaTile>
        ))}
        {videos.map((video, index) => (
          <MediaTile
            key={video.id}
            isVideo
            label={`Video ${index + 1}`}
            badge={index + 1}
            removeLabel="Remove video"
            onRemove={() => removeEvidence(video)}
          >
            <VideoThumbnail video={video} alt={`Video preview ${index + 1}`} />
          </MediaTile>
        ))}
      </MediaStrip>
      <input
        ref={picker}
        hidden
        multiple
        type="file"
        accept={FILE_TYPES}
        aria-label="Evidence files"
        onChange={({ target }) => {
          const files = [...(target.files ?? [])]
          // So that the same file can be chosen again.
          target.value = ''
          void items.uploadEvidenceFiles(files)
        }}
      />
      {isSourceOpen && (
        <MediaSourceSheet
          title="Add Evidence"
          onClose={() => setIsSourceOpen(false)}
          sources={[
            {
              icon: Camera,
              label: 'Take Photo',
              description: 'Open device camera',
              onChoose: () => void items.captureEvidencePhoto(),
            },
            {
              icon: Images,
              label: 'Choose from Gallery',
              description: 'Select existing photo or video',
              onChoose: () => void items.pickEvidenceFromGallery(),
            },
            { icon: FileVideo, label: 'Upload Video', description: 'Select video from files', onChoose: pickFiles },
          ]}
        />
      )}
    </section>
  )
}

function VideoThumbnail({ video: { path }, alt }: { video: IncidentEvidence; alt: string }) {
  const preview = useLoad(async () => (path ? getVideoPreview('incidents', path) : null), [path])
  const url = preview.data?.thumbnailUrl
  return url ? <img src={url} alt={alt} /> : null
}
